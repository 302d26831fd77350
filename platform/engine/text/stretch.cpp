/*
 * Splits a row of strokes into characters. The constructor matches each run of neighbours that may
 * be one character against the alphabet and notes what it costs to cut before each piece. From
 * these tables characters() picks the split with the best total, so it can be asked again with
 * another line without matching anew.
 */
#include "text/stretch.h"

namespace kelantor {

namespace {

constexpr size_t longestMatchList = 12;

std::vector<Match> glyphsLabeled(const Alphabet& alphabet, const std::string& label) {
    std::vector<Match> matches;
    for (const Glyph& glyph : alphabet.glyphs()) {
        if (glyph.label == label && !glyph.isGesture)
            matches.push_back({&glyph, 1});
    }
    return matches;
}

}  // namespace

Stretch::Stretch(const TextUnit& unit, std::vector<Piece> givenPieces,
                 const TextKnowledge& knowledge, float letterHeight, Steps& steps)
    : pieces(std::move(givenPieces)), letterHeight(letterHeight), matches(pieces.size()) {
    constexpr float costOfLetter = 0.3F;
    std::vector<SampledStroke> strokes;
    // Known pieces get an entry too, so that strokes and pieces share their indices.
    for (const Piece& piece : pieces)
        strokes.emplace_back(unit.components[piece.component].points);
    for (size_t first = 0; first < pieces.size(); ++first) {
        const bool isLetterCut = first > 0 && areOneLetter(strokes[first - 1], strokes[first]);
        costOfCut.push_back(isLetterCut ? costOfLetter : 0);
        // Known pieces fail mayBeOne, so the loop below leaves these glyphs in place.
        if (!pieces[first].known.empty())
            matches[first][0] =
                glyphsLabeled(knowledge.alphabet, pieces[first].known.front().label);
        // Stops at the first count that fails; longer runs keep an empty list, which characters()
        // passes over.
        for (size_t count = 1; count <= mostGlyphStrokes && mayBeOne({first, count}); ++count) {
            matches[first][count - 1] =
                matchGlyphs(knowledge.alphabet, std::span(strokes).subspan(first, count),
                            {.subsets = knowledge.subsets, .limit = longestMatchList});
        }
        steps.next();
    }
    // The end of the row counts as a free cut, which the last group looks up.
    costOfCut.push_back(0);
}

std::vector<Group> Stretch::characters(const LineShape* line) const {
    constexpr float bonus = 0.1F;  // for each stroke that joins others: two bars are a quote
    struct Way {
        float score = std::numeric_limits<float>::lowest();
        size_t count = 0;  ///< pieces of its last character
    };
    // ways[n] is the best split of the first n pieces. It is final once the loop reaches n,
    // because groups only lead forward.
    std::vector<Way> ways(pieces.size() + 1);
    ways[0].score = 0;
    for (size_t first = 0; first < pieces.size(); ++first) {
        for (size_t count = 1; count <= std::min(mostGlyphStrokes, pieces.size() - first);
             ++count) {
            const Group group = {first, count};
            // A single piece is let through even without matches, so that every position can be
            // reached and the walk back always advances.
            if (count > 1 && matchesOf(group).empty())
                continue;
            // Scores count per stroke, or else many small characters would beat one large one. Two
            // strokes that score 0.8 joined give 1.7; apart at 0.8 each they give 1.6, or 1.3 when
            // the cut costs 0.3.
            const float score = ways[first].score +
                                static_cast<float>(count) * scoreOf(group, line) +
                                static_cast<float>(count - 1) * bonus - costOfCut[first + count];
            if (score > ways[first + count].score)
                ways[first + count] = {score, count};
        }
    }
    std::vector<Group> groups;
    // Each count tells where the last character began, so the groups are found from the end and
    // turned round afterwards.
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
    constexpr float widestGap = 1;  // in letter heights
    const size_t last = group.first + group.count - 1;
    // Looks at the last piece only, so shorter runs from the same start must have passed before.
    if (last >= pieces.size() || !pieces[last].known.empty())
        return false;
    return group.count == 1 ||
           pieces[last].box.left - boxOf({group.first, group.count - 1}).right <=
               widestGap * letterHeight;
}

/// Letters stand beside each other, while the strokes of one mostly lie over each other.
bool Stretch::areOneLetter(const SampledStroke& left, const SampledStroke& right) const {
    // With a letter height of 40, the centre of one stroke may lie up to 2 beyond the near edge of
    // the other.
    const float tolerance = letterHeight / 20;
    return right.box.center().x <= left.box.right + tolerance ||
           left.box.center().x >= right.box.left - tolerance || areTouching(left, right);
}

float Stretch::scoreOf(Group group, const LineShape* line) const {
    const std::vector<Match>& found = matchesOf(group);
    if (!pieces[group.first].known.empty() || found.empty())
        return 0;  // there is no choice
    // Without a line the front match stands for the group; with one, all matches are scored again,
    // since size and height may favour another.
    if (!line)
        return found.front().score;
    const Box box = boxOf(group);
    float best = 0;
    for (const Match& match : found)
        best = std::max(best, scoreInLine(match, box, line->at(box)));
    return best;
}

}  // namespace kelantor
