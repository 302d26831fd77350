/*
 * Turns the text known so far and the first pending strokes into the field that the engine is to
 * read. updateFieldForRecognition takes its input from the context and hands it to a FieldWriter,
 * whose result becomes gestureField; strokes beyond the count stay pending there. The writer first
 * deals words and strokes out to the lines of context->lineRanges, then writes the lines from top
 * to bottom into one list of words, making the line breaks anew. Both lineRanges and
 * pendingLinesFlag are read here and not computed, so updatePendingStrokeLines has to run first.
 * With pendingLinesFlag set, handwritten words may give their strokes back to the new ink.
 */
#include <algorithm>
#include <utility>
#include <vector>

#include "im/cursive/cursiveoracle.h"
#include "im/edit/editgeometry.h"
#include "im/text/linefinder.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "ink/inkfinder.h"

namespace kx {

namespace {

bool isBoxed(const Segment& word) {
    return word.inkRange().has(InkItem::CharBox);
}

/// Whether new ink that ends at `right` comes behind the word.
bool isInFrontOf(float right, const Segment& word) {
    // Handwriting counts as in front wherever it lies, and a line break ends the search at the
    // start of the line. Boxes are compared by their right edges: for ink that ends at 100, a box
    // that ends at 80 is in front and one that ends at 120 is not. A space is neither, so the
    // search passes over it.
    return word.isLineBreak() || word.inkRange().has(InkItem::Stroke) ||
           (isBoxed(word) && inkBox(word).getRight() < right);
}

/// Where new ink goes on a line: behind its words, and before the blank lines below them.
int endOfWords(const nivu::List<Segment>& words) {
    // Walks back over empty segments and remembers the topmost line break among them. For "a",
    // space, break, break the result is 2: the space stays before the new ink, and both breaks go
    // below it.
    int end = words.size();
    for (int i = words.size() - 1; i >= 0; --i) {
        if (!words[i].isEmpty())
            return end;
        if (words[i].isLineBreak())
            end = i;
    }
    // Nothing but blanks here, so the new ink goes behind all of them.
    return words.size();
}

/// Logs which lines the engine now sees otherwise than the text has them, if any.
void logChangedLines(const CursiveOracle& oracle, const InkField& field,
                     const nivu::List<InkRange>& seen, const nivu::List<InkItem>& newStrokes) {
    if (!nivu::Log::isActive(nivu::Log::InputMethods))
        return;
    const nivu::List<InkRange> known = field.lineRangesFromLineBreaks();
    InkRange newInk;
    for (const InkItem& stroke : newStrokes)
        newInk.append(InkRange(stroke));
    // The new ink is taken off first, as the known lines cannot have it yet. The bounds matter
    // because the callers' indices may run past either end when the number of lines has changed.
    const auto isSame = [&](int knownLine, int seenLine) {
        return knownLine >= 0 && knownLine < known.size() &&
               known[knownLine] == seen[seenLine].substracted(newInk);
    };
    const int lastLine = seen.size() - 1;
    int first = 0;
    while (first < lastLine && isSame(first, first))
        ++first;
    if (first >= lastLine && seen.size() >= known.size())
        return;
    int last = lastLine;
    while (last >= first && isSame(last + known.size() - seen.size(), last))
        --last;
    if (first > 0)
        InkDebug(nivu::Log::InputMethods) << oracle << "Preserving lines before the modified ones";
    InkDebug(nivu::Log::InputMethods)
        << oracle << "Appending impacted lines from" << first << "to" << last;
    if (last < lastLine)
        InkDebug(nivu::Log::InputMethods) << oracle << "Preserving lines after the modified ones";
}

}  // namespace

/// Writes the field to recognise line by line: what was read before, and the new ink where it
/// lies.
class CursiveOracle::FieldWriter {
public:
    FieldWriter(const CursiveOracle& oracle, const InkField& field,
                const nivu::List<InkItem>& newStrokes);

    InkField write();

private:
    struct Line {
        nivu::List<Segment> words;  ///< with the blank lines above and, for the last line, below
        nivu::List<InkItem> newStrokes;
        bool isJoined = false;  ///< made of several lines
    };

    InkRange inkOfNoWord(const InkField& result) const;
    void placeWords(nivu::List<Segment> words);
    void placeWord(Segment word);
    void append(Segment word, int line);
    void writeLine(Line line);
    void writeWord(Segment word, InkRange& newInk);
    void writeNewInk(const InkRange& newInk);
    void insertAmongBoxes(const Segment& newWord, float right);
    /// A log record about the line being written.
    InkDebug record() const;

    const CursiveOracle& oracle;
    const InkField field;
    const bool isOversized;
    const InkRange frozen;
    const InkRange alien;

    // The words on their way to their lines
    LineFinder finder;
    // One finder for each line range, to tell whether a line holds all the ink of a word; `finder`
    // tells which line a piece of ink is on.
    std::vector<InkFinder> lineInk;
    nivu::List<Line> lines;      ///< one more than there are: for what has none
    nivu::List<Segment> blanks;  ///< met since the last word
    int lastLine = -1;           ///< of the last word

    int lineIndex = 0;  ///< of the line being written
    nivu::List<Segment> written;
    // Ink that write() takes out of the Frozen and OutOfContext tags at the end, so that it can be
    // read.
    nivu::List<InkRange> unfrozen;
    // Whether the line written last had new ink and no words; skipped lines do not change it.
    bool afterNewLine = false;
};

CursiveOracle::FieldWriter::FieldWriter(const CursiveOracle& oracle, const InkField& field,
                                        const nivu::List<InkItem>& newStrokes)
    : oracle(oracle),
      field(field),
      isOversized(oracle.context->pendingLinesFlag),
      frozen(field.tagRange(InkTag::Frozen)),
      alien(field.tagRange(InkTag::Alien)),
      finder(oracle.context->lineRanges),
      lines(std::vector<Line>(oracle.context->lineRanges.vector().size() + 1)) {
    for (const InkRange& line : oracle.context->lineRanges)
        lineInk.emplace_back(line);
    // A stroke that is on no line goes to the extra slot at the end and is therefore written below
    // all the others. Empty strokes are dropped.
    for (const InkItem& stroke : newStrokes) {
        const int line = finder.lineOf(stroke);
        if (!stroke.isEmpty())
            (line == -1 ? lines.last() : lines[line]).newStrokes.append(stroke);
    }
}

InkField CursiveOracle::FieldWriter::write() {
    nivu::List<Segment> words = field.segments(Candidate::Word);
    written.reserve(words.size() + lines.size());
    // Without lines to sort by, the whole text goes undivided into the first slot, with its own
    // line breaks.
    if (keepsLines(field.inkLayout()) || oracle.context->lineRanges.isEmpty()) {
        lines.first().words = words;
        // writeLine puts new ink before the line breaks that end a line. Moved to the last slot,
        // which has no words, the strokes are written as a new line behind that break instead.
        if (!words.isEmpty() && words.last().isLineBreak())  // the next line has begun
            std::swap(lines.first().newStrokes, lines.last().newStrokes);
    } else {
        placeWords(std::move(words));
    }
    for (lineIndex = 0; lineIndex < lines.size(); ++lineIndex)
        writeLine(std::move(lines[lineIndex]));

    InkField result = InkField::fromWordSegmentList(written);
    // Ink that was lost on the way is kept as one last word labelled "#". The field has to be
    // built again then, and the tags are set after that, on the final one.
    const InkRange unread = inkOfNoWord(result);
    if (!unread.isEmpty()) {
        written.append(oracle.buildWordSegment("#", unread));
        result = InkField::fromWordSegmentList(written);
    }
    // New strokes added to a line with words, and strokes without a reading, must not stay frozen
    // or out of context. The other tags are copied as they are.
    const InkRange active = InkRange::unionOf(unfrozen);
    for (InkTag tag : field.tags()) {
        const bool mayThaw = tag.name() == InkTag::Frozen || tag.name() == InkTag::OutOfContext;
        if (mayThaw && tag.range().intersects(active))
            tag.setRange(tag.range().substracted(active));
        result.setTag(tag);
    }
    return result;
}

/// Known ink that did not get into the result.
InkRange CursiveOracle::FieldWriter::inkOfNoWord(const InkField& result) const {
    const InkRange ink = field.topLevelSegment().inkRange();
    const InkRange read = result.topLevelSegment().inkRange();
    if (read.contains(ink))
        return InkRange();
    // Line breaks are made anew, without the ink that those of typed text have.
    nivu::List<InkRange> lineBreaks;
    for (const Segment& word : field.segments(Candidate::Word))
        if (word.isLineBreak())
            lineBreaks.append(word.inkRange());
    return InkRange::getRealInkRange(
        ink.substracted(read).substracted(InkRange::unionOf(lineBreaks)));
}

void CursiveOracle::FieldWriter::placeWords(nivu::List<Segment> words) {
    // A blank does not show which line it belongs to, so it waits in `blanks` until the next word
    // with ink has found its line.
    for (Segment& word : words) {
        if (word.isEmpty() || word.isLineBreak())
            blanks.append(std::move(word));
        else
            placeWord(std::move(word));
    }
    // Blanks behind the last word go to the lowest line that has words, or to the first line when
    // none has. They are added after joined lines have lost their breaks, so that their own breaks
    // survive.
    Line* last = &lines.first();
    for (Line& line : lines) {
        if (line.isJoined)
            line.words = InkField::fromWordSegmentList(line.words)
                             .formatted(InkField::EraseLineBreaks)
                             .segments();
        if (!line.words.isEmpty())
            last = &line;
    }
    last->words.extend(blanks);
}

/// Divides the word when it lies on several lines.
void CursiveOracle::FieldWriter::placeWord(Segment word) {
    const nivu::List<InkRange>& ranges = oracle.context->lineRanges;
    while (!word.isEmpty()) {
        Segment here = std::exchange(word, Segment());
        const InkRange& ink = here.inkRange();
        // The first piece of ink that is not empty decides the line. There is one, because the
        // loop runs on words with ink only.
        int line = finder.lineOf(*std::ranges::find_if_not(ink.ranges(), &ItemRange::isEmpty));
        if (line == -1) {
            line = finder.lineNearTo(ink.boundingRect());
            InkDebug(nivu::Log::InputMethods)
                << oracle << "Error in updateFieldForRecognition processing line" << line;
        } else if (!lineInk[line].contains(ink)) {
            Segment onLine, rest;
            here.split(ranges[line], onLine, rest);
            if (!onLine.isEmpty() && rest.inkRange() != ink) {  // else it stays whole
                here = onLine;
                word = rest;
            }
        }
        append(std::move(here), line);
    }
}

/// Takes the blanks along. The break that led from the last word's line to this one is left out: it
/// comes back when the lines are written.
void CursiveOracle::FieldWriter::append(Segment word, int line) {
    nivu::List<Segment>& words = lines[line].words;
    // Take "a", break, break, "b", with "b" first on its line. The first break is dropped and the
    // second goes above "b"; writeLine later adds one before the line, which makes two again. If
    // the line has words already, all blanks go between them and the new word, and a break among
    // them marks the line as joined.
    const auto lineBreak = std::find_if(blanks.begin(), blanks.end(),
                                        [](const Segment& blank) { return blank.isLineBreak(); });
    const int breakIndex = static_cast<int>(lineBreak - blanks.begin());
    const bool hasBreak = breakIndex < blanks.size();
    if (!words.isEmpty()) {
        lines[line].isJoined = lines[line].isJoined || hasBreak;
    } else if (lastLine != -1) {
        if (hasBreak)
            lines[lastLine].words.extend(blanks.mid(0, breakIndex));
        blanks = blanks.mid(breakIndex + 1);
    }
    for (Segment& blank : blanks)
        words.append(std::move(blank));
    words.append(std::move(word));
    blanks.clear();
    lastLine = line;
}

void CursiveOracle::FieldWriter::writeLine(Line line) {
    const bool isNew = line.words.isEmpty();
    if (isNew && line.newStrokes.isEmpty())
        return;
    // A new line takes the place of a blank one.
    const bool isBroken = written.isEmpty() || written.last().isLineBreak() ||
                          (afterNewLine && !isNew && line.words.first().isLineBreak());
    // Say new ink lies on the blank line of "a", break, break, "b". A break is added after "a",
    // then comes the ink. The line of "b" starts with the second break, so no other is added and
    // the text still has two.
    if (!isBroken)
        written.append(InkField::createLineBreak());
    // Set after isBroken is worked out, which needs the value of the line before.
    afterNewLine = isNew;
    // On a line of its own each stroke becomes a word; beside known words all the new strokes form
    // a single one.
    if (isNew) {
        for (const InkItem& stroke : line.newStrokes)
            written.append(oracle.buildWordSegment(nivu::Char::replacementChar, stroke));
        return;
    }
    InkRange newInk;
    for (const InkItem& stroke : line.newStrokes)
        newInk.append(InkRange(stroke));
    // The words go first because writeWord may add their strokes to newInk. The blank lines below
    // are held back until the new word is in place.
    const int end = endOfWords(line.words);
    for (int i = 0; i < end; ++i)
        writeWord(std::move(line.words[i]), newInk);
    if (!newInk.isEmpty())
        writeNewInk(newInk);
    written.extend(line.words.mid(end));
}

/// Words that may be read again lose their strokes to the new ink when strokes are larger than the
/// lines.
void CursiveOracle::FieldWriter::writeWord(Segment word, InkRange& newInk) {
    if (isOversized) {
        // Words that are wholly frozen or wholly alien keep their strokes unless the new ink comes
        // near them. newInk grows from word to word, so strokes taken from one word can pull in
        // the next.
        const InkRange ink = word.inkRange();
        const bool isSettled = frozen.contains(ink) || alien.contains(ink);
        if (!isSettled || oracle.rangeAndWordIntersects(newInk, word))
            word = oracle.removeStrokeItems(word, newInk);
    }
    // Drops what removeStrokeItems returns for a word made of strokes alone. An empty word with a
    // label, such as a space, stays.
    const bool isLabelled = !word.selectedCandidate().label().isEmpty();
    if (!isLabelled && word.isEmpty())
        return;
    if (!isLabelled && word.inkRange().has(InkItem::Stroke)) {
        record() << "unfreezing isolated stroke seg" << word;
        unfrozen.append(word.inkRange());
    }
    written.append(std::move(word));
}

void CursiveOracle::FieldWriter::writeNewInk(const InkRange& newInk) {
    const Segment word = oracle.buildWordSegment(nivu::Char::replacementChar, newInk);
    record() << "inserting stroke seg" << word;
    unfrozen.append(newInk);
    if (isOversized)
        insertAmongBoxes(word, newInk.boundingRect().getRight());
    else
        written.append(word);
}

void CursiveOracle::FieldWriter::insertAmongBoxes(const Segment& newWord, float right) {
    const Segment space = oracle.buildWordSegment(" ", InkRange());
    // Take boxes that end at 50, 120 and 200 with spaces between them, and ink that ends at 150.
    // The search passes the last box and the space before it and stops behind the box at 120. A
    // space and the new word go in there, and the old space then parts the new word from the box
    // at 200.
    int position = written.size();
    while (position > 0 && !isInFrontOf(right, written[position - 1]))
        --position;
    if (position > 0 && isBoxed(written[position - 1]) &&
        !written[position - 1].selectedCandidate().label().lastChar().isCJCharacter()) {
        record() << "inserting space before";
        written.insert(position++, space);
    }
    record() << "inserting at" << written.size() - position << "words before end of line";
    written.insert(position, newWord);
    // A space that the search passed already stands here, so this is for a box that directly
    // follows the new word.
    const int next = position + 1;
    if (next + 1 < written.size() && isBoxed(written[next]) &&
        !written[next].selectedCandidate().label().firstChar().isCJCharacter()) {
        record() << "inserting space after";
        written.insert(next, space);
    }
}

InkDebug CursiveOracle::FieldWriter::record() const {
    InkDebug record(nivu::Log::Inputs);
    record << oracle << "At line" << lineIndex;
    return record;
}

bool CursiveOracle::keepsLines(const InkLayout& layout) {
    return layout.modifiers().has(nivu::Flags(InkLayout::EDTL) | InkLayout::NoTLE);
}

void CursiveOracle::updateFieldForRecognition(int strokeCount) {
    const InkField field = context->tagsField.normalized(true);
    const nivu::List<InkItem> strokes = field.pendingStrokes();
    // Strokes beyond strokeCount are not written; they go back as pending below.
    const nivu::List<InkItem> newStrokes = strokes.mid(0, strokeCount);
    if (!keepsLines(field.inkLayout()) && !context->lineRanges.isEmpty())
        logChangedLines(*this, field, context->lineRanges, newStrokes);
    context->gestureField = FieldWriter(*this, field, newStrokes).write();
    context->gestureField.setPendingStrokes(strokes.mid(newStrokes.size()));

    InkLayout layout = field.inkLayout();
    nivu::Flags<InkLayout::Modifier> modifiers = layout.modifiers();
    // ForceReco makes updatePendingStrokeLines go on even without strokes; the field that is
    // handed on does not repeat the request.
    modifiers.remove(InkLayout::ForceReco);
    if (context->pendingLinesFlag)
        modifiers.add(InkLayout::NoAddChar);
    if (context->pendingLinesFlag || modifiers.has(InkLayout::NoTLE) ||
        field.topLevelSegment().inkRange().has(InkItem::StringHolder))
        modifiers.add(InkLayout::EDTL);
    layout.setModifiers(modifiers);
    context->gestureField.setInkLayout(layout);
}

Segment CursiveOracle::removeStrokeItems(const Segment& word, InkRange& newInk) const {
    const InkRange strokes = word.inkRange().filtered(InkItem::Stroke);
    if (strokes.isEmpty())
        return word;
    // The strokes live on in newInk, so `removed` is not used. When nothing else is left, the word
    // returned has neither ink nor label, and writeWord drops it.
    newInk.append(strokes);
    Segment removed, kept;
    word.split(strokes, removed, kept);
    if (kept.isEmpty())
        return buildWordSegment(nivu::String(), InkRange());
    InkDebug(nivu::Log::InputMethods) << *this << "Cutting mixed unfrozen word segment" << word;
    InkDebug(nivu::Log::InputMethods) << *this << "keeping" << kept;
    return kept;
}

Segment CursiveOracle::buildWordSegment(const nivu::String& label, const InkRange& range) const {
    Candidate reading;
    reading.setType(Candidate::Char);
    reading.setLabel(label);
    Segment character;
    character.append(range);
    character.append(reading);
    // Labels are read through selectedCandidate(), so the reading has to be selected as well as
    // added.
    character.selectLastCandidate();
    return character.promoted();
}

}  // namespace kx
