/*
 * Rewrites the words of a field into the form that a set of options asks for. formatted() hands
 * the field to WordFormatting, which takes its word list, trims the ends, sends one word after
 * another through the passes and collects the outcome in a second list, from which the new field
 * is made. The passes change the word under way but judge its neighbours as the field had them.
 * They share a flag that records whether anything changed; if it stays unset, the caller gets the
 * old field back. Trimming has to come first, because the passes find neighbours by index.
 */
#include <algorithm>

#include "ink/beautification/beautification.h"
#include "ink/field/inkfield.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

// `type` only chooses the log that takes the record; whether there is one depends on StrokeLoss
// being active. A negative count, where a replacement has more strokes than the original, is
// reported too.
void reportStrokeLoss(int lost, const char* where, nivu::Log::Type type = nivu::Log::StrokeLoss) {
    if (lost != 0 && nivu::Log::isActive(nivu::Log::StrokeLoss))
        InkDebug(type) << "Stroke loss in InkField::formatted(): WARNING," << lost << where;
}

/// A space, or else a line break.
Segment inklessWord(const nivu::String& label) {
    // One for all of a page. Never destroyed: workers may run at exit.
    static const auto* const space = new Segment(Segment::fromLabel(" ").promoted());
    return label == "\n" ? InkField::createLineBreak() : *space;
}

bool isWhitespaceWithInk(const Segment& word) {
    return word.isWhitespace() && !word.isEmpty();
}

/// Neighbouring characters of a word that stay together when the word is split.
struct CharacterGroup {
    // The group holds its characters itself, so cutOutOf() can put inkless ones into a piece
    // without having to find them in the word.
    nivu::List<Segment> characters;
    InkRange ink;
    bool hasInkless = false;

    void append(const Segment& character) {
        characters.append(character);
        ink.append(character.inkRange());
        hasInkless = hasInkless || character.isEmpty();
    }
    bool isOneWithAlternatives() const {
        return characters.size() == 1 && characters.first().candidates().size() > 1;
    }
    Segment cutOutOf(const Segment& word) const;
};

// A lone character with several candidates is promoted from its own segment, which holds those
// alternatives. A group with an inkless character is put together from its list. Any other group
// is split off by ink, and what lies outside it is not used.
Segment CharacterGroup::cutOutOf(const Segment& word) const {
    if (isOneWithAlternatives())
        return characters.first().promoted();
    if (hasInkless) {  // a cut by ink would leave these characters out
        Candidate reading = word.selectedCandidate();
        reading.setSegments(characters);
        Segment piece = word.withoutCandidates();
        piece.setInkRange(ink);
        piece.append(reading);
        piece.selectLastCandidate();
        return piece;
    }
    Segment inside;
    Segment outside;
    word.split(ink, inside, outside);
    return inside;
}

/// What cannot be divided reads no part of the segment.
void removeLeafReadings(Segment& segment) {
    Segment divisible = segment.withoutCandidates();
    for (int i = 0; i < segment.candidates().size(); ++i) {
        const Candidate& reading = segment.candidates()[i];
        if (reading.segments().isEmpty())
            continue;
        divisible.append(reading);
        // Dropping readings shifts the indices, so the selection is made anew: with a leaf at 0
        // and the selected reading at 1, the selected one ends up at 0.
        if (i == segment.selectedIndex())
            divisible.selectLastCandidate();
    }
    segment = divisible;
}

/// Adds the groups, in their order in the word, as words of their own.
void cutGroups(Segment word, const nivu::List<CharacterGroup>& groups,
               nivu::List<Segment>& pieces) {
    // Every cut costs a walk over the word, so a long one is cut in two halves first.
    constexpr int cutOneByOne = 8;
    // 20 groups become 10 and 10, then four lists of 5, which are cut one by one. The first half
    // is finished before the second, which keeps the pieces in word order.
    if (groups.size() <= cutOneByOne) {
        for (const CharacterGroup& group : groups)
            pieces.append(group.cutOutOf(word));
        return;
    }
    const nivu::List<CharacterGroup> firstHalf = groups.mid(0, groups.size() / 2);
    InkRange ink;
    for (const CharacterGroup& group : firstHalf)
        ink.append(group.ink);
    // `word` came by value, so dropping readings here leaves the caller's segment as it was.
    removeLeafReadings(word);
    Segment first;
    Segment second;
    word.split(ink, first, second);
    cutGroups(first, firstHalf, pieces);
    cutGroups(second, groups.mid(firstHalf.size()), pieces);
}

/// Ink such as a dot that no character of the word has taken in yet.
InkRange inkOfNoCharacter(const Segment& word) {
    const InkRange held = word.selectedCandidate().inkRange();
    const InkRange ink = word.inkRange();
    InkRange free;
    // Whole ranges are judged: one that shares any ink with a character counts as held.
    for (const ItemRange& range : ink.ranges())
        if (!held.intersects(range))
            free.append(range);
    return free;
}

void reportSplitLoss(const Segment& word, const nivu::List<Segment>& pieces) {
    int lost = word.strokeCount();
    for (const Segment& piece : pieces)
        lost -= piece.strokeCount();
    if (lost != 0)
        InkDebug(nivu::Log::InkFields) << "Stroke loss in InkField::format(): WARNING," << lost
                                       << " strokes lost in CJK Normalize";
}

/// The words of one field on their way through the passes that the options ask for.
class WordFormatting {
public:
    using Options = nivu::Flags<InkField::FormattingOption>;

    WordFormatting(const InkField& field, Options options);

    /// False when there is nothing to change; `words` then is not to be used.
    bool run();
    const nivu::List<Segment>& words() const { return result; }
    void report(const InkField& formatted) const;

private:
    /// A word under way. `reading` and `label` stay those that the field had.
    struct Word {
        // The place in `source` after trimming, so the neighbours are at index - 1 and index + 1.
        int index;
        Segment segment;
        Candidate reading;
        nivu::String label;
        // Later passes still run on a dropped word; append() is what leaves it out.
        bool dropped = false;
    };

    void removeAtEnds();
    void startHolderTime();
    void formatWord(Word& word);
    void addTrailingSpace();

    void dropDuplicateWhitespace(Word& word);
    void dropReplacementCharacter(Word& word);
    void normalizeWhitespace(Word& word);
    void removeDuplicatedLabels(Word& word);
    void snapToGuidelines(Word& word);
    void eraseLineBreak(Word& word);
    void mirror(Word& word);
    void widenPunctuation(Word& word);
    void append(const Word& word);

    // Gives the reading from before the passes, even for a word that is already formatted.
    Candidate readingAt(int index) const { return source[index].selectedCandidate(); }
    bool standsAlone(int index) const;
    bool lineBreaksJoinAway(int index);
    bool isBeforeFullSizeCharacter(int index) const;
    nivu::List<Segment> splitWhereNotJoined(const Word& word);
    /// A whitespace word with a string holder as its ink.
    Segment holderWord(const nivu::String& label);
    void replace(Word& word, const Segment& by, const char* pass,
                 nivu::Log::Type type = nivu::Log::StrokeLoss);

    const Options options;
    const InkLayout layout;
    const InkRange fieldInk;
    const int strokeCount;
    nivu::List<Segment> source;
    // Mostly grows, but also shrinks when a line break takes the place of whitespace that was kept
    // before it.
    nivu::List<Segment> result;
    bool changed = false;

    nivu::TimeStamp holderTime;  ///< for the next string holder
    bool afterWhitespace = false;
    int keptWhitespace = -1;  ///< where in the result the whitespace before this word begins
    // True at the start, so a stretchable mark that begins the field widens; only ( and [ look
    // ahead instead.
    bool afterFullSizeCharacter = true;
    int lineBreakRunEnd = 0;  ///< past the last run of line breaks that was judged
    bool lineBreakRunJoinsAway = false;

    int unlabelledCount = 0;
    int splitCount = 0;
    int widenedCount = 0;
    int mirroredCount = 0;
    int lineBreakCount = 0;
};

WordFormatting::WordFormatting(const InkField& field, Options options)
    : options(options),
      layout(field.inkLayout()),
      fieldInk(field.topLevelSegment().inkRange()),
      strokeCount(field.topLevelSegment().strokeCount()),
      source(field.segments(Candidate::Word)) {}

bool WordFormatting::run() {
    if (source.isEmpty() && !fieldInk.isEmpty())
        return false;  // a formula or a drawing, which a word list would replace
    removeAtEnds();
    startHolderTime();
    for (int i = 0; i < source.size(); ++i) {
        const Candidate reading = readingAt(i);
        Word word{i, source[i], reading, reading.label()};
        formatWord(word);
    }
    addTrailingSpace();
    return changed;
}

void WordFormatting::removeAtEnds() {
    int begin = 0;
    int end = source.size();
    // At most one line break goes, and after it at most one space. With both options a break
    // followed by a space disappears entirely, while of a space followed by a break only the space
    // goes, unless trimming takes the rest.
    if (options.has(InkField::RemoveLeadingLineBreak) && begin < end &&
        readingAt(begin).isLineBreak())
        ++begin;
    if (options.has(InkField::RemoveLeadingSpace) && begin < end && readingAt(begin).isSpace())
        ++begin;
    if (options.has(InkField::TrimLeadingWhitespaces))
        for (; begin < end && source[begin].isBlank(); ++begin)
            reportStrokeLoss(source[begin].strokeCount(),
                             " strokes lost in TrimLeadingWhitespaces");
    if (options.has(InkField::TrimTrailingWhitespaces))
        for (; begin < end && source[end - 1].isBlank(); --end)
            reportStrokeLoss(source[end - 1].strokeCount(),
                             " strokes lost in TrimTrailingWhitespaces");
    if (options.has(InkField::RemoveTrailingSpace) && begin < end && readingAt(end - 1).isSpace())
        --end;
    if (end - begin == source.size())
        return;
    source = source.mid(begin, end - begin);
    changed = true;
}

/// Leading whitespace gets its time just before the first word.
void WordFormatting::startHolderTime() {
    if (!options.has(InkField::StringHolderWhitespaceForm))
        return;
    // With the first word at index 2 and time t, two leading holders get t - 2 and t - 1, because
    // formatWord() moves the time on by one after each. If there is only whitespace, the initial
    // time stays.
    for (int i = 0; i < source.size(); ++i) {
        if (!readingAt(i).isWhitespace()) {
            holderTime = source[i].timeStamp().shifted(-i);
            return;
        }
    }
}

void WordFormatting::formatWord(Word& word) {
    const bool isWhitespace = word.reading.isWhitespace();
    // Text ends a run of whitespace, so what was kept before it can no longer be taken back.
    if (!isWhitespace)
        keptWhitespace = -1;
    else if (afterWhitespace && options.has(InkField::RemoveDuplicateWhitespaces))
        dropDuplicateWhitespace(word);
    // Set after the duplicate check, which asks about the previous word, and before append(),
    // which asks about this one.
    afterWhitespace = isWhitespace;

    if (options.has(InkField::RemoveReplacementChar))
        dropReplacementCharacter(word);
    if (isWhitespace)
        normalizeWhitespace(word);
    else if (options.has(InkField::RemoveDuplicatedLabels))
        removeDuplicatedLabels(word);
    if (options.has(InkField::SnapPunctuationToGuidelines))
        snapToGuidelines(word);
    // Comes after normalizeWhitespace(), so a holder made there for a line break is replaced by
    // one for a space, with the same time.
    if (options.has(InkField::EraseLineBreaks) && word.reading.isLineBreak())
        eraseLineBreak(word);
    if (options.has(InkField::MirrorSymbols))
        mirror(word);
    if (options.has(InkField::CJKStretchableHalfSizePunctuation))
        widenPunctuation(word);
    append(word);

    // The time rises with every word, so no two new holders in the result share one. A word later
    // than `holderTime` sets it to its own time; otherwise it goes up by one.
    const nivu::TimeStamp time = word.segment.timeStamp();
    holderTime = time > holderTime ? time : holderTime.shifted(1);
}

void WordFormatting::addTrailingSpace() {
    // An empty field gets a space as well, since `afterWhitespace` starts as false.
    if (!options.has(InkField::AddTrailingSpace) || afterWhitespace)
        return;
    const bool withInk = options.has(InkField::StringHolderWhitespaceForm);
    result.append(withInk ? holderWord(" ") : inklessWord(" "));
    changed = true;
}

/// Of a run of whitespace the first space stays, or the last line break or tab.
void WordFormatting::dropDuplicateWhitespace(Word& word) {
    int lost = 0;
    // In the run space, break, space, break, the first break replaces the first space, the second
    // space is dropped, and the second break replaces the first.
    if (word.reading.isSpace()) {
        word.dropped = true;
        lost = word.segment.strokeCount();
    } else if (keptWhitespace != -1) {
        // Removes everything from the noted position on, because append() may have added one word
        // as several pieces.
        for (; result.size() > keptWhitespace; result.remove(result.size() - 1))
            lost += result.last().strokeCount();
        keptWhitespace = -1;
    }
    reportStrokeLoss(lost, " strokes lost in removeduplicatewhitespaces");
    changed = true;
}

void WordFormatting::dropReplacementCharacter(Word& word) {
    // A single replacement character takes the whole word with it.
    if (!word.label.contains(nivu::Char::replacementChar))
        return;
    reportStrokeLoss(word.segment.strokeCount(), " strokes lost in replacementChar removal");
    word.dropped = true;
    changed = true;
}

void WordFormatting::normalizeWhitespace(Word& word) {
    const nivu::String label = word.reading.isSpace() ? " " : "\n";
    // The two forms are opposites: one gives ink to whitespace that has none, the other takes away
    // ink without strokes. Whitespace already in the wanted form is not replaced, so the field can
    // still count as unchanged.
    if (word.segment.isEmpty()) {
        if (options.has(InkField::StringHolderWhitespaceForm))
            replace(word, holderWord(label), " strokes lost in correct spacing");
    } else if (options.has(InkField::EmptySpacingForm) && word.segment.strokeCount() == 0) {
        // A stroke that was read as a space stays: it is somebody's writing all the same.
        replace(word, inklessWord(label), " strokes lost in empty spacing form");
    }
}

void WordFormatting::removeDuplicatedLabels(Word& word) {
    nivu::List<nivu::String> labels;
    // Also records the label it is asked about, so the answer depends on the earlier calls.
    const auto isNew = [&](const nivu::String& label) {
        if (std::find(labels.begin(), labels.end(), label) != labels.end())
            return false;
        labels.append(label);
        return true;
    };
    const nivu::List<Candidate>& readings = word.segment.candidates();
    // Only the first repeat matters here. Without one the segment is kept and nothing is rebuilt.
    const auto duplicate =
        std::find_if_not(readings.begin(), readings.end(),
                         [&](const Candidate& reading) { return isNew(reading.label()); });
    if (duplicate == readings.end())
        return;
    InkDebug(nivu::Log::InkFields) << "Label duplicated: ";
    InkDebug(nivu::Log::InkFields) << duplicate->label();

    Segment distinct;
    distinct.setBaseline(word.segment.baseline());
    distinct.setBaselineSkew(word.segment.baselineSkew());
    distinct.setMidlineShift(word.segment.midlineShift());
    distinct.append(word.segment.inkRange());
    // The selected reading goes in first and claims its label, so a repeat before it cannot push
    // it out. Readings a, b (selected), a, b become b, a.
    const Candidate selected = word.segment.selectedCandidate();
    distinct.append(selected);
    distinct.selectLastCandidate();
    labels = {selected.label()};
    for (const Candidate& reading : readings)
        if (isNew(reading.label()))
            distinct.append(reading);
    // Must come last, because `readings` refers into the segment that is replaced here.
    word.segment = distinct;
    changed = true;
}

/// Punctuation that is all of its line says nothing about the baseline: its own foot does.
void WordFormatting::snapToGuidelines(Word& word) {
    if (word.label.length() != 1 || !nivu::String(".,-_一").contains(word.label) ||
        !standsAlone(word.index))
        return;
    const nivu::Rect box = InkRange::getRealInkRangeBoundingRect(word.segment.inkRange());
    if (box.isNull())
        return;  // typed: it lies nowhere
    const float gap = layout.guidelineGap();
    word.segment.setBaseline(layout.getNearestGuideline(box.getBottom()));
    // A gap of 30 gives a shift of 10. Without a gap between guidelines, the width of the mark
    // stands in for it.
    word.segment.setMidlineShift(gap != 0 ? gap / 3 : box.getWidth());
    word.segment.setBaselineSkew(0);
    changed = true;
}

/// Line breaks become a space, or nothing where a neighbour wants none. A run of them counts as
/// one break: its last one becomes the space.
void WordFormatting::eraseLineBreak(Word& word) {
    ++lineBreakCount;
    changed = true;
    // lineBreaksJoinAway() has to be asked first, because it sets `lineBreakRunEnd` for the
    // comparison after it. For breaks at 4, 5 and 6 the end is 7, so 4 and 5 are dropped and 6
    // becomes the space, unless the whole run joins away.
    if (lineBreaksJoinAway(word.index) || word.index + 1 < lineBreakRunEnd) {
        reportStrokeLoss(word.segment.strokeCount(), " strokes lost in line break erasure");
        word.dropped = true;
    } else if (options.has(InkField::StringHolderWhitespaceForm)) {
        replace(word, holderWord(" "), " strokes lost in StringHolderWhitespaceForm");
    } else {
        replace(word, inklessWord(" "), " strokes lost in default to EmptySpacingForm");
    }
}

void WordFormatting::mirror(Word& word) {
    if (word.label.length() != 1 || !word.label.firstChar().isMirroredSymbol())
        return;
    replace(word, word.segment.mirrored(), " strokes lost in mirrored symbol",
            nivu::Log::InkFields);
    ++mirroredCount;
}

/// Half-width punctuation next to full-width text becomes full-width.
void WordFormatting::widenPunctuation(Word& word) {
    // Spaces and unlabelled words leave `afterFullSizeCharacter` as it was, so a comma still
    // widens when only a space parts it from full-width text.
    if (word.label.isEmpty() || word.reading.isSpace())
        return;
    const nivu::Char last = word.label.lastChar();
    const Candidate reading = word.segment.selectedCandidate();
    // An opening bracket goes by the text after it, other marks by the text before. A word without
    // character segments stays narrow, since the new reading is built from its first character.
    const bool widens = word.label.length() == 1 && last.isStretchableHalfSizePunctuation() &&
                        !reading.segments().isEmpty() &&
                        (last == '(' || last == '[' ? isBeforeFullSizeCharacter(word.index)
                                                    : afterFullSizeCharacter);
    if (!widens) {
        afterFullSizeCharacter = last.isCJKFullSizeCharacter();
        return;
    }
    // The wide reading is added to the candidates of the narrow character, with the same scores,
    // and then selected. This path leaves `afterFullSizeCharacter` alone, so several marks after a
    // full-width character widen one after another.
    Segment character = reading.segments().first();
    const Candidate narrow = character.selectedCandidate();
    Candidate wide;
    wide.setLabel(last.toAlternateSized());
    wide.setResemblanceScore(narrow.resemblanceScore());
    wide.setNormalizedRecognitionScore(narrow.normalizedRecognitionScore());
    character.append(word.segment.inkRange());
    character.append(wide);
    character.selectLastCandidate();
    character.setBaseline(word.segment.baseline());
    character.setBaselineSkew(word.segment.baselineSkew());
    character.setMidlineShift(word.segment.midlineShift());
    replace(word, character.promoted(), " strokes lost in CJK StrechabelHalfSizePunctuation",
            nivu::Log::InkFields);
    ++widenedCount;
}

void WordFormatting::append(const Word& word) {
    const bool splits = options.has(InkField::CJKNormalize | InkField::BidiNormalize);
    const nivu::List<Segment> pieces = splits ? splitWhereNotJoined(word) : nivu::List<Segment>();
    if (word.dropped)
        return;
    // Noted before the word goes in, so that it points at the first of its pieces.
    if (afterWhitespace)
        keptWhitespace = result.size();
    if (splits)
        result.extend(pieces);
    else
        result.append(word.segment);
}

bool WordFormatting::standsAlone(int index) const {
    return (index == 0 || readingAt(index - 1).isLineBreak()) &&
           (index + 1 == source.size() || readingAt(index + 1).isLineBreak());
}

/// Judges the run of line breaks around `index`, once for all of them.
bool WordFormatting::lineBreaksJoinAway(int index) {
    // Words come in rising order, so an index below the end belongs to the run judged last, and
    // the stored answer holds for it.
    if (index < lineBreakRunEnd)
        return lineBreakRunJoinsAway;
    lineBreakRunEnd = index + 1;
    while (lineBreakRunEnd < source.size() && readingAt(lineBreakRunEnd).isLineBreak())
        ++lineBreakRunEnd;
    // A run at either end of the field does not stand between two words, so no space has to take
    // its place.
    if (index == 0 || lineBreakRunEnd == source.size())
        return lineBreakRunJoinsAway = true;
    const bool spacedSentenceEnds = options.has(InkField::SpaceBeforeHighPunctuation);
    const nivu::Char before = readingAt(index - 1).label().lastChar();
    const nivu::Char after = readingAt(lineBreakRunEnd).label().firstChar();
    return lineBreakRunJoinsAway = before.prefers(nivu::Char::NoSpaceAfter, spacedSentenceEnds) ||
                                   after.prefers(nivu::Char::NoSpaceBefore, spacedSentenceEnds);
}

bool WordFormatting::isBeforeFullSizeCharacter(int index) const {
    // Looks past spaces and unlabelled words to the first real text. If none follows, the bracket
    // stays narrow.
    for (int i = index + 1; i < source.size(); ++i) {
        const Candidate next = readingAt(i);
        const nivu::String label = next.label();
        if (!label.isEmpty() && !next.isSpace())
            return label.firstChar().isCJKFullSizeCharacter();
    }
    return false;
}

nivu::List<Segment> WordFormatting::splitWhereNotJoined(const Word& word) {
    // The empty list makes a word with neither label nor ink disappear. An unlabelled word that
    // has ink goes on, so its strokes are kept.
    if (word.label.isEmpty() && word.segment.isEmpty()) {
        ++unlabelledCount;
        changed = true;
        return {};
    }
    const Candidate wordReading = word.segment.selectedCandidate();
    const nivu::List<Segment>& characters = wordReading.segments();
    // Two things call for taking a word apart: a character flagged NoSeamlessGraft, or a mirrored
    // symbol in a word of several characters. Any other word goes back whole.
    const bool holdsLoneCharacter =
        std::any_of(characters.begin(), characters.end(), [](const Segment& character) {
            return character.selectedCandidate().flags() & Candidate::NoSeamlessGraft;
        });
    const bool holdsMirroredSymbol = !characters.isEmpty() && word.label.length() > 1 &&
                                     word.label.contains(nivu::Char::MirroredSymbol);
    if (!holdsLoneCharacter && !holdsMirroredSymbol)
        return {word.segment};

    nivu::List<CharacterGroup> groups;
    Candidate previous;
    for (const Segment& character : characters) {
        const Candidate reading = character.selectedCandidate();
        // A new group begins where a character does not graft to the one before it. After a
        // character with an empty reading none begins, so the next character stays with it.
        if (groups.isEmpty() || (!previous.isEmpty() && !reading.seamlesslyGraftsTo(previous)))
            groups.append(CharacterGroup());
        groups.last().append(character);
        previous = reading;
    }
    nivu::List<Segment> pieces;
    cutGroups(word.segment, groups, pieces);
    // There is a last piece: `characters` is not empty at this point, and cutGroups() adds one
    // piece per group.
    Segment& last = pieces.last();
    if (groups.last().isOneWithAlternatives()) {
        // This piece was promoted from its character and not cut from the word, so the word's
        // baseline is handed to it here.
        float baseline = word.segment.baseline();
        last = last.beautified(0, updateTypesetWordBaselineFunc, &baseline);
    }
    // The cuts go by the ink of characters and would leave this ink out. The last piece takes it
    // in before the strokes are counted.
    last.append(inkOfNoCharacter(word.segment));
    // Counts the pieces, not the words taken apart: one word in three pieces adds 3.
    splitCount += pieces.size();
    changed = true;
    reportSplitLoss(word.segment, pieces);
    return pieces;
}

Segment WordFormatting::holderWord(const nivu::String& label) {
    // The loop below checks only the field's own ink. Holders made for earlier words have earlier
    // times, because formatWord() moves `holderTime` on after each word.
    InkItem holder = InkItem::createStringHolder(1, holderTime);
    // Items are told apart by type, time and points: an equal one would be the same ink.
    while (fieldInk.contains(InkLocation(holder))) {
        holderTime = holderTime.shifted(1);
        holder = InkItem::createStringHolder(1, holderTime);
    }
    // Works on a copy, so the one space that inklessWord() shares stays without ink.
    Segment character = inklessWord(label).selectedCandidate().segments().first();
    character.setInkRange(holder);
    return character.promoted();
}

void WordFormatting::replace(Word& word, const Segment& by, const char* pass,
                             nivu::Log::Type type) {
    reportStrokeLoss(word.segment.strokeCount() - by.strokeCount(), pass, type);
    word.segment = by;
    changed = true;
}

void WordFormatting::report(const InkField& formatted) const {
    const auto reportCount = [](const char* what, int count, const char* of) {
        if (count != 0)
            InkDebug(nivu::Log::InkFields) << what << count << of;
    };
    InkDebug(nivu::Log::InkFields) << "Ink : Formatting field returning" << formatted;
    reportCount("Ink :   having removed", unlabelledCount, "unlabelled words");
    reportCount("Ink :   having split", splitCount, " words");
    reportCount("Ink :   having changed", widenedCount,
                "half size punctuation symbols to their CJK full size counterparts");
    reportCount("Ink :   having swapped", mirroredCount, "symbols to their mirrored equivalents");
    reportCount("Ink :   having removed", lineBreakCount, "line breaks");
    // Measured against the count taken in the constructor, so strokes lost in trimming are
    // included.
    reportStrokeLoss(strokeCount - formatted.topLevelSegment().strokeCount(),
                     " strokes lost total in this format.");
}

}  // namespace

InkField InkField::formatted(nivu::Flags<FormattingOption> options) const {
    // Asked of the whole page for every stroke, and nearly always in that form already.
    if (options == EmptySpacingForm && std::ranges::none_of(segments(), isWhitespaceWithInk))
        return *this;
    // Whitespace with strokes also leads here when only EmptySpacingForm is asked for.
    // normalizeWhitespace() leaves it alone, and if nothing else changes, run() returns false and
    // the same field comes back.
    WordFormatting formatting(*this, options);
    if (!formatting.run())
        return *this;
    const InkField field = withWords(formatting.words());
    formatting.report(field);
    return field;
}

}  // namespace kx
