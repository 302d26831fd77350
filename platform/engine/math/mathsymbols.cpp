/*
 * Turns the items of a formula into symbols with labels and a place on the line. Known characters
 * become typeset symbols directly; strokes are gathered in Ink, matched alone and in groups of
 * neighbours, and dealt out so that each stroke ends in exactly one symbol. Between these steps
 * strokes are named by their position in Ink::strokes, and symbolOf translates that back to the
 * caller's item numbers. The single matches must exist before groups are tried, since a group has
 * to beat the sum of its strokes' values.
 */
#include "math/mathsymbols.h"

#include <set>

#include "resource.h"

namespace kelantor {

namespace {

constexpr const char* root = "√";
constexpr const char* unreadable = "?";

/// What each further symbol costs: it breaks ties towards the symbol of more strokes.
constexpr float costOfSymbol = 0.2F;

using Strokes = std::vector<size_t>;  ///< indexes in ascending order

/// Strokes that may be one symbol.
struct Group {
    Strokes strokes;
    // The first one is taken as the best: its score decides the value and its glyph the place.
    std::vector<Match> matches;

    // The score counts once per stroke, so groups of different sizes can be compared. Two strokes
    // that match as one symbol with 0.9 are worth 2 * 0.9 - 0.2 = 1.6; alone with 0.8 each they
    // are worth 0.6 + 0.6 = 1.2, so the joined symbol wins.
    float value() const {
        const float score = matches.empty() ? 0 : matches.front().score;
        return static_cast<float>(strokes.size()) * score - costOfSymbol;
    }
};

/// What most strokes do not exceed: a measure of digits and letters, not of their dots.
template <class Measure>
float usual(std::span<const SampledStroke> strokes, Measure measure) {
    std::vector<float> values;
    for (const SampledStroke& stroke : strokes)
        values.push_back((stroke.box.*measure)());
    std::ranges::sort(values);
    // The upper quartile: of 8 values the seventh smallest, of 4 the largest. The index stays
    // below the size for any list that isn't empty.
    return values.empty() ? 0 : values[values.size() * 3 / 4];
}

float gapBetween(const Box& a, const Box& b) {
    // The larger of the horizontal and the vertical distance, not the diagonal. Boxes that overlap
    // or touch in both directions have negative or zero distances, and the 0 wins.
    return std::max({a.left - b.right, b.left - a.right, a.top - b.bottom, b.top - a.bottom, 0.F});
}

/// For each stroke the nearest ones that may belong to the same symbol.
std::vector<Strokes> neighboursOf(std::span<const SampledStroke> strokes) {
    constexpr float widestGap = 0.5F;  // in usual sizes
    constexpr size_t most = 6;
    const float reach = widestGap * usual(strokes, &Box::size);
    Strokes fromLeft(strokes.size());
    for (size_t i = 0; i < strokes.size(); ++i)
        fromLeft[i] = i;
    std::ranges::stable_sort(fromLeft, {}, [&](size_t i) { return strokes[i].box.left; });

    std::vector<std::vector<std::pair<float, size_t>>> near(strokes.size());
    // Keeps the list sorted by gap and cuts it to the nearest six. Being neighbours is therefore
    // not always mutual: a full list may drop a stroke that still lists this one.
    const auto add = [&](size_t to, float gap, size_t neighbour) {
        auto& list = near[to];
        list.insert(std::ranges::upper_bound(list, std::pair(gap, neighbour)), {gap, neighbour});
        list.resize(std::min(list.size(), most));
    };
    for (size_t a = 0; a < fromLeft.size(); ++a) {
        const size_t i = fromLeft[a];
        for (size_t b = a + 1; b < fromLeft.size(); ++b) {
            const size_t j = fromLeft[b];
            // The left edges ascend from here on, so no later stroke can be nearer to the right
            // edge of this one.
            if (strokes[j].box.left - strokes[i].box.right > reach)
                break;
            const float gap = gapBetween(strokes[i].box, strokes[j].box);
            if (gap <= reach) {
                add(i, gap, j);
                add(j, gap, i);
            }
        }
    }
    std::vector<Strokes> neighbours(strokes.size());
    for (size_t i = 0; i < strokes.size(); ++i) {
        for (const auto& [gap, neighbour] : near[i])
            neighbours[i].push_back(neighbour);
    }
    return neighbours;
}

/// The groups with one neighbour more.
std::set<Strokes> grown(const std::set<Strokes>& groups, const std::vector<Strokes>& neighbours) {
    // A set, because the same group is reached in several ways: 0 and 1 come both from 0 with its
    // neighbour 1 and from 1 with its neighbour 0.
    std::set<Strokes> result;
    for (const Strokes& group : groups) {
        for (const size_t member : group) {
            for (const size_t added : neighbours[member]) {
                const auto place = std::ranges::lower_bound(group, added);
                if (place != group.end() && *place == added)
                    continue;
                Strokes larger = group;
                // Inserting at the place found keeps the indexes ascending, which the set needs to
                // see duplicates and isParted needs for its binary search.
                larger.insert(larger.begin() + (place - group.begin()), added);
                result.insert(std::move(larger));
            }
        }
    }
    return result;
}

/// Whether another stroke stands inside the group, as a numerator does between brackets and bar.
bool isParted(const Strokes& group, std::span<const SampledStroke> strokes,
              const std::vector<Strokes>& neighbours) {
    Box box;
    for (const size_t member : group)
        box.include(strokes[member].box);
    return std::ranges::any_of(group, [&](size_t member) {
        // Looks just at neighbours of the members, and a stroke must lie strictly inside on all
        // four sides to part the group.
        return std::ranges::any_of(neighbours[member], [&](size_t other) {
            const Box& inner = strokes[other].box;
            return !std::ranges::binary_search(group, other) && inner.left > box.left &&
                   inner.right < box.right && inner.top > box.top && inner.bottom < box.bottom;
        });
    });
}

/// A root sign without what its roof has too much, since the roof is as long as what stands below.
Stroke withRoofCut(std::span<const Point> stroke, const Box& box) {
    constexpr float widthOfSign = 1.1F;  // in heights
    // For a sign 100 high that begins at x 0 the limit is 110. A roof going from x 100 to 300 then
    // ends in a point interpolated at 110, a twentieth of the way.
    const float right = box.left + widthOfSign * box.height();
    Stroke cut;
    for (const Point point : stroke) {
        if (point.x <= right) {
            cut.push_back(point);
            continue;
        }
        if (!cut.empty()) {
            const Point last = cut.back();
            const float part = (right - last.x) / (point.x - last.x);
            cut.push_back({right, std::lerp(last.y, point.y, part)});
        }
        // What follows the first point beyond the limit is dropped, even if the stroke comes back.
        break;
    }
    return cut;
}

/// The strokes of a formula and what each may be alone.
struct Ink {
    Ink(std::span<const MathItem> items, const Alphabet& alphabet);

    // Parallel to the two lists below: items[i] is the position in the formula of the stroke
    // strokes[i], whose matches alone are in single[i].
    std::vector<size_t> items;  ///< by stroke
    std::vector<SampledStroke> strokes;
    std::vector<Group> single;
};

/// A dot may be a mere tap, which is like nothing.
std::vector<Match> matchesOfTap(const Alphabet& alphabet) {
    const auto dot = std::ranges::find(alphabet.glyphs(), ".", &Glyph::label);
    // Without a dot in the alphabet the tap has no matches, and if it stays alone it gets the
    // label for unreadable symbols.
    return dot == alphabet.glyphs().end() ? std::vector<Match>() : std::vector<Match>{{&*dot, 1}};
}

std::vector<Match> matchesOfOne(const Alphabet& alphabet, std::span<const Point> stroke,
                                const SampledStroke& sampled) {
    const std::vector<Match> matches = matchGlyphs(alphabet, {&sampled, 1});
    const SampledStroke cut(withRoofCut(stroke, sampled.box));
    const std::vector<Match> asRoot = matchGlyphs(alphabet, {&cut, 1});
    // The cut stroke counts just when it is most like a root sign and more so than the whole
    // stroke is like anything; for other signs the cut would falsify the shape.
    const bool isRoot = !asRoot.empty() && asRoot.front().glyph->label == root &&
                        asRoot.front().score > matches.front().score;
    return isRoot ? asRoot : matches;
}

Ink::Ink(std::span<const MathItem> all, const Alphabet& alphabet) {
    constexpr float largestTap = 0.1F;  // in usual heights
    for (size_t i = 0; i < all.size(); ++i) {
        if (all[i].known.empty()) {
            items.push_back(i);
            strokes.emplace_back(all[i].points);
        }
    }
    // Needs all strokes, hence the second loop. With a usual height of 40, a stroke of size 4 or
    // less is a tap.
    const float height = usual(strokes, &Box::height);
    for (size_t i = 0; i < strokes.size(); ++i) {
        const bool isTap = strokes[i].box.size() <= largestTap * height;
        single.push_back({{i},
                          isTap ? matchesOfTap(alphabet)
                                : matchesOfOne(alphabet, all[items[i]].points, strokes[i])});
    }
}

/// Groups of several strokes that are more like a symbol than each stroke alone; the best first.
std::vector<Group> joinedGroups(const Ink& ink, const Alphabet& alphabet, Progress& progress) {
    struct Gain {
        float value;
        Group group;
    };
    const std::vector<Strokes> neighbours = neighboursOf(ink.strokes);
    std::vector<Gain> gains;
    std::set<Strokes> tried;
    for (size_t i = 0; i < ink.strokes.size(); ++i)
        tried.insert({i});
    // No glyph has more strokes than this, so larger groups need not be tried.
    const size_t most = std::ranges::max(alphabet.glyphs(), {}, [](const Glyph& glyph) {
                            return glyph.strokes.size();
                        }).strokes.size();
    for (size_t count = 2; count <= most; ++count) {
        // With glyphs of up to 4 strokes this reports 32, 48 and 64.
        progress.report(static_cast<uint32_t>(80 * count / (most + 1)));
        tried = grown(tried, neighbours);
        for (const Strokes& members : tried) {
            // A parted group is not matched but stays in `tried`: with the inner stroke added it
            // may become a symbol.
            if (isParted(members, ink.strokes, neighbours))
                continue;
            std::vector<SampledStroke> strokes;
            float apart = 0;
            for (const size_t i : members) {
                strokes.push_back(ink.strokes[i]);
                apart += ink.single[i].value();
            }
            Group group = {members, matchGlyphs(alphabet, strokes)};
            // The gain is computed before the group is moved, as braces evaluate from left to
            // right.
            if (group.value() > apart)
                gains.push_back({group.value() - apart, std::move(group)});
        }
    }
    // Stable, so that among equal gains the group of fewer strokes, which was tried earlier, comes
    // first.
    std::ranges::stable_sort(gains, std::greater(), &Gain::value);
    std::vector<Group> groups;
    for (Gain& gain : gains)
        groups.push_back(std::move(gain.group));
    return groups;
}

/// Parts the strokes into the symbols that they are most like.
std::vector<Group> groupsOf(const Ink& ink, const Alphabet& alphabet, Progress& progress) {
    std::vector<Group> candidates = joinedGroups(ink, alphabet, progress);
    // Single strokes come after all joined groups, whatever their value: they take what is left,
    // so no stroke is lost.
    candidates.insert(candidates.end(), ink.single.begin(), ink.single.end());
    std::vector<Group> groups;
    std::vector<bool> isTaken(ink.strokes.size());
    for (Group& group : candidates) {
        // A group that shares a stroke with a better one is dropped whole.
        if (std::ranges::any_of(group.strokes, [&](size_t i) { return isTaken[i]; }))
            continue;
        for (const size_t i : group.strokes)
            isTaken[i] = true;
        groups.push_back(std::move(group));
    }
    return groups;
}

/// Where a symbol stands, told by the glyph that it is like; without one it is taken for a digit.
SymbolPlace placeOf(const Box& box, const Glyph* glyph) {
    constexpr Box digit = {0, -1.5F, 0.8F, 0};
    constexpr float lowestToMeasure = 0.5F;  // flat signs are as wide as the writing is large
    const Box& model = glyph ? glyph->box : digit;
    // A box 30 high without a glyph is measured as a digit of 1.5 x-heights, which gives an
    // x-height of 20. Its middle is then 0.75 x-heights above the baseline, so the baseline is at
    // the bottom of the box.
    const float xHeight = model.height() > lowestToMeasure ? box.height() / model.height()
                                                           : box.width() / model.width();
    return {box, xHeight, box.center().y, -model.center().y};
}

MathSymbol symbolOf(const Group& group, const Ink& ink) {
    MathSymbol symbol;
    Box box;
    for (const size_t stroke : group.strokes) {
        symbol.items.push_back(static_cast<int32_t>(ink.items[stroke]));
        box.include(ink.strokes[stroke].box);
    }
    for (const Match& match : group.matches)
        symbol.labels.push_back({match.glyph->label, match.score});
    // There must be a label, since formulaOf reads the first one.
    if (symbol.labels.empty())
        symbol.labels.push_back({unreadable, 0});
    symbol.place = placeOf(box, group.matches.empty() ? nullptr : group.matches.front().glyph);
    return symbol;
}

MathSymbol knownSymbol(int32_t item, const MathItem& known, const Alphabet& alphabet) {
    // Just the first label decides the place; the others are kept as they were given.
    const auto glyph =
        std::ranges::find(alphabet.glyphs(), known.known.front().label, &Glyph::label);
    return {{item},
            known.known,
            placeOf(known.box, glyph == alphabet.glyphs().end() ? nullptr : &*glyph),
            true};
}

/// The letters of a typeset name come in boxes that touch, each as high as the whole name.
void placeNames(std::span<MathSymbol> symbols) {
    const auto goesOn = [](const Box& before, const Box& box) {
        // Top and bottom must be exactly equal, while sideways a hundredth of the width is
        // allowed: less than 0.5 for a letter 50 wide.
        return before.top == box.top && before.bottom == box.bottom &&
               std::abs(box.left - before.right) < box.width() / 100;
    };
    for (size_t begin = 0, end = 0; begin < symbols.size(); begin = end) {
        // The common box spans from the highest to the lowest edge of all letters in the name, so
        // measuring each letter alone would give different x-heights. If one glyph reaches from 0
        // to 1 and another from -0.5 to 1, a box 30 high spans 1.5 x-heights: both letters get an
        // x-height of 20 and a rise of 0.25.
        float highest = 0, lowest = 0;  // over the baseline, in x-heights
        do {
            const SymbolPlace& place = symbols[end++].place;
            const float half = place.box.height() / place.xHeight / 2;
            highest = std::max(highest, place.rise + half);
            lowest = std::min(lowest, place.rise - half);
        } while (end < symbols.size() &&
                 goesOn(symbols[end - 1].place.box, symbols[end].place.box));
        // A letter by itself keeps its own measure, and a span of zero would be divided by.
        if (end - begin < 2 || highest == lowest)
            continue;
        for (MathSymbol& letter : symbols.subspan(begin, end - begin)) {
            letter.place.xHeight = letter.place.box.height() / (highest - lowest);
            letter.place.rise = (highest + lowest) / 2;
        }
    }
}

}  // namespace

std::vector<MathSymbol> readSymbols(std::span<const MathItem> items, const Alphabet& alphabet,
                                    Progress& progress) {
    std::vector<MathSymbol> symbols;
    for (size_t i = 0; i < items.size(); ++i) {
        if (!items[i].known.empty())
            symbols.push_back(knownSymbol(static_cast<int32_t>(i), items[i], alphabet));
    }
    // Must come before the strokes' symbols are added, as just typeset boxes are shared by a name.
    // Strokes between two letters in the input don't part the name.
    placeNames(symbols);
    const Ink ink(items, alphabet);
    // These come in the order of their gain, not of reading; the layout goes by the places of the
    // symbols.
    for (const Group& group : groupsOf(ink, alphabet, progress))
        symbols.push_back(symbolOf(group, ink));
    return symbols;
}

}  // namespace kelantor
