#pragma once

#include "core/list.h"
#include "core/string.h"
#include "hwr/engineapi.h"

namespace kx {

/// Splits texts into what a reader sees as characters.
class StringUtils {
public:
    static const char* const ENCODING;

    /// Where each of them begins, in code points.
    static nivu::List<int> graphemesPositions(const nivu::String& text);
    static nivu::List<nivu::String> graphemes(const nivu::String& text);
};

/// The character and text environment of a recognition engine of its own.
class JFUtils {
public:
    /// Throws std::runtime_error without an engine, as do the functions above.
    static engineapi::Environment* env();
};

/// Finds the next cluster and returns its length in code points, 0 at the end.
int nextGraphemeLength(engineapi::Environment* environment, engineapi::ClusterIterator& iterator);

}  // namespace kx
