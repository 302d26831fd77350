#pragma once

#include <cstdint>
#include <string>

namespace bidi {

/// The classes of the bidirectional algorithm, without isolates.
enum BidiClass { ON = 0, L, R, AN, EN, AL, NSM, CS, ES, ET, BN, S, WS, B, RLO, RLE, LRO, LRE, PDF };

/// Static property tables, each sorted by code point.
class UnicodeDatabase {
public:
    /// The direction of a run of words, and of a field.
    enum runType { Undetermined = 1, RightToLeft = 2, LeftToRight = 3 };

    struct BidiRange {
        std::uint32_t first;      ///< the range runs up to the next entry's first code point
        std::uint32_t bidiClass;  ///< a `BidiClass`
    };
    struct MirroredPair {
        std::uint32_t codePoint;
        std::uint32_t mirrored;
    };
    struct Bracket {
        std::uint32_t codePoint;
        char kind;  ///< 'o' for an opening bracket, 'c' for a closing one
    };

    static const BidiRange bidiClassesDb[];
    static const int bidiClassesCount;
    static const MirroredPair mirroredDb[];
    static const int mirroredCount;
    static const Bracket bracketsDb[];
    static const int bracketsCount;

    /// The entry whose range holds the code point.
    static int bidiClassIndex(std::uint32_t codePoint);
    /// -1 when the character has no mirrored counterpart.
    static int mirroredIndex(std::uint32_t codePoint);
    /// -1 when the character is no paired bracket.
    static int bracketIndex(std::uint32_t codePoint);

    /// The short name, such as "AL"; empty for any other value.
    static std::string bidiClassToString(BidiClass bidiClass);
};

}  // namespace bidi
