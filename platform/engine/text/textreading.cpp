/*
 * Reads the units of an input into one list of letters and makes ranked texts of it. recognizeText
 * first tests whether the last stroke is a gesture, since that decides the first percentage told,
 * then reads each unit line by line and hands the letters to a TextBuilder. Its result() needs all
 * letters to be there: it gives blanks their ranges, cuts the list into words and combines these
 * into texts. Both levels work alike: alternatives changes one segment at a time, first letters
 * within a word, then words within a text.
 */
#include <set>

#include "text/linereader.h"

namespace kelantor {

namespace {

constexpr size_t longestList = 10;  // of candidates, whatever a caller asks for

// Choosing words and texts

/// The candidate in which each segment has the given selection.
TextCandidate combined(std::vector<TextSegment> segments) {
    TextCandidate result;
    for (const TextSegment& segment : segments) {
        const TextCandidate& part = segment.candidates[segment.selected];
        const auto count = static_cast<float>(segments.size());
        // Both scores are means, so length doesn't count: letters of 0.9 and 0.5 give a word of
        // 0.7.
        result.label += part.label;
        result.recognitionScore += part.recognitionScore / count;
        result.resemblanceScore += part.resemblanceScore / count;
    }
    result.segments = std::move(segments);
    return result;
}

/// Leaves as many candidates as wanted, and always the selected one.
void shorten(TextSegment& segment, size_t count) {
    count = std::max<size_t>(count, 1);
    if (segment.candidates.size() <= count)
        return;
    const auto selected = static_cast<size_t>(segment.selected);
    // With count 3 and selected 5, the candidates 2 and 5 change places and 2 becomes the selected
    // one. The last one kept may therefore be out of order.
    if (selected >= count) {
        std::swap(segment.candidates[count - 1], segment.candidates[selected]);
        segment.selected = static_cast<int32_t>(count - 1);
    }
    segment.candidates.resize(count);
}

/// The segments as they are and then with one of them changed, the least loss first.
std::vector<TextCandidate> alternatives(const std::vector<TextSegment>& segments, size_t count) {
    struct Change {
        float loss;
        size_t segment;
        int32_t selected;
    };
    std::vector<Change> changes;
    for (size_t i = 0; i < segments.size(); ++i) {
        const auto& candidates = segments[i].candidates;
        // Losses are measured from the selected candidate, which need not be the best one after
        // selectKnownWord. A better one then has a negative loss and comes first among the
        // changes.
        const float score = candidates[segments[i].selected].recognitionScore;
        for (int32_t k = 0; k < static_cast<int32_t>(candidates.size()); ++k) {
            if (k != segments[i].selected)
                changes.push_back({score - candidates[k].recognitionScore, i, k});
        }
    }
    std::ranges::stable_sort(changes, {}, &Change::loss);
    // The unchanged segments take one of the places: count 5 leaves 4 changes, 0 and 1 leave none.
    changes.resize(std::min(changes.size(), std::max<size_t>(count, 1) - 1));
    std::vector<TextCandidate> result = {combined(segments)};
    for (const Change& change : changes) {
        std::vector<TextSegment> changed = segments;
        changed[change.segment].selected = change.selected;
        result.push_back(combined(std::move(changed)));
    }
    return result;
}

/// Selects the letters of a known word when they are nearly as good as the best ones.
void selectKnownWord(std::vector<TextSegment>& letters,
                     const std::vector<const Lexicon*>& lexicons) {
    constexpr float greatestLoss = 0.15F;
    constexpr int32_t choices = 2;  // for each letter
    constexpr size_t mostBeginnings = 64;
    struct Beginning {
        std::string text;
        float loss;
        std::vector<int32_t> selected;
    };
    const auto isIn = [&](auto test) { return std::ranges::any_of(lexicons, test); };
    std::vector<Beginning> beginnings = {{"", 0, {}}};
    for (const TextSegment& letter : letters) {
        std::vector<Beginning> longer;
        // The selected candidate costs nothing. With 0.9 selected, a second choice of 0.8 adds a
        // loss of 0.1.
        const float best = letter.candidates[letter.selected].recognitionScore;
        for (const Beginning& beginning : beginnings) {
            for (int32_t i = 0; i < std::min(choices, int32_t(letter.candidates.size())); ++i) {
                Beginning next = beginning;
                next.text += letter.candidates[i].label;
                next.loss += best - letter.candidates[i].recognitionScore;
                next.selected.push_back(i);
                // A beginning that no lexicon accepts is dropped at once. When none is left, the
                // list stays empty for the remaining letters, no word is found and the selection
                // stays as it was.
                if (isIn([&](auto* lexicon) { return lexicon->hasWordWith(next.text); }))
                    longer.push_back(std::move(next));
            }
        }
        std::ranges::stable_sort(longer, {}, &Beginning::loss);
        // Bounds the work: 64 beginnings with 2 choices each make at most 128 to test for the next
        // letter. Sorting first keeps those with the least loss.
        longer.resize(std::min(longer.size(), mostBeginnings));
        beginnings = std::move(longer);
    }
    const auto word = std::ranges::find_if(beginnings, [&](const Beginning& beginning) {
        return isIn([&](auto* lexicon) { return lexicon->contains(beginning.text); });
    });
    // The loss is a sum, so its limit grows with the word: 4 letters may lose 0.6 together, even
    // if a single one of them loses it all.
    if (word == beginnings.end() || word->loss > greatestLoss * static_cast<float>(letters.size()))
        return;
    for (size_t i = 0; i < letters.size(); ++i)
        letters[i].selected = word->selected[i];
}

// Putting letters together

class TextBuilder {
public:
    TextBuilder(const TextInput& input, const TextKnowledge& knowledge,
                const TextSettings& settings)
        : units(input.units()), knowledge(knowledge), settings(settings) {}

    void add(std::vector<Letter> found) { std::ranges::move(found, std::back_inserter(letters)); }

    /// Puts a line break before the line unless there is one.
    void breakLine(const std::vector<Letter>& line) {
        // Compares the end of what was added with the start of the new line, so this must be
        // called before the line itself is added. The first line and a line without letters get no
        // break.
        if (!letters.empty() && !line.empty() && !letters.back().isLineBreak() &&
            !line.front().isLineBreak())
            letters.push_back(blankOf("\n"));
    }

    TextResult result();

private:
    void giveRangesToBlanks();
    TextSegment word(std::span<const Letter> word) const;
    bool isSameWord(const Letter& a, const Letter& b) const;
    std::vector<_kxTextLine> lines() const;
    bool isAlone(const Letter& letter) const {
        const auto& range = letter.segment.range;
        return !range.empty() && units[range.front().firstUnit].type == engineapi::unit::character;
    }
    _kxRangeElement whole(int16_t unit, int16_t component) const;

    static size_t limited(uint32_t size) { return std::min<size_t>(size, longestList); }

    const std::vector<TextUnit>& units;
    const TextKnowledge& knowledge;
    const TextSettings& settings;
    std::vector<Letter> letters;
};

TextResult TextBuilder::result() {
    if (letters.empty())
        return {};
    // Must come before words are made, because word() copies the range of its first letter and a
    // blank keeps just that.
    giveRangesToBlanks();
    std::vector<TextSegment> words;
    for (size_t begin = 0; begin < letters.size();) {
        size_t end = begin + 1;
        while (end < letters.size() && isSameWord(letters[end - 1], letters[end]))
            ++end;
        words.push_back(word(std::span(letters).subspan(begin, end - begin)));
        begin = end;
    }
    TextResult result = {.texts = alternatives(words, limited(settings.textListSize)),
                         .lines = lines()};
    for (TextCandidate& text : result.texts) {
        // word() may have made more candidates than the word list wants, because the texts needed
        // them. It has applied longestList already.
        for (TextSegment& segment : text.segments)
            shorten(segment, settings.wordListSize);
    }
    return result;
}

/// A blank between two others has the component before it and the one after it, so that what was
/// sent between them can be found. A blank alone in its unit has itself.
void TextBuilder::giveRangesToBlanks() {
    // The way forward notes the nearest component before each letter, the way back finds the one
    // after it. A blank between components 3 and 5 gets these two as separate elements.
    std::vector<std::optional<_kxRangeElement>> before(letters.size());
    std::optional<_kxRangeElement> nearest;
    for (size_t i = 0; i < letters.size(); ++i) {
        before[i] = nearest;
        if (const auto& range = letters[i].segment.range; !range.empty())
            nearest = whole(range.back().lastUnit, range.back().lastComponent);
    }
    nearest = {};
    for (size_t i = letters.size(); i-- > 0;) {
        auto& range = letters[i].segment.range;
        const std::optional<_kxRangeElement> after = nearest;
        // Looks at the range before it is replaced below, so what a blank is given here doesn't
        // serve as a neighbour for other blanks. A range it had before does.
        if (!range.empty())
            nearest = whole(range.front().firstUnit, range.front().firstComponent);
        if (letters[i].isBlank() && before[i] && after && !isAlone(letters[i]))
            range = {*before[i], *after};
    }
}

TextSegment TextBuilder::word(std::span<const Letter> word) const {
    // Enough for both lists: with 10 texts and 3 words wanted, 10 are made here, and result() cuts
    // them to 3 once the texts are combined.
    const size_t choices = limited(std::max(settings.wordListSize, settings.textListSize));
    std::vector<TextSegment> characters;
    // A set, because letters may come in another order than their components were sent, and
    // rangeOf joins neighbours only in rising order without repeats.
    std::set<size_t> components;
    bool isKnown = false;
    for (const Letter& letter : word) {
        characters.push_back(letter.segment);
        isKnown |= letter.isKnown;
        for (const _kxRangeElement& element : letter.segment.range) {
            // Counts in int, since a component may have the highest int16_t index and a counter of
            // that type could not pass it.
            for (int i = element.firstComponent; i <= element.lastComponent; ++i)
                components.insert(static_cast<size_t>(i));
        }
    }
    // Has to precede alternatives, which starts from the selected letters. One known letter is
    // enough to leave the whole word as it was read.
    if (!isKnown && !knowledge.lexicons.empty())
        selectKnownWord(characters, knowledge.lexicons);
    TextSegment result = {.range = word.front().segment.range,
                          .candidates = alternatives(characters, choices)};
    // A blank keeps the range it has, which may be empty or reach from one unit into the next.
    // Other words lie in one unit, as isSameWord sees to.
    if (!word.front().isBlank()) {
        const auto unit = static_cast<size_t>(result.range.front().firstUnit);
        result.range =
            rangeOf(units[unit], unit, std::vector(components.begin(), components.end()));
    }
    // Letters are cut only now, since alternatives had to choose among all their candidates.
    for (TextCandidate& candidate : result.candidates) {
        for (TextSegment& character : candidate.segments)
            shorten(character, limited(settings.characterListSize));
    }
    return result;
}

// Each blank is a word of its own. The tests for blanks come first because a blank may have no
// range, and front() needs one.
bool TextBuilder::isSameWord(const Letter& a, const Letter& b) const {
    return !a.isBlank() && !b.isBlank() && a.circle == b.circle &&
           a.segment.range.front().firstUnit == b.segment.range.front().firstUnit;
}

/// One record for each line with strokes, and an empty one for the lines between two of them.
std::vector<_kxTextLine> TextBuilder::lines() const {
    std::vector<_kxTextLine> lines;
    std::optional<_kxTextLine> line;
    bool isBehindOthers = false;
    // Closes the current line. For strokes, two lines without strokes and strokes again, the
    // records are the first line, one empty record and the last line. Lines without strokes at the
    // beginning or the end leave no record.
    const auto end = [&] {
        if (line) {
            if (isBehindOthers)
                lines.push_back({});
            if (line->baseline == 0)
                line->baseline = std::numeric_limits<float>::min();  // 0 says that it is empty
            lines.push_back(*line);
        }
        // Must read `line` before it is reset: only a line that ends without a record sets the
        // flag.
        isBehindOthers = !line && !lines.empty();
        line = {};
    };
    for (const Letter& letter : letters) {
        if (letter.isLineBreak())
            end();
        else if (!line)
            line = letter.line;
    }
    end();
    return lines;
}

_kxRangeElement TextBuilder::whole(int16_t unit, int16_t component) const {
    // The unit of an empty guide box has no component to look up, so its range is made from
    // indexes alone.
    if (units[unit].components.empty())
        return rangeOf(unit, 0, 0, 0);
    const auto index = static_cast<size_t>(component);
    return rangeOf(units[unit], static_cast<size_t>(unit), {&index, 1}).front();
}

/// The blank of a guide box with nothing in it: it counts as the unit's only component.
Letter emptyBox(size_t unit) {
    Letter blank = blankOf(" ");
    blank.segment.range = {rangeOf(unit, 0, 0, 0)};
    return blank;
}

// Gestures

/// What the last stroke is when it is a gesture: it stands alone, or it is larger than the letters
/// and beside them. Else empty.
std::string gestureOf(const TextInput& input, const TextKnowledge& knowledge) {
    constexpr float leastScore = 0.8F;
    constexpr float leastSize = 1.5F;  // in letter heights
    const std::vector<TextComponent>& components = input.units().back().components;
    if (components.empty() || components.back().points.empty())
        return {};
    const TextComponent& last = components.back();
    const SampledStroke stroke(last.points);
    const auto match = [&](bool gestures) {
        return matchGlyphs(knowledge.alphabet, {&stroke, 1},
                           {.subsets = knowledge.subsets, .gestures = gestures, .limit = 1});
    };
    const std::vector<Match> gestures = match(true), letters = match(false);
    // Near ties go to the gesture: at 0.85 it wins against a letter of 0.89 but loses to one of
    // 0.91.
    if (gestures.empty() || gestures.front().score < leastScore ||
        isSurrounding(gestures.front().glyph->label) ||
        (!letters.empty() && letters.front().score > gestures.front().score + 0.05F))
        return {};
    std::vector<Box> others;
    for (size_t i = 0; i + 1 < components.size(); ++i) {
        // Only left and right are compared, so a component far above or below the stroke also
        // rules out a gesture.
        const Box& box = others.emplace_back(components[i].box);
        if (box.left <= last.box.right && box.right >= last.box.left)
            return {};
    }
    // Among letters 20 high the stroke needs a size of 30. Without others letterHeight gives 0, so
    // a stroke that stands alone passes at any size.
    if (last.box.size() < leastSize * letterHeight(others))
        return {};
    return gestures.front().glyph->label;
}

}  // namespace

TextResult recognizeText(const TextInput& input, const AttachmentTarget& target,
                         const TextSettings& settings, Progress& progress) {
    // Comes before the test for units, so a missing alphabet fails even when there is nothing to
    // read.
    const TextKnowledge knowledge(target);
    const std::vector<TextUnit>& units = input.units();
    if (units.empty())
        return {};
    size_t total = 0;
    for (const TextUnit& unit : units)
        total += unit.components.size();
    const std::string gesture = gestureOf(input, knowledge);
    // Callers that look for gestures stop the run when they see less than 7 percent.
    const uint32_t begun = gesture.empty() ? 3 : 10;
    progress.report(begun);
    // Knows what was told, so that no percentage is repeated. With 200 components the first step
    // still gives 10: that is told after 3, but not after 10.
    Steps steps(progress, begun, total);

    TextBuilder text(input, knowledge, settings);
    for (size_t i = 0; i < units.size(); ++i) {
        // The gesture belongs to the last unit, the only one gestureOf looks at.
        const UnitToRead unit = {units[i], i, i + 1 == units.size() ? gesture : ""};
        const bool isBoxed = !units[i].guideBoxes.empty();
        // linesOf finds no lines in a unit without components, so the box would otherwise leave
        // nothing in the text.
        if (isBoxed && units[i].components.empty())
            text.add({emptyBox(i)});
        for (const LineComponents& line : linesOf(units[i])) {
            std::vector<Letter> letters = readLine(unit, line, knowledge, steps);
            // Guide boxes and single characters follow each other within a line, so they get no
            // break of their own.
            if (!isBoxed && units[i].type != engineapi::unit::character)
                text.breakLine(letters);
            text.add(std::move(letters));
        }
    }
    return text.result();
}

}  // namespace kelantor
