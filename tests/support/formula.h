#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace support {

/// A formula as it stands on the page, read from a notation that is near to LaTeX:
///
///     \frac{1+2}{3}   \sqrt{2}   \sqrt[3]{8}   2^{10}   log_{2}^{3}8   \{1\}
///
/// Every other character is a symbol. Scripts hang on what stands right before them, and
/// `\barfrac` is a fraction that is begun with its bar.
struct Formula {
    enum Kind {
        Symbol,
        Row,
        Fraction,  ///< numerator, denominator
        Root,      ///< radicand, index
        Scripts    ///< base, subscript, superscript
    };

    static Formula parse(std::string_view text);

    /// What stands for an index or a script that is not there.
    bool isEmpty() const { return kind == Row && parts.empty(); }

    Kind kind = Row;
    std::vector<Formula> parts = {};
    std::string label = {};  ///< of a symbol
    bool beginsWithBar = false;
};

}  // namespace support
