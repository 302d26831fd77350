#pragma once

#include <array>
#include <cstdint>

namespace nivu {

/// The ruling of a page. The application draws it; `LineDrawer` can help.
class LinePattern {
public:
    enum Type : std::int32_t {
        None,
        SimpleHorizontalLines,
        SmallSquares,
        AmericanCollegeNotebookLines,
        FrenchSchoolNotebookLines,
        BigSquares,
        Todo,
    };

    /// An unknown type is kept, with the values of `None`.
    explicit LinePattern(Type type);
    LinePattern(const LinePattern&) = default;
    LinePattern& operator=(const LinePattern&) = default;
    virtual ~LinePattern() = default;

    Type type() const { return patternType; }
    /// The pattern's parameters, for the application; nothing here reads them.
    const std::array<float, 6>& values() const { return parameters; }

private:
    Type patternType;
    std::array<float, 6> parameters;
};

}  // namespace nivu
