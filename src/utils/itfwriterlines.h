// Putting the lines of an ink test file together, and writing them out.
#pragma once

#include <concepts>
#include <string>
#include <string_view>
#include <utility>

#include "core/file.h"
#include "core/rect.h"

namespace kx {

/// A number with so many decimals, after a point under every locale.
struct Fixed {
    float value;
    int decimals;
};

/// Puts a line of an ink test file together from tokens, with one blank between them.
class ItfLine {
public:
    template <class... Tokens>
    explicit ItfLine(const Tokens&... tokens) {
        (add(tokens), ...);
    }

    const std::string& text() const { return joined; }
    /// Whether it is written without being cut.
    bool fits() const;

private:
    void add(std::string_view token);
    void add(std::integral auto number) { add(std::to_string(number)); }
    void add(const Fixed& number);
    void add(const nivu::Point& point);
    void add(const nivu::Rect& rect);

    std::string joined;
};

/// The file that is being written, line by line. After a failure further lines are still tried.
class ItfOutput {
public:
    explicit ItfOutput(nivu::File file) : file(std::move(file)) {}

    /// Up to a zero byte, and cut to the length of a line.
    void writeLine(std::string_view text);
    void writeLine(const ItfLine& line) { writeLine(line.text()); }
    /// Counts a line that can't be written, and fails.
    void refuseLine() { lastFailedLine = ++lineCount; }
    void close();

    bool failed() const { return lastFailedLine != 0; }
    int failedLine() const { return lastFailedLine; }

private:
    nivu::File file;
    int lineCount = 0;
    int lastFailedLine = 0;
};

}  // namespace kx
