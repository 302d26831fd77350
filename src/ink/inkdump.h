#pragma once

#include <ostream>

#include "core/log.h"

namespace kx {

class Candidate;
class InkField;
class InkItem;
class InkLayout;
class InkLocation;
class InkRange;
class ItemRange;
class Segment;

// Every ink value prints as one compact line.
std::ostream& operator<<(std::ostream& stream, const InkLayout& layout);
std::ostream& operator<<(std::ostream& stream, const ItemRange& range);
std::ostream& operator<<(std::ostream& stream, const InkItem& item);
std::ostream& operator<<(std::ostream& stream, const InkRange& range);
std::ostream& operator<<(std::ostream& stream, const InkLocation& location);
std::ostream& operator<<(std::ostream& stream, const Candidate& candidate);
std::ostream& operator<<(std::ostream& stream, const Segment& segment);
std::ostream& operator<<(std::ostream& stream, const InkField& field);

using DebuggerText = char[1024];
/// Runs of blanks become one blank; what does not fit is cut between two characters.
void setDebuggerText(DebuggerText& buffer, std::string text);

/// The value's text for a debugger, in a buffer that the next call for the type overwrites.
template <class T>
const char* dbT(const T& value);
const char* db(const nivu::Point& point);
const char* db(const nivu::Rect& rect);
const char* db(const Segment& segment);

}  // namespace kx
