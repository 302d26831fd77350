/*
 * Looks up code points by binary search in tables that must stay sorted, and answers with table
 * indexes rather than entries.
 */
#include "core/unicodedatabase.h"

#include <algorithm>

namespace bidi {
namespace {

/// The index of the entry for exactly this code point, or -1.
template <class Entry>
int exactIndex(const Entry* table, int count, std::uint32_t codePoint) {
    const Entry* found = std::lower_bound(
        table, table + count, codePoint,
        [](const Entry& entry, std::uint32_t wanted) { return entry.codePoint < wanted; });
    // `lower_bound` stops at the first entry not below the code point: possibly the end or a later
    // character.
    const bool present = found != table + count && found->codePoint == codePoint;
    return present ? static_cast<int>(found - table) : -1;
}

}  // namespace

int UnicodeDatabase::bidiClassIndex(std::uint32_t codePoint) {
    const BidiRange* next = std::upper_bound(
        bidiClassesDb, bidiClassesDb + bidiClassesCount, codePoint,
        [](std::uint32_t wanted, const BidiRange& range) { return wanted < range.first; });
    // With ranges starting at 0, 9 and 14, code point 10 finds index 2 and gives 1; one below the
    // first start gives -1.
    return static_cast<int>(next - bidiClassesDb) - 1;
}

int UnicodeDatabase::mirroredIndex(std::uint32_t codePoint) {
    return exactIndex(mirroredDb, mirroredCount, codePoint);
}

int UnicodeDatabase::bracketIndex(std::uint32_t codePoint) {
    return exactIndex(bracketsDb, bracketsCount, codePoint);
}

std::string UnicodeDatabase::bidiClassToString(BidiClass bidiClass) {
    // In the order of `BidiClass`, whose values are the indexes.
    static constexpr const char* names[] = {"ON",  "L",   "R",   "AN",  "EN", "AL", "NSM",
                                            "CS",  "ES",  "ET",  "BN",  "S",  "WS", "B",
                                            "RLO", "RLE", "LRO", "LRE", "PDF"};
    const auto index = static_cast<std::size_t>(bidiClass);
    return index < std::size(names) ? names[index] : "";
}

}  // namespace bidi
