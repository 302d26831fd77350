/*
 * Turns the components of one line into letters in reading order, with circles as surrounding
 * marks and wide gaps as blanks. partsOf splits the line at strings, which have no place, and
 * sorts the rest by position. Text is then grouped twice: first without a line, to gather samples
 * from which shapeOf makes one shape for all parts, and again with that shape. In a unit of type
 * character the strokes of a part are read as one symbol instead. At the end withBlanks fits in
 * the blanks that were sent, and read joins parts and strings.
 */
#include "text/linereader.h"

#include <cctype>
#include <map>

#include "text/stretch.h"

namespace kelantor {

namespace {

constexpr const char* unreadable = "\uFFFD";

// Finding circles

bool isRound(std::span<const Point> points) {
    constexpr float widestOpening = 0.3F;  // in sizes of the stroke
    const float size = boxOf(points).size();
    // A closed ring of size 100 is some 314 long, while a line drawn there and back has only 200
    // and does not pass. More than three points leave at least two for each half that withCircles
    // cuts.
    return points.size() > 3 && lengthOf(points) > 2 * size &&
           distance(points.front(), points.back()) < widestOpening * size;
}

bool isLetterOrDigit(const std::string& label) {
    // Only one byte passes, so letters beyond ASCII do not count. The cast is needed because
    // std::isalnum must not get negative values.
    return label.size() == 1 && std::isalnum(static_cast<unsigned char>(label.front()));
}

/// The neighbours that lie inside a piece, and the piece itself.
Group insideOf(const std::vector<Piece>& pieces, size_t outer) {
    constexpr size_t most = 16;  // circled on either side
    const Box& box = pieces[outer].box;
    const auto isInside = [&](size_t i) {
        const Box& inner = pieces[i].box;
        return inner.left > box.left && inner.right < box.right && inner.top > box.top &&
               inner.bottom < box.bottom;
    };
    size_t begin = outer, end = outer + 1;
    // Pieces are sorted by their centres, so what is circled stands next to the circle in the
    // list. The walk stops at the first piece that is not strictly inside.
    while (begin > 0 && outer - begin < most && isInside(begin - 1))
        --begin;
    while (end < pieces.size() && end - outer <= most && isInside(end))
        ++end;
    return {begin, end - begin};
}

// Reading strokes

/// Like the matches, but scored by their place in the line.
std::vector<Match> ranked(std::vector<Match> matches, const Box& box, const LineShape& line) {
    for (Match& match : matches)
        match.score = scoreInLine(match, box, line.at(box));
    std::ranges::stable_sort(matches, std::greater(), &Match::score);
    return matches;
}

/// The matches whose labels have as many characters as the best one, of each that character.
std::vector<TextCandidate> candidatesOf(std::span<const Match> matches, size_t character = 0) {
    std::vector<TextCandidate> candidates;
    size_t count = 0;
    for (const Match& match : matches) {
        const std::u32string label = codePointsOf(match.glyph->label);
        // The best match comes first and sets the count; labels of another length could not be
        // shared out over the same letters.
        if (count == 0)
            count = label.size();
        // The min keeps substr from throwing on a label that is too short, which is dropped only
        // below.
        std::string wanted = textOf(label.substr(std::min(character, label.size()), 1));
        if (label.size() == count &&
            std::ranges::find(candidates, wanted, &TextCandidate::label) == candidates.end())
            candidates.push_back(candidateOf(std::move(wanted), match.score));
    }
    // selected() indexes into the candidates, so there has to be one.
    if (candidates.empty())
        candidates.push_back(candidateOf(unreadable, 0));
    return candidates;
}

/// Cuts strokes into letters that were written without lifting the pen: all have the same width.
/// From left to right.
std::vector<std::vector<_kxRangeElement>> sharesOf(const UnitToRead& unit,
                                                   std::span<const size_t> strokes, const Box& box,
                                                   size_t count) {
    std::vector<std::vector<_kxRangeElement>> shares(count);
    for (const size_t stroke : strokes) {
        const Stroke& points = unit.unit.components[stroke].points;
        size_t begin = 0;
        for (size_t share = 0; share < count; ++share) {
            // With a box from 0 to 90 and three letters the borders are 30, 60 and 90. The last
            // share takes whatever is left, so that rounding at the right edge loses no point.
            const float right = std::lerp(
                box.left, box.right, static_cast<float>(share + 1) / static_cast<float>(count));
            size_t end = begin;
            while (end < points.size() && (share + 1 == count || points[end].x <= right))
                ++end;
            // begin stays where it is, so the next share starts with that point. A lone point that
            // ends the stroke is kept, as nothing follows that could take it.
            if (end - begin < 2 && (end < points.size() || end == begin))
                continue;  // one point is no piece of a letter, and goes with the next
            shares[share].push_back(rangeOf(unit.index, stroke, begin, end - 1));
            begin = end;
        }
    }
    return shares;
}

/// The letters of strokes that were read together, mostly one. From left to right.
std::vector<Letter> lettersOf(const UnitToRead& unit, std::vector<size_t> strokes, const Box& box,
                              std::span<const Match> matches, bool rightToLeft) {
    std::ranges::sort(strokes);
    const size_t count = matches.empty() ? 1 : codePointsOf(matches.front().glyph->label).size();
    if (count > 1) {
        auto shares = sharesOf(unit, strokes, box, count);
        std::vector<Letter> letters;
        for (size_t i = 0; i < count; ++i) {
            // Shares go from left to right, so in a right-to-left script the first one holds the
            // last character: of three, share 0 gets character 2.
            const size_t character = rightToLeft ? count - 1 - i : i;
            letters.push_back(
                {.segment = {std::move(shares[i]), candidatesOf(matches, character)}, .box = box});
        }
        // A stroke written from right to left can fall wholly to the last share and leave others
        // empty. A letter without a range would pass for a blank found in a gap, so the strokes
        // then stay together as one letter.
        if (std::ranges::none_of(letters,
                                 [](const Letter& letter) { return letter.segment.range.empty(); }))
            return letters;
    }
    return {
        {.segment = {rangeOf(unit.unit, unit.index, strokes), candidatesOf(matches)}, .box = box}};
}

// Reading a line

/// What stands between two strings, which have no place but the order in which they were sent.
struct Part {
    std::vector<Piece> pieces = {};  ///< from left to right
    /// Known blanks by the component before them.
    std::multimap<size_t, size_t> blanks = {};
    std::optional<size_t> string = {};  ///< behind the others
};

constexpr size_t nothing = -1;  // before the first component of a part

/// Whether one is a string and the other is written. A string lies nowhere, so that what is written
/// beside it is taken for a word of its own, or for punctuation.
bool isParted(const Letter& before, const Letter& after) {
    // The lists hold only ASCII, so looking at one byte is enough even with longer UTF-8
    // characters. A written letter behind a sent "(" gets no blank, nor does a written "!" behind
    // a sent word.
    constexpr std::string_view wantsNoneBehind = " \n([{", wantsNoneBefore = " \n)]}.,:;!?";
    const auto isNoneOf = [](std::string_view ends, char end) {
        return ends.find(end) == ends.npos;
    };
    const std::string &first = before.selected().label, &second = after.selected().label;
    return before.isKnown != after.isKnown && !first.empty() && !second.empty() &&
           isNoneOf(wantsNoneBehind, first.back()) && isNoneOf(wantsNoneBefore, second.front());
}

class Reader {
public:
    Reader(const UnitToRead& unit, const TextKnowledge& knowledge, Steps& steps)
        : unit(unit), components(unit.unit.components), knowledge(knowledge), steps(steps) {}

    std::vector<Letter> read(const LineComponents& line) const;

private:
    std::vector<Part> partsOf(const LineComponents& line) const;
    Piece pieceOf(size_t component) const;
    std::vector<Piece> withCircles(std::vector<Piece> pieces) const;

    std::vector<std::vector<Letter>> readText(std::vector<Part>& parts) const;
    std::vector<Letter> readText(const Stretch& stretch, const LineShape& line) const;
    std::vector<Letter> readCharacter(const std::vector<Piece>& pieces) const;
    std::vector<Letter> readStrokesTogether(const std::vector<Piece>& pieces) const;
    std::vector<Letter> readTogether(const std::vector<size_t>& strokes) const;
    Letter knownLetter(const Piece& piece) const;
    void addGesture(Letter& letter, size_t component) const;
    std::vector<Letter> withBlanks(std::vector<Letter> letters, const Part& part) const;

    const UnitToRead& unit;
    const std::vector<TextComponent>& components;
    const TextKnowledge& knowledge;
    Steps& steps;
};

std::vector<Letter> Reader::read(const LineComponents& line) const {
    std::vector<Part> parts = partsOf(line);
    // One entry for each part, empty ones too, as the loop below pairs them by index.
    std::vector<std::vector<Letter>> found;
    if (unit.unit.type != engineapi::unit::character)
        found = readText(parts);
    else
        std::ranges::transform(parts, std::back_inserter(found),
                               [&](Part& part) { return readCharacter(part.pieces); });
    std::vector<Letter> letters;
    // Runs at each joint, so a string is parted from what is written before it and from what is
    // written behind it.
    const auto append = [&](std::vector<Letter> next) {
        if (unit.unit.type != engineapi::unit::character && !letters.empty() && !next.empty() &&
            isParted(letters.back(), next.front()))
            letters.push_back(blankOf(" "));
        std::ranges::move(next, std::back_inserter(letters));
    };
    for (size_t i = 0; i < parts.size(); ++i) {
        append(withBlanks(std::move(found[i]), parts[i]));
        if (parts[i].string)
            append({knownLetter(pieceOf(*parts[i].string))});
    }
    return letters;
}

std::vector<Part> Reader::partsOf(const LineComponents& line) const {
    std::vector<Part> parts(1);
    size_t before = nothing;
    for (const size_t i : line) {
        const TextComponent& component = components[i];
        // What has a box has a place. A blank without one is noted under the placed component
        // before it, and anything else that was sent without one ends the part, except a stroke,
        // which is dropped.
        if (!component.box.isEmpty()) {
            parts.back().pieces.push_back(pieceOf(i));
            before = i;
        } else if (component.kind == TextComponent::character &&
                   knownLetter(pieceOf(i)).isBlank()) {
            parts.back().blanks.emplace(before, i);
        } else if (component.kind != TextComponent::stroke) {
            parts.back().string = i;
            parts.emplace_back();
            before = nothing;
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
    // An empty list means ink that is still to be read, and knownLetter needs a candidate to
    // select.
    if (piece.known.empty() && components[component].kind == TextComponent::character)
        piece.known.push_back(candidateOf("", 0));
    return piece;
}

/// Puts marks around what was circled. Each has its half of the circle.
std::vector<Piece> Reader::withCircles(std::vector<Piece> pieces) const {
    if (!knowledge.allows(openSurrounding) || !knowledge.allows(closeSurrounding))
        return pieces;
    const bool rightToLeft = knowledge.alphabet.isRightToLeft();
    std::vector<Piece> result;
    size_t done = 0;
    const auto moveUpTo = [&](size_t end) {
        for (; done < end; ++done)
            result.push_back(std::move(pieces[done]));
    };
    for (size_t i = 0; i < pieces.size(); ++i) {
        const size_t circle = pieces[i].component;
        const Stroke& points = components[circle].points;
        const Group inside = isRound(points) ? insideOf(pieces, i) : Group{i, 1};
        // With nothing inside, it is an ordinary stroke. If the first piece inside has already
        // been moved out, an earlier circle has claimed it; circles therefore never overlap or
        // nest in the result.
        if (inside.count == 1 || inside.first < done)
            continue;
        const size_t half = points.size() / 2;
        const auto mark = [&](const char* label, size_t first, size_t last) {
            return Piece{.component = circle,
                         .box = boxOf(points),
                         .range = {rangeOf(unit.index, circle, first, last)},
                         .known = {candidateOf(label, 1)}};
        };
        // With pieces a, ring, b and both letters inside the ring, i is 1 and the group covers 0
        // to 2: out come mark, a, b, mark. A ring of 10 points gives points 0 to 4 to the left
        // mark and 5 to 9 to the right one.
        moveUpTo(inside.first);
        const size_t begin = result.size();
        // putInReadingOrder later reverses a right-to-left line, so the closing mark goes to the
        // left here to come out last.
        result.push_back(mark(rightToLeft ? closeSurrounding : openSurrounding, 0, half - 1));
        moveUpTo(i);
        ++done;
        moveUpTo(inside.first + inside.count);
        result.push_back(
            mark(rightToLeft ? openSurrounding : closeSurrounding, half, points.size() - 1));
        // The marks get the number too. Adding 1 keeps a circle that is component 0 apart from no
        // circle.
        for (size_t k = begin; k < result.size(); ++k)
            result[k].circle = circle + 1;
    }
    moveUpTo(pieces.size());
    return result;
}

std::vector<std::vector<Letter>> Reader::readText(std::vector<Part>& parts) const {
    std::vector<Box> boxes;
    // Has to run before the pieces are moved out below. It also counts a ring once, not once for
    // each of its marks.
    for (const Part& part : parts)
        std::ranges::transform(part.pieces, std::back_inserter(boxes), &Piece::box);
    const float height = letterHeight(boxes);

    std::vector<Stretch> stretches;
    stretches.reserve(parts.size());  // samples point into them
    std::vector<Sample> samples;
    for (Part& part : parts) {
        const Stretch& stretch = stretches.emplace_back(
            unit.unit, withCircles(std::move(part.pieces)), knowledge, height, steps);
        // The first pass, without a line; its groups give the samples for the shape.
        for (const Group group : stretch.characters(nullptr)) {
            constexpr float weightOfKnown = 0.3F;  // their boxes may be those of a font
            if (!stretch.matchesOf(group).empty())
                samples.push_back({stretch.matchesOf(group), stretch.boxOf(group),
                                   stretch[group.first].known.empty() ? 1 : weightOfKnown});
        }
    }
    const LineShape shape = shapeOf(unit.unit, samples);
    std::vector<std::vector<Letter>> letters;
    // The second pass forms the groups anew, now with the shape of the whole line, and keeps the
    // order of the parts.
    for (const Stretch& stretch : stretches)
        letters.push_back(readText(stretch, shape));
    return letters;
}

std::vector<Letter> Reader::readText(const Stretch& stretch, const LineShape& line) const {
    constexpr float widestGap = 0.8F;  // inside a word, in x-heights
    const bool rightToLeft = knowledge.alphabet.isRightToLeft();
    std::vector<Letter> letters;
    float right = 0;
    for (const Group group : stretch.characters(&line)) {
        const Piece& first = stretch[group.first];
        const Box box = stretch.boxOf(group);
        std::vector<Letter> found;
        if (first.known.empty()) {
            std::vector<size_t> strokes;
            for (size_t i = 0; i < group.count; ++i)
                strokes.push_back(stretch[group.first + i].component);
            found = lettersOf(unit, std::move(strokes), box,
                              ranked(stretch.matchesOf(group), box, line), rightToLeft);
            if (group.count == 1)
                addGesture(found.front(), first.component);
        } else {
            found.push_back(knownLetter(first));
        }
        // With an x-height of 20 a gap of more than 16 becomes a blank. Without an x-height there
        // is no measure, and so no blank.
        const bool isFar =
            !letters.empty() && line.xHeight > 0 && box.left - right > widestGap * line.xHeight;
        if (isFar)
            letters.push_back(blankOf(" "));
        // The farthest edge so far, since a letter may end to the left of the one before it.
        right = letters.empty() ? box.right : std::max(right, box.right);
        for (Letter& letter : found) {
            letter.circle = first.circle;
            // Marks of a circle belong to a stroke, so they do not count as known and get the line
            // as well.
            if (!letter.isKnown)
                letter.line = {line.skew, line.baseline, line.xHeight};
            letters.push_back(std::move(letter));
        }
    }
    putInReadingOrder(letters, rightToLeft);
    return letters;
}

/// All strokes are one character, even with a circle, unless that surrounds a letter or a digit.
std::vector<Letter> Reader::readCharacter(const std::vector<Piece>& pieces) const {
    const std::vector<Piece> circled = withCircles(pieces);
    if (circled.size() > pieces.size()) {
        std::vector<Letter> letters = readStrokesTogether(circled);
        // A mark, one letter and a mark: a circled 5 passes. Ink left of the ring would come first
        // and fail the test; then all strokes, the ring included, are matched as one symbol.
        if (letters.size() == 3 && isSurrounding(letters[0].selected().label) &&
            isLetterOrDigit(letters[1].selected().label))
            return letters;
    }
    return readStrokesTogether(pieces);
}

/// The character stands where the first of its strokes is.
std::vector<Letter> Reader::readStrokesTogether(const std::vector<Piece>& pieces) const {
    std::vector<size_t> strokes;
    for (const Piece& piece : pieces) {
        if (piece.known.empty())
            strokes.push_back(piece.component);
    }
    std::vector<Letter> letters;
    for (const Piece& piece : pieces) {
        steps.next();
        if (!piece.known.empty())
            letters.push_back(knownLetter(piece));
        else if (piece.component == strokes.front())
            for (Letter& letter : readTogether(strokes)) {
                letter.circle = piece.circle;
                letters.push_back(std::move(letter));
            }
    }
    return letters;
}

std::vector<Letter> Reader::readTogether(const std::vector<size_t>& strokes) const {
    std::vector<SampledStroke> samples;
    Box box;
    for (const size_t stroke : strokes) {
        samples.emplace_back(components[stroke].points);
        box.include(samples.back().box);
    }
    // No glyph has more strokes, so the largest must do.
    std::ranges::stable_sort(samples, std::greater(),
                             [](const SampledStroke& sample) { return sample.box.size(); });
    const auto largest = std::span(samples).first(std::min(samples.size(), mostGlyphStrokes));
    const std::vector<Match> matches =
        matchGlyphs(knowledge.alphabet, largest, {.subsets = knowledge.subsets});
    // The matches come from the largest strokes alone, but box and range cover all, so that small
    // strokes still belong to the letter.
    const Sample sample = {matches, box};
    // The symbol stands alone and has to give its own line; without matches there is nothing to
    // derive one from.
    const LineShape line = matches.empty() ? LineShape() : shapeOf(unit.unit, {&sample, 1});
    std::vector<Letter> letters = lettersOf(unit, strokes, box, ranked(matches, box, line), false);
    if (strokes.size() == 1)
        addGesture(letters.front(), strokes.front());
    return letters;
}

Letter Reader::knownLetter(const Piece& piece) const {
    // The first of equal scores wins: 0.4, 0.9, 0.9 selects index 1.
    const auto best = std::ranges::max_element(piece.known, {}, &TextCandidate::recognitionScore);
    return {.segment = {.range = piece.range,
                        .candidates = piece.known,
                        .selected = static_cast<int32_t>(best - piece.known.begin())},
            .box = piece.box,
            .isKnown = components[piece.component].kind != TextComponent::stroke,
            .circle = piece.circle};
}

/// Puts the gesture before what the stroke could be else.
void Reader::addGesture(Letter& letter, size_t component) const {
    // The gesture is tied to the last component, so it goes only to the letter read from that one
    // stroke.
    if (!unit.gesture.empty() && component + 1 == components.size())
        letter.segment.candidates.insert(letter.segment.candidates.begin(),
                                         candidateOf(unit.gesture, 1));
}

/// Puts the known blanks into the gaps between the letters that they were sent between, else behind
/// the letter that they were sent after. There are no other gaps between known letters.
std::vector<Letter> Reader::withBlanks(std::vector<Letter> letters, const Part& part) const {
    // A copy, from which a blank is erased once it has found its gap, so that it is not added
    // again below.
    std::multimap<size_t, size_t> blanks = part.blanks;
    const auto componentOf = [](const Letter& letter) {
        return letter.segment.range.front().firstComponent;
    };
    for (size_t i = 1; i + 1 < letters.size(); ++i) {
        const Letter &before = letters[i - 1], &after = letters[i + 1];
        // An empty range marks a blank that was made from a gap. Only between two known letters do
        // the sent blanks decide whether it stays.
        if (!letters[i].segment.range.empty() || !before.isKnown || !after.isKnown)
            continue;
        // They may have been sent in the other order.
        const auto [first, last] = std::minmax({componentOf(before), componentOf(after)});
        // Letters sent as components 3 and 5 take a blank sent as 4.
        const auto sent = std::ranges::find_if(blanks, [&](const auto& blank) {
            const auto component = static_cast<int>(blank.second);
            return first < component && component < last;
        });
        if (sent == blanks.end()) {
            letters.erase(letters.begin() + static_cast<ptrdiff_t>(i));
        } else {
            letters[i] = knownLetter(pieceOf(sent->second));
            blanks.erase(sent);
        }
    }
    if (blanks.empty())
        return letters;
    std::map<size_t, size_t> lastLetterOf;  // by component; letters may share one
    // Later letters overwrite earlier ones, so a component cut into several letters is entered
    // with the last.
    for (size_t i = 0; i < letters.size(); ++i) {
        for (const _kxRangeElement& element : letters[i].segment.range) {
            for (int k = element.firstComponent; k <= element.lastComponent; ++k)
                lastLetterOf[static_cast<size_t>(k)] = i;
        }
    }
    // Something new may have been written before the gap.
    const auto gapFrom = [&letters](size_t place) {
        // With a known, b written, a gap and c known, a blank sent behind a starts at 1 and moves
        // on to the gap at 2. If a known letter or the end comes before a gap, it stays at 1.
        for (size_t i = place; i < letters.size() && !letters[i].isKnown; ++i)
            if (letters[i].segment.range.empty())
                return i;
        return place;
    };
    std::multimap<size_t, size_t> blanksBefore;  // by letter
    // A blank before everything starts at 0. at() throws unless the component before the blank is
    // in the range of some letter, so reading must not lose a placed component.
    for (const auto& [before, blank] : blanks)
        blanksBefore.emplace(gapFrom(before == nothing ? 0 : lastLetterOf.at(before) + 1), blank);
    std::vector<Letter> all;
    // Goes one past the end, for blanks behind the last letter.
    for (size_t i = 0; i <= letters.size(); ++i) {
        const auto [begin, end] = blanksBefore.equal_range(i);
        for (auto blank = begin; blank != end; ++blank)
            all.push_back(knownLetter(pieceOf(blank->second)));
        // The gap and the sent blanks are the same space; keeping both would give one blank too
        // many.
        const bool isFoundAgain =
            begin != end && i < letters.size() && letters[i].segment.range.empty();
        if (i < letters.size() && !isFoundAgain)
            all.push_back(std::move(letters[i]));
    }
    return all;
}

}  // namespace

std::vector<Letter> readLine(const UnitToRead& unit, const LineComponents& line,
                             const TextKnowledge& knowledge, Steps& steps) {
    return Reader(unit, knowledge, steps).read(line);
}

}  // namespace kelantor
