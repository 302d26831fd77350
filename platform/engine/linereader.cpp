/*
 * Turns the strokes and the already known characters of a line into letters with scored
 * candidates. Pieces are ordered from left to right, matched with glyphs in runs of neighbours,
 * and then cut into groups twice: first by likeness alone, to get samples for the shape of the
 * line, then again with that shape. The groups become letters, wide gaps become blanks, and the
 * result is put in reading order before known blanks and strings are set back among the letters. A
 * single character takes a shorter way, where its strokes are matched together without cutting.
 */
#include "linereader.h"

#include <array>
#include <map>

#include "lineshape.h"

namespace kelantor {

namespace {

// Both marks lie outside the range that directionOf counts as letters, so they have no direction
// of their own.
constexpr const char* openSurrounding = "\U000F0000";
constexpr const char* closeSurrounding = "\U000F0001";
constexpr const char* unreadable = "\uFFFD";

constexpr size_t longestMatchList = 12;

/// Either a stroke to read or a character that is known.
struct Piece {
    // Index into the unit's components. The two marks made from one circle share it.
    size_t component;
    Box box;
    std::vector<_kxRangeElement> range = {};
    // Empty for a stroke that must be matched. A piece with entries gets no matches and stays a
    // group of its own.
    std::vector<TextCandidate> known = {};
    // One more than the circle's index in the list given to withCircles, so that 0 can mean that
    // there is none.
    size_t circle = 0;
};

// Neighbouring pieces of a stretch, from first to first + count - 1.
struct Group {
    size_t first, count;
};

TextCandidate candidateOf(std::string label, float score) {
    score = std::clamp(score, 0.F, 1.F);
    return {std::move(label), score, score};
}

// Cutting a line into characters

/// Pieces side by side and the glyphs that they may be together.
class Stretch {
public:
    Stretch(const TextUnit& unit, std::vector<Piece> pieces, const TextKnowledge& knowledge,
            float letterHeight, Steps& steps);

    /// The groups that are most like glyphs, all together. Without a line, their size and height
    /// don't count.
    std::vector<Group> characters(const LineShape* line) const;

    // The count must be from 1 to mostGlyphStrokes. An empty list means that no glyph was found or
    // that mayBeOne ruled the group out.
    const std::vector<Match>& matchesOf(Group group) const {
        return matches[group.first][group.count - 1];
    }
    Box boxOf(Group group) const;

    // Must stay declared before matches, whose size is taken from it during construction.
    const std::vector<Piece> pieces;  ///< from left to right

private:
    bool mayBeOne(Group group) const;
    float scoreOf(Group group, const LineShape* line) const;
    float costOfCut(size_t place) const;

    std::vector<std::array<std::vector<Match>, mostGlyphStrokes>> matches;  ///< by first piece
    const float letterHeight;
};

Stretch::Stretch(const TextUnit& unit, std::vector<Piece> givenPieces,
                 const TextKnowledge& knowledge, float letterHeight, Steps& steps)
    : pieces(std::move(givenPieces)), matches(pieces.size()), letterHeight(letterHeight) {
    // Known pieces get an entry too, so that strokes and pieces have the same indexes for the
    // subspan below.
    std::vector<SampledStroke> strokes;
    for (const Piece& piece : pieces)
        strokes.emplace_back(unit.components[piece.component].points);
    for (size_t first = 0; first < pieces.size(); ++first) {
        // Ends at the first count that is ruled out, so the lists of longer groups from the same
        // piece stay empty.
        for (size_t count = 1; count <= mostGlyphStrokes && mayBeOne({first, count}); ++count) {
            matches[first][count - 1] =
                matchGlyphs(knowledge.alphabet, std::span(strokes).subspan(first, count),
                            {.subsets = knowledge.subsets, .limit = longestMatchList});
        }
        steps.next();
    }
}

std::vector<Group> Stretch::characters(const LineShape* line) const {
    struct Way {
        float score = std::numeric_limits<float>::lowest();
        size_t count = 0;  ///< pieces of its last character
    };
    // The entry at i is the best way to cut the first i pieces. It is final when the outer loop
    // reaches i, because groups lead only to later places.
    std::vector<Way> ways(pieces.size() + 1);
    ways[0].score = 0;
    for (size_t first = 0; first < pieces.size(); ++first) {
        for (size_t count = 1; count <= std::min(mostGlyphStrokes, pieces.size() - first);
             ++count) {
            const Group group = {first, count};
            // A single piece is let through even without a match, so each place can be reached and
            // a way to the end exists.
            if (count > 1 && matchesOf(group).empty())
                continue;
            // The score counts once for each piece, or many small groups would beat one large
            // group: two strokes with 0.7 and 0.6 alone make 1.3, while 0.7 for both together
            // makes 1.4 and wins.
            const float score = ways[first].score +
                                static_cast<float>(count) * scoreOf(group, line) -
                                costOfCut(first + count);
            // On a tie the way found first stays, which is the one with the longer last group.
            if (score > ways[first + count].score)
                ways[first + count] = {score, count};
        }
    }
    std::vector<Group> groups;
    // Walks back from the end by the size of each last group. The size is at least 1 for a place
    // that was reached, so the walk comes to 0.
    for (size_t end = pieces.size(); end > 0; end -= ways[end].count)
        groups.push_back({end - ways[end].count, ways[end].count});
    std::ranges::reverse(groups);
    return groups;
}

Box Stretch::boxOf(Group group) const {
    Box box;
    for (size_t i = group.first; i < group.first + group.count; ++i)
        box.include(pieces[i].box);
    return box;
}

bool Stretch::mayBeOne(Group group) const {
    constexpr float widestGap = 0.6F;  // in letter heights
    const size_t last = group.first + group.count - 1;
    // The range check must come first, since the last index may lie past the end. A known piece is
    // refused even alone, which leaves it without matches.
    if (last >= pieces.size() || !pieces[last].known.empty())
        return false;
    // Only the newest piece is tested, as the constructor has already accepted the shorter group.
    // With a letter height of 50 a gap of 30 is still allowed, and pieces that overlap have a
    // negative gap.
    return group.count == 1 ||
           pieces[last].box.left - boxOf({group.first, group.count - 1}).right <=
               widestGap * letterHeight;
}

float Stretch::scoreOf(Group group, const LineShape* line) const {
    // The full score for a known piece balances the strokes around it, which get at most their
    // match score, or 0 without a match.
    if (!pieces[group.first].known.empty())
        return 1;
    const std::vector<Match>& found = matchesOf(group);
    if (found.empty())
        return 0;
    if (!line)
        return found.front().score;
    // The place in the line can change which glyph fits best, so the whole list is scored again
    // and not just its front.
    const Box box = boxOf(group);
    float best = 0;
    for (const Match& match : found)
        best = std::max(best, scoreInLine(match, box, line->at(box)));
    return best;
}

/// Letters stand beside each other, while the strokes of one mostly lie over each other.
float Stretch::costOfCut(size_t place) const {
    constexpr float cost = 0.3F;
    // The end of the stretch is no cut between two pieces, and there is no right neighbour to look
    // at.
    if (place == pieces.size())
        return 0;
    const Box &left = pieces[place - 1].box, &right = pieces[place].box;
    const float tolerance = letterHeight / 20;
    // With a letter height of 40 the tolerance is 2. For a left box from 0 to 10, a right box from
    // 4 to 14 has its centre 9 within 12, so the cut costs 0.3. A right box from 8 to 18 fails
    // both tests, and the cut is free.
    const bool areOver =
        right.center().x <= left.right + tolerance || left.center().x >= right.left - tolerance;
    return areOver ? cost : 0;
}

// Making letters of groups

/// Like the matches, but scored by their place in the line.
std::vector<Match> ranked(std::vector<Match> matches, const Box& box, const LineShape& line) {
    for (Match& match : matches)
        match.score = scoreInLine(match, box, line.at(box));
    // Stable, so glyphs with equal scores keep the order of matchGlyphs. The list is a copy, and
    // the one in the stretch stays as it was.
    std::ranges::stable_sort(matches, std::greater(), &Match::score);
    return matches;
}

/// The ranges of letters that were written without lifting the pen: each has the same width. From
/// left to right; none when a letter would go empty.
std::vector<std::vector<_kxRangeElement>> sharesOf(const UnitToRead& unit, const Stretch& stretch,
                                                   Group group, size_t count) {
    const Box box = stretch.boxOf(group);
    std::vector<std::vector<_kxRangeElement>> shares(count);
    for (size_t i = group.first; i < group.first + group.count; ++i) {
        const size_t component = stretch.pieces[i].component;
        const Stroke& points = unit.unit.components[component].points;
        size_t begin = 0;
        for (size_t share = 0; share < count; ++share) {
            // For a box from 0 to 30 and three letters the borders are 10, 20 and 30.
            const float right = std::lerp(
                box.left, box.right, static_cast<float>(share + 1) / static_cast<float>(count));
            size_t end = begin;
            // Points are taken in the order of writing, so a share ends at the first point beyond
            // its border, even if the pen comes back later. The last share takes the rest, so that
            // no point is lost. A stroke written from right to left starts beyond the first
            // border, leaves that share empty and is not split.
            while (end < points.size() && (share + 1 == count || points[end].x <= right))
                ++end;
            // The range includes its last point, hence end - 1. An empty stretch of points must be
            // left out, as it has no last point.
            if (end > begin)
                shares[share].push_back(rangeOf(unit.index, component, begin, end - 1));
            begin = end;
        }
    }
    if (std::ranges::any_of(shares, [](const auto& share) { return share.empty(); }))
        return {};
    return shares;
}

/// The letters of strokes that were read together: mostly one. From left to right.
std::vector<Letter> lettersOf(const UnitToRead& unit, const Stretch& stretch, Group group,
                              const std::vector<Match>& matches, bool rightToLeft) {
    // The label of the front match decides how many letters there are, so the matches must come
    // ranked.
    const std::u32string best = matches.empty() ? U"" : codePointsOf(matches.front().glyph->label);
    std::vector<std::vector<_kxRangeElement>> ranges;
    if (best.size() > 1)
        ranges = sharesOf(unit, stretch, group, best.size());
    const bool isSplit = !ranges.empty();
    if (!isSplit) {
        std::vector<size_t> components;
        for (size_t i = group.first; i < group.first + group.count; ++i)
            components.push_back(stretch.pieces[i].component);
        // The pieces were in order of place, but the range is built from component indexes in
        // ascending order.
        std::ranges::sort(components);
        ranges.push_back(rangeOf(unit.unit, unit.index, components));
    }
    std::vector<Letter> letters;
    for (size_t i = 0; i < ranges.size(); ++i) {
        Letter& letter = letters.emplace_back();
        letter.segment.range = std::move(ranges[i]);
        // Letters that share a group also share its whole box, even when their ranges were split.
        letter.box = stretch.boxOf(group);
        auto& candidates = letter.segment.candidates;
        for (const Match& match : matches) {
            std::string label = match.glyph->label;
            if (isSplit) {
                const std::u32string characters = codePointsOf(label);
                // A label of another length can't be spread over these ranges. If "fi" was split,
                // "fl" gives an alternative for the second letter, but "A" is dropped.
                if (characters.size() != best.size())
                    continue;
                // Ranges run from left to right, but a label runs in reading order. From right to
                // left, the leftmost of two ranges therefore takes the character at index 1.
                label = textOf(characters.substr(rightToLeft ? best.size() - 1 - i : i, 1));
            }
            // Split labels often repeat a character: "fi" and "fl" both give "f". The first one is
            // kept, which has the better score as the matches are ranked.
            if (std::ranges::find(candidates, label, &TextCandidate::label) == candidates.end())
                candidates.push_back(candidateOf(std::move(label), match.score));
        }
        // Later steps look at the selected candidate of a letter, so there must be one even when
        // no glyph was found.
        if (candidates.empty())
            candidates.push_back(candidateOf(unreadable, 0));
    }
    return letters;
}

Letter knownLetter(const Piece& piece) {
    // The candidates stay in the order in which they came, and selected points at the best, the
    // first one on a tie.
    const auto best = std::ranges::max_element(piece.known, {}, &TextCandidate::recognitionScore);
    return {.segment = {.range = piece.range,
                        .candidates = piece.known,
                        .selected = static_cast<int32_t>(best - piece.known.begin())},
            .box = piece.box,
            .isKnown = true,
            .circle = piece.circle};
}

// The order of reading

enum class Direction { none, leftToRight, rightToLeft };

bool isDigit(const Letter& letter) {
    // The first byte is enough, because no byte of a longer UTF-8 sequence is an ASCII digit. The
    // space stands in for an empty label, which has no front.
    const char first = letter.selected().label.empty() ? ' ' : letter.selected().label.front();
    return first >= '0' && first <= '9';
}

Direction directionOf(const Letter& letter) {
    const std::string& label = letter.selected().label;
    if (label.empty())
        return Direction::none;
    size_t position = 0;
    const char32_t first = nextCodePoint(label, position);
    const auto isIn = [&](char32_t begin, char32_t end) { return first >= begin && first < end; };
    // Must be tested before the letters below, whose wide range includes these blocks.
    if (isIn(0x590, 0x900) || isIn(0xFB1D, 0xFE00) || isIn(0xFE70, 0xFF00))
        return Direction::rightToLeft;
    // Punctuation and symbols from 0x2000 up to 0x2C00 are left out, so a dash or an arrow has no
    // direction and follows its surroundings.
    const bool isLetter =
        isIn('A', 'Z' + 1) || isIn('a', 'z' + 1) || (isIn(0xC0, 0xF0000) && !isIn(0x2000, 0x2C00));
    return isLetter || isDigit(letter) ? Direction::leftToRight : Direction::none;
}

/// Turns round what was written against the line's direction: numbers and foreign words.
void putInReadingOrder(std::vector<Letter>& letters, bool rightToLeft) {
    // The letters arrive from left to right. In a line from right to left, "12BA" on the page
    // becomes "AB21" here, and the loop below then turns the number round to give "AB12".
    if (rightToLeft)
        std::ranges::reverse(letters);
    const Direction own = rightToLeft ? Direction::rightToLeft : Direction::leftToRight;
    const Direction other = rightToLeft ? Direction::leftToRight : Direction::rightToLeft;
    for (size_t begin = 0; begin < letters.size(); ++begin) {
        if (directionOf(letters[begin]) != other)
            continue;
        size_t end = begin + 1;
        bool hasBlank = false;
        // The run reaches to the last letter of the other direction. Letters without direction are
        // turned with it when they lie between two such letters, but stay in place when they trail
        // behind, because only a letter of the other direction moves end.
        for (size_t i = end; i < letters.size() && directionOf(letters[i]) != own; ++i) {
            hasBlank |= letters[i].isBlank();
            if (directionOf(letters[i]) != other)
                continue;
            // A blank beside a digit ends the run, so two numbers are turned one by one and keep
            // their order in the line. Foreign words with a blank between them are turned as one
            // phrase.
            if (hasBlank && (isDigit(letters[i]) || isDigit(letters[end - 1])))
                break;
            end = i + 1;
            hasBlank = false;
        }
        std::reverse(letters.begin() + static_cast<ptrdiff_t>(begin),
                     letters.begin() + static_cast<ptrdiff_t>(end));
        // The loop adds 1, so it goes on at end.
        begin = end - 1;
    }
}

// Finding circles

bool isRound(std::span<const Point> points) {
    constexpr float widestOpening = 0.3F;  // in sizes of the stroke
    const float size = boxOf(points).size();
    // A true circle is about 3.1 diameters long and so passes the length test. With a size of 10
    // the ends must be less than 3 apart. Having at least four points also gives withCircles two
    // or more for each half.
    return points.size() > 3 && lengthOf(points) > 2 * size &&
           distance(points.front(), points.back()) < widestOpening * size;
}

/// The neighbours that lie inside a piece, and the piece itself.
Group insideOf(const std::vector<Piece>& pieces, size_t outer) {
    constexpr size_t most = 16;  // circled on either side
    const Box& box = pieces[outer].box;
    // The comparisons are strict, so a piece that touches an edge of the box is outside.
    const auto isInside = [&](size_t i) {
        const Box& inner = pieces[i].box;
        return inner.left > box.left && inner.right < box.right && inner.top > box.top &&
               inner.bottom < box.bottom;
    };
    size_t begin = outer, end = outer + 1;
    // The walk ends at the first neighbour that isn't inside, so the group has no holes. At most
    // 16 are taken on this side, and the loop below takes as many on the other.
    while (begin > 0 && outer - begin < most && isInside(begin - 1))
        --begin;
    while (end < pieces.size() && end - outer <= most && isInside(end))
        ++end;
    return {begin, end - begin};
}

// Reading a line

class Reader {
public:
    // Keeps references to its arguments, so it must not outlive them. The functions at the end
    // make one for a single call.
    Reader(const UnitToRead& unit, const TextKnowledge& knowledge, Steps& steps)
        : unit(unit), components(unit.unit.components), knowledge(knowledge), steps(steps) {}

    std::vector<Letter> readLine(const LineComponents& line) const;
    std::vector<Letter> readCharacter() const;

private:
    /// What stands between two strings, which have no place but the order in which they were sent.
    struct Part {
        std::vector<Piece> pieces = {};  ///< from left to right
        /// Known blanks by the component before them.
        std::multimap<size_t, size_t> blanks = {};
        std::optional<size_t> string = {};  ///< behind the others
    };

    std::vector<Part> partsOf(const LineComponents& line) const;
    Piece pieceOf(size_t component) const;
    // The gesture belongs to the last component of the unit and to no other.
    bool isGesture(size_t component) const {
        return !unit.gesture.empty() && component + 1 == components.size();
    }
    std::vector<Piece> withCircles(std::vector<Piece> pieces) const;
    std::vector<Letter> read(const Stretch& stretch, const LineShape& shape) const;
    std::vector<Letter> withKnown(std::vector<Letter> letters, const Part& part) const;

    const UnitToRead& unit;
    const std::vector<TextComponent>& components;
    const TextKnowledge& knowledge;
    Steps& steps;
};

// The largest size_t, which is no component's index. Blanks ahead of the first piece of a part are
// filed under it.
constexpr size_t nothingBefore = -1;

std::vector<Letter> Reader::readLine(const LineComponents& line) const {
    std::vector<Box> boxes;
    for (const size_t i : line) {
        // Components without extent would distort the letter height, and letterHeight is not asked
        // when nothing is left.
        if (!components[i].box.isEmpty())
            boxes.push_back(components[i].box);
    }
    const float height = boxes.empty() ? 0 : letterHeight(boxes);

    std::vector<Part> parts = partsOf(line);
    std::vector<Stretch> stretches;
    std::vector<Sample> samples;
    stretches.reserve(parts.size());  // samples point into them
    for (Part& part : parts) {
        const Stretch& stretch = stretches.emplace_back(
            unit.unit, withCircles(std::move(part.pieces)), knowledge, height, steps);
        for (const Group group : stretch.characters(nullptr)) {
            // Known pieces have no matches and so tell nothing about the shape of the line.
            if (!stretch.matchesOf(group).empty())
                samples.push_back({stretch.matchesOf(group), stretch.boxOf(group)});
        }
    }
    const LineShape shape = shapeOf(unit.unit, samples);

    std::vector<Letter> letters;
    // The pieces of the part were moved into its stretch, which has the same index. Its blanks and
    // string are still there for withKnown.
    for (size_t i = 0; i < parts.size(); ++i)
        std::ranges::move(withKnown(read(stretches[i], shape), parts[i]),
                          std::back_inserter(letters));
    return letters;
}

std::vector<Letter> Reader::readCharacter() const {
    std::vector<Letter> letters;
    std::vector<size_t> strokes;
    // Known characters become letters of their own, ahead of the one letter that is made of the
    // strokes together.
    for (size_t i = 0; i < components.size(); ++i) {
        steps.next();
        const Piece piece = pieceOf(i);
        if (!piece.known.empty())
            letters.push_back(knownLetter(piece));
        else if (!piece.box.isEmpty())
            strokes.push_back(i);
    }
    if (strokes.empty())
        return letters;
    std::vector<SampledStroke> samples;
    Box box;
    for (const size_t i : strokes) {
        samples.emplace_back(components[i].points);
        box.include(components[i].box);
    }
    // Largest first, so that the cut below drops the smallest strokes when there are more than a
    // glyph can have. The range and the box of the letter still cover them.
    std::ranges::stable_sort(samples, std::greater(),
                             [](const SampledStroke& sample) { return sample.box.size(); });
    samples.erase(
        samples.begin() + static_cast<ptrdiff_t>(std::min(samples.size(), mostGlyphStrokes)),
        samples.end());
    const std::vector<Match> matches = matchGlyphs(
        knowledge.alphabet, samples, {.subsets = knowledge.subsets, .limit = longestMatchList});
    const Sample sample = {matches, box};
    // The character is its own single sample, so its best matches set the line by which they are
    // then ranked. Without matches the shape keeps its defaults.
    const LineShape shape = matches.empty() ? LineShape() : shapeOf(unit.unit, {&sample, 1});
    Letter letter = {.segment = {rangeOf(unit.unit, unit.index, strokes), {}}, .box = box};
    // The gesture goes ahead of the glyphs with the full score, but only when it is the one stroke
    // to read.
    if (strokes.size() == 1 && isGesture(strokes.front()))
        letter.segment.candidates.push_back(candidateOf(unit.gesture, 1));
    for (const Match& match : ranked(matches, box, shape))
        letter.segment.candidates.push_back(candidateOf(match.glyph->label, match.score));
    if (letter.segment.candidates.empty())
        letter.segment.candidates.push_back(candidateOf(unreadable, 0));
    letters.push_back(std::move(letter));
    return letters;
}

std::vector<Reader::Part> Reader::partsOf(const LineComponents& line) const {
    std::vector<Part> parts(1);
    size_t before = nothingBefore;
    for (const size_t i : line) {
        const TextComponent& component = components[i];
        // What has an extent is ordered by place. The rest can only be ordered by when it was
        // sent, so before remembers the last placed component.
        if (!component.box.isEmpty()) {
            parts.back().pieces.push_back(pieceOf(i));
            before = i;
        } else if (component.kind == TextComponent::character &&
                   knownLetter(pieceOf(i)).isBlank()) {
            // Filed under a component index and not a position in pieces, so the sorting below
            // does not disturb it.
            parts.back().blanks.emplace(before, i);
        } else if (component.kind != TextComponent::stroke) {
            // A string ends its part, so the last part has none and may be empty. Characters
            // without extent that aren't blank come here too, while strokes without extent are
            // passed over.
            parts.back().string = i;
            parts.emplace_back();
            before = nothingBefore;
        }
    }
    for (Part& part : parts) {
        std::ranges::stable_sort(part.pieces, {},
                                 [](const Piece& piece) { return piece.box.center().x; });
    }
    return parts;
}

Piece Reader::pieceOf(size_t component) const {
    Piece piece = {.component = component,
                   .box = components[component].box,
                   .range = rangeOf(unit.unit, unit.index, {&component, 1})};
    for (const ScoredLabel& label : components[component].labels)
        piece.known.push_back(candidateOf(label.label, label.score));
    // A character without labels still gets an empty candidate, or it would be taken for a stroke
    // and matched.
    if (piece.known.empty() && components[component].kind == TextComponent::character)
        piece.known.push_back(candidateOf("", 0));
    return piece;
}

/// Puts marks around what was circled. Each has its half of the circle.
std::vector<Piece> Reader::withCircles(std::vector<Piece> pieces) const {
    // One mark without the other would make no pair, so the circle stays a plain stroke when
    // either isn't allowed.
    if (!knowledge.allows(openSurrounding) || !knowledge.allows(closeSurrounding))
        return pieces;
    const bool rightToLeft = knowledge.alphabet.isRightToLeft();
    // Marks are placed as they appear on the page. From right to left the closing one stands on
    // the left, since read turns the letters round later.
    const char* const leftMark = rightToLeft ? closeSurrounding : openSurrounding;
    const char* const rightMark = rightToLeft ? openSurrounding : closeSurrounding;
    std::vector<Piece> result;
    size_t done = 0;
    for (size_t i = 0; i < pieces.size(); ++i) {
        const Piece& circle = pieces[i];
        const Stroke& points = components[circle.component].points;
        const Group inside = isRound(points) ? insideOf(pieces, i) : Group{i, 1};
        // A count of 1 is the piece by itself, with nothing circled. A group that begins before
        // done has pieces that were already moved to the result, as with one circle inside
        // another, so this circle is kept as a stroke.
        if (inside.count == 1 || inside.first < done)
            continue;
        const auto mark = [&](const char* label, size_t first, size_t last) {
            return Piece{.component = circle.component,
                         .box = circle.box,
                         .range = {rangeOf(unit.index, circle.component, first, last)},
                         .known = {candidateOf(label, 1)},
                         .circle = i + 1};
        };
        // Of ten points, the left mark gets 0 to 4 and the right one 5 to 9, in whichever
        // direction the circle was drawn.
        Piece left = mark(leftMark, 0, points.size() / 2 - 1);
        Piece right = mark(rightMark, points.size() / 2, points.size() - 1);
        for (; done < inside.first; ++done)
            result.push_back(std::move(pieces[done]));
        result.push_back(std::move(left));
        for (; done < inside.first + inside.count; ++done) {
            // The two marks stand for the circle, so the stroke itself must not be read as well.
            if (done == i)
                continue;
            result.push_back(std::move(pieces[done]));
            result.back().circle = i + 1;
        }
        result.push_back(std::move(right));
    }
    for (; done < pieces.size(); ++done)
        result.push_back(std::move(pieces[done]));
    return result;
}

std::vector<Letter> Reader::read(const Stretch& stretch, const LineShape& shape) const {
    constexpr float widestGap = 0.8F;  // inside a word, in x-heights
    const bool rightToLeft = knowledge.alphabet.isRightToLeft();
    std::vector<Letter> letters;
    float right = 0;
    for (const Group group : stretch.characters(&shape)) {
        const Piece& first = stretch.pieces[group.first];
        const Box box = stretch.boxOf(group);
        std::vector<Letter> found;
        if (!first.known.empty())
            found.push_back(knownLetter(first));
        else
            found = lettersOf(unit, stretch, group, ranked(stretch.matchesOf(group), box, shape),
                              rightToLeft);
        // With an x-height of 20 the gap must be more than 16. Without a known x-height there is
        // no measure, and no blanks are put in.
        const bool isFar =
            !letters.empty() && shape.xHeight > 0 && box.left - right > widestGap * shape.xHeight;
        // Between two known letters a gap says nothing, as their blanks are known as well.
        if (isFar && !(letters.back().isKnown && found.front().isKnown))
            letters.push_back(blankOf(" "));
        // The furthest edge so far, because a letter may end to the left of the one before it,
        // such as a small one under a wide one.
        right = letters.empty() ? box.right : std::max(right, box.right);
        if (group.count == 1 && isGesture(first.component))
            found.front().segment.candidates.insert(found.front().segment.candidates.begin(),
                                                    candidateOf(unit.gesture, 1));
        for (Letter& letter : found) {
            // Circle marks get the line too, since their component is a stroke.
            if (components[first.component].kind == TextComponent::stroke)
                letter.line = {shape.skew, shape.baseline, shape.xHeight};
            letters.push_back(std::move(letter));
        }
    }
    // Comes after the gaps were measured, which needs the order on the page. The blanks must
    // already be there, as they separate numbers in the turning.
    putInReadingOrder(letters, rightToLeft);
    return letters;
}

std::vector<Letter> Reader::withKnown(std::vector<Letter> letters, const Part& part) const {
    std::vector<Letter> all;
    const auto addBlanks = [&](size_t before) {
        const auto [begin, end] = part.blanks.equal_range(before);
        for (auto blank = begin; blank != end; ++blank) {
            // An empty range tells a blank that was guessed from a gap, and the known one takes
            // its place.
            if (!all.empty() && all.back().segment.range.empty())
                all.pop_back();  // one was found where there is one
            all.push_back(knownLetter(pieceOf(blank->second)));
        }
    };
    addBlanks(nothingBefore);
    for (Letter& letter : letters) {
        // A copy, because the letter is moved away before the range is used.
        const auto range = letter.segment.range;
        const bool isFound = range.empty();
        // The other way round: a guessed blank is dropped when a blank already stands there.
        if (isFound && !all.empty() && all.back().isBlank())
            continue;
        all.push_back(std::move(letter));
        for (const _kxRangeElement& element : range) {
            for (int i = element.firstComponent; i <= element.lastComponent; ++i)
                addBlanks(static_cast<size_t>(i));
        }
    }
    if (part.string)
        all.push_back(knownLetter(pieceOf(*part.string)));
    return all;
}

}  // namespace

// The alphabet is asked for together with the error for its absence, while lexicons and subsets
// are taken as they are attached.
TextKnowledge::TextKnowledge(const AttachmentTarget& target)
    : alphabet(target.needed<Alphabet>(error::missingAlphabetKnowledge)),
      lexicons(target.attached<Lexicon>()),
      subsets(target.attached<SubsetKnowledge>()) {}

void Steps::next() {
    constexpr size_t first = 10, last = 95;  // percent
    // Multiplies before it divides, so that whole numbers don't round to 0. Step 10 of 20 gives 10
    // + 850 / 20, cut to 52. The total must not be 0.
    const auto percent = static_cast<uint32_t>(first + (last - first) * ++done / total);
    // Several steps may fall on the same percent, which is reported once.
    if (percent > reported)
        progress.report(reported = percent);
}

bool TextKnowledge::allows(const std::string& label) const {
    // Without subsets the second condition holds, so the alphabet alone decides.
    return alphabet.canWrite(label) &&
           std::ranges::all_of(subsets, [&](auto* subset) { return subset->allows(label); });
}

bool Letter::isBlank() const {
    const std::string& label = selected().label;
    // An empty label would pass the search as well, but it stands for an unknown character and not
    // for a blank.
    return !label.empty() && label.find_first_not_of(" \n") == std::string::npos;
}

Letter blankOf(const char* label) {
    // The empty range is what withKnown goes by to recognise a blank that no component stands for.
    return {.segment = {.range = {}, .candidates = {candidateOf(label, 1)}}};
}

std::vector<Letter> readLine(const UnitToRead& unit, const LineComponents& line,
                             const TextKnowledge& knowledge, Steps& steps) {
    return Reader(unit, knowledge, steps).readLine(line);
}

std::vector<Letter> readCharacter(const UnitToRead& unit, const TextKnowledge& knowledge,
                                  Steps& steps) {
    return Reader(unit, knowledge, steps).readCharacter();
}

}  // namespace kelantor
