/*
 * Turns a field of ink into the engine's text input and notes which ink each component stands for.
 * `buildInput` walks the words with an `InputBuilder`, which sorts the ink of a character into
 * guide boxes, strings, characters and waiting strokes and queues them as entries;
 * `buildInputUnit` then writes the queue to the engine. The component, ink and unit lists grow
 * along with the calls to the engine, so a unit and component number leads back to ink. The
 * metrics of each line are collected on the way in `mSavedLayoutInfo`. Buildup only appends, so
 * `clear` has to run between one field and the next.
 */
#include <algorithm>
#include <span>
#include <utility>

#include "hwr/trvengine.h"
#include "hwr/trvse/engineinput.h"
#include "hwr/trvse/trvserecognizer.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {
namespace {

using engineapi::TextInputInterface;
using nivu::Log;
namespace unit = engineapi::unit;

/// What goes to the engine for a character that its alphabet lacks.
const char* const alienPlaceholder = "8";

/// A character that reads as the label.
Segment characterOn(const InkRange& ink, const nivu::String& label) {
    Candidate reading;
    reading.setType(Candidate::Char);
    reading.setLabel(label);
    Segment character;
    character.append(ink);
    character.append(reading);
    // `buildInputUnit` takes the label from the selected candidate, so appending the reading is
    // not enough.
    character.selectLastCandidate();
    return character;
}

Segment buildCharBoxSegment(const nivu::String& label) {
    // The null rectangle does no harm for a space, the one label used here: `buildInputUnit` sends
    // a space without a box and records no ink for it.
    return characterOn(InkItem::createCharBox(nivu::Rect()), label);
}

Segment buildStringHolderSegment(const nivu::String& label) {
    // The holder counts as ink, so the entry passes the check for empty ink in `buildInputUnit`
    // and the holder is recorded as the ink of its component.
    return characterOn(InkItem::createStringHolder(1), label);
}

/// Strokes that nobody has read yet, as a word.
Segment pendingWord(const nivu::List<InkItem>& strokes) {
    InkRange ink;
    for (const InkItem& stroke : strokes)
        ink.append(ItemRange(stroke));
    // The label is a stand-by: this word is made for the tagger, which gets strokes whatever their
    // character reads.
    return characterOn(ink, nivu::Char::replacementChar).promoted();
}

/// When the last selected point was written.
inline nivu::TimeStamp endOf(const ItemRange& stroke) {
    const InkItem& item = stroke.item();
    return stroke.isWhole() ? item.timeStamp() : item.timeStampAt(stroke.ranges().last().end());
}

/// Whether the ink is strokes only, and no two of the same time.
bool areStrokesOneAfterTheOther(const InkRange& ink) {
    const auto timeOf = [](const ItemRange& stroke) { return stroke.item().timeStamp(); };
    // Neighbours are compared by the time stamp of their item, so two pieces of the same stroke
    // next to each other also make this false, and the word is then taken character by character.
    return ink.is(InkItem::Stroke) &&
           std::ranges::adjacent_find(ink.ranges(), {}, timeOf) == ink.ranges().end();
}

/// Where a character that the engine shall not read stands, as its line says.
nivu::Rect alienBox(const Segment& segment) {
    nivu::Rect box = segment.inkRange().boundingRect();
    const float baseline = segment.baseline();
    const float midline = segment.midlineShift();
    // Without line metrics the ink's own box has to do. A null box is widened to 1 by 1 at the
    // same corner, so that the character still covers some area.
    if (baseline == Segment::baselineUndefined || midline == Segment::midlineShiftUndefined)
        return box.isNull() ? nivu::Rect(box.getX(), box.getY(), 1, 1) : box;
    const bool isWide = segment.selectedCandidate().label().firstChar().isCJKFullSizeCharacter();
    const float width = isWide ? 2 * midline : midline;
    // The box stands on the baseline, is two midline shifts high and keeps the horizontal centre
    // of the ink. With baseline 100, midline shift 10 and centre 50 it is 10 wide from x = 45 and
    // reaches from y = 80 to 100; a full-size CJK character gets 20 from x = 40.
    return nivu::Rect(box.center().x() - width / 2, baseline - 2 * midline, width, 2 * midline);
}

const char* unitName(uint32_t unitType) {
    switch (unitType) {
        case unit::character:
            return "(char)";
        case unit::textLine:
            return "(single line text)";
        default:
            return "(multi line text)";
    }
}

}  // namespace

/// Walks along the words of a field and collects what the engine gets for them, in the order of
/// writing. Strokes wait until something else follows, so that they go in the order of time.
struct TRVSERecognizer::InputBuilder {
    /// What a character became. It decides whether spaces without ink beside it are sent.
    enum Group { None, KnownCharacter, KnownString, InklessSpace, InklessLineBreak };

    // Isolated mode wins over the single line modifier when the unit type is chosen. The tag
    // ranges are taken once here, so they must come from the same normalized field whose words are
    // added later.
    InputBuilder(TRVSERecognizer& recognizer, const InkField& field, bool tagging)
        : recognizer(recognizer),
          tagging(tagging),
          layout(field.inkLayout()),
          unitType(recognizer.mConfig.mode == Isolated       ? unit::character
                   : layout.modifiers().has(InkLayout::EDTL) ? unit::textLine
                                                             : unit::text),
          boxesAsStrings(layout.modifiers().has(InkLayout::NoAddChar)),
          alien(field.tagRange(InkTag::Alien)),
          frozen(field.tagRange(InkTag::Frozen)),
          freezing(field.tagRange(InkTag::Freezing)) {
        // Enough for a field whose strokes all wait until `finish`. The first `flush` gives the
        // buffer away, so the reserved room serves up to then.
        waitingStrokes.reserve(field.topLevelSegment().inkRange().rangeCount() +
                               field.pendingStrokes().size());
    }

    void addWord(const Segment& word) {
        // A line break word still counts for the line that it ends, hence the update before the
        // line is saved and reset.
        line.updateWith(word);
        if (word.isLineBreak()) {
            recognizer.saveLineInfo(line);
            line.reset();
        }
        addCharacters(word.selectedCandidate());
        // In isolated mode each word is written at once, in single line mode each line; otherwise
        // everything waits for `finish` and goes out as one text.
        if (unitType == unit::character || (unitType == unit::textLine && word.isLineBreak()))
            writeUnit();
    }

    // Saves the line that no line break has ended, so a text with two line breaks leaves three
    // saved lines, the last one possibly empty.
    void finish() {
        recognizer.saveLineInfo(line);
        writeUnit();
    }

private:
    /// The ink of one character, by the way in which it is sent.
    struct Parts {
        // The parts share one kind, except the guide boxes, which go out as `ByInk`. Freezing
        // characters are apart from the others because they take all their candidates along, not
        // just the selected one.
        InkRange guideBoxes, strings, characters, freezingCharacters;
        InputKind kind = ByInk;
    };

    void addCharacters(const Candidate& word) {
        // The tagger gets strokes by their times, whichever characters they are of.
        const InkRange ink = tagging ? word.inkRange() : InkRange();
        // The short way, without a look at the single characters. It leaves the groups as they
        // are, which is fine because only `addHolder` judges by them and the tagger gets no
        // holders.
        if (tagging && areStrokesOneAfterTheOther(ink)) {
            for (const ItemRange& stroke : ink.ranges())
                addStroke(stroke);
            return;
        }
        for (const Segment& character : sortCharBoxSegments(word.segments()))
            addCharacter(character);
    }

    void addCharacter(const Segment& character) {
        const Candidate& reading = character.selectedCandidate();
        // Shifts the window by one character: the old `previous` moves to `beforePrevious`, the
        // old `current` to `previous`. For a known "a", a space and a known "b", the step for "b"
        // sees KnownCharacter, InklessSpace and, once `sortInk` has run, KnownCharacter.
        beforePrevious = std::exchange(previous, std::exchange(current, None));
        const Parts parts = sortInk(character, reading);
        // `sortInk` sets no group for a character without ink, so spaces and line breaks get
        // theirs here. Any other character without ink stays `None`.
        if (character.isEmpty()) {
            if (reading.isLineBreak())
                current = InklessLineBreak;
            else if (reading.isSpace())
                current = InklessSpace;
        }
        // This must come after `sortInk`, which sets `current`, and before the entries of this
        // character, because the space or line break to be sent stands in front of it.
        if (!tagging)
            addHolder();
        const std::span selected(&reading, 1);
        // Guide boxes go first, since `buildInputUnit` joins a box to the component that follows
        // it.
        addEntry(parts.guideBoxes, character, {}, ByInk);
        addEntry(parts.strings, character, selected, parts.kind);
        addEntry(parts.characters, character, selected, parts.kind);
        addEntry(parts.freezingCharacters, character, character.candidates(), parts.kind);
    }

    Parts sortInk(const Segment& character, const Candidate& reading) {
        const bool isCircled = reading.label().firstChar().isCircledCharacter();
        Parts parts;
        // Its strokes wait until its guide box has gone out, whichever is older.
        const bool isInBox = character.inkRange().has(InkItem::GuideBox);
        // Sends off the strokes of earlier characters, which would otherwise end up behind the
        // guide box, in the wrong unit.
        if (isInBox)
            flush();
        const auto take = [&](const ItemRange& range, InkRange& part, Group group) {
            // Known ink outside a box lets the waiting strokes go first, which keeps the order of
            // writing. Inside a box a flush would send the box's own strokes ahead of it.
            if (!isInBox)
                flush();
            part.append(range);
            current = group;
        };
        for (const ItemRange& range : character.inkRange().ranges()) {
            if (tagging && range.is(InkItem::Stroke)) {  // its line is wanted, whatever it reads
                addStroke(range);
                continue;
            }
            const InkRange ink(range);
            const bool isHolder = range.is(InkItem::StringHolder);
            const bool isBox = range.is(InkItem::CharBox);
            // A circled character that is held as text or frozen is treated as alien even without
            // the tag, so a placeholder goes to the engine for it. Circled characters in plain
            // strokes are left to be read.
            if (isCircled && (isHolder || isBox || frozen.intersects(ink)))
                alien.append(ink);
            const bool isAlien = alien.intersects(ink);
            const bool isKnown = !tagging && !reading.isEmpty();
            if (range.is(InkItem::GuideBox)) {
                // Passing `current` back keeps the group: a guide box says nothing about whether
                // the character is known.
                take(range, parts.guideBoxes, current);
            } else if (isHolder || (isBox && boxesAsStrings)) {
                take(range, parts.strings, KnownString);
                // A known string holder needs no kind, as `buildInputUnit` tells it by its ink. A
                // character box that is to go as a string does need one, or its ink would make it
                // a character.
                if (isAlien || isBox)
                    parts.kind = isAlien ? AlienString : String;
            } else if (isBox || (!tagging && isAlien)) {
                // A box that is not alien keeps `ByInk`, for its ink says enough. Strokes get here
                // when they are alien and the text recogniser is fed; they are then replaced by a
                // character instead of being read.
                take(range, parts.characters, KnownCharacter);
                if (isAlien)
                    parts.kind = AlienCharacter;
            } else if (isKnown && frozen.intersects(ink)) {
                // Frozen ink goes with its selected reading alone, freezing ink below with all its
                // candidates, so there the engine still has a choice. Frozen is tested first and
                // wins where both tags meet.
                take(range, parts.characters, KnownCharacter);
                parts.kind = Character;
            } else if (isKnown && freezing.intersects(ink)) {
                take(range, parts.freezingCharacters, KnownCharacter);
                parts.kind = Character;
            } else if (range.is(InkItem::Stroke)) {
                addStroke(range);
            }
        }
        return parts;
    }

    void addStroke(const ItemRange& range) {
        if (range.isEmpty())
            return;
        // Marks the line as one whose metrics are left to the engine; see `saveLineInfo`. An empty
        // range must not do that, hence the return above.
        line.hasStrokes = true;
        waitingStrokes.append(range);
    }

    /// The engine needs the spaces and line breaks between known texts, also those without ink.
    void addHolder() {
        // Looks back at the character before this one, since a space can be judged only once its
        // right neighbour is known. A space at the very end of a field is therefore not sent.
        const bool besideString = current == KnownString || beforePrevious == KnownString;
        if (previous == InklessSpace) {
            if (besideString)
                output.append({buildStringHolderSegment(" ")});
            else if (current == KnownCharacter &&
                     (beforePrevious == KnownCharacter || beforePrevious == InklessSpace))
                output.append({buildCharBoxSegment(" ")});
        } else if (previous == InklessLineBreak && besideString) {
            nivu::List<InputInfo> lineBreak = {{buildStringHolderSegment("\n")}};
            // `addWord` has written the previous line out at its line break, so the break goes out
            // between the units of the two lines, as a unit of its own.
            if (unitType == unit::textLine)  // a line break is no part of a single line
                recognizer.buildInputUnit(lineBreak, unit::text, false, layout);
            else
                output.extend(lineBreak);
        }
    }

    void addEntry(const InkRange& ink, const Segment& character,
                  std::span<const Candidate> candidates, InputKind kind) {
        if (ink.isEmpty())
            return;
        Segment segment = character.withoutCandidates();
        segment.setInkRange(ink);
        for (const Candidate& candidate : candidates)
            segment.append(candidate);
        // The index is cut to what was handed over: if candidate 3 was selected and it alone came
        // along, min(3, 0) selects 0. With all candidates the index stays; guide boxes have none
        // and get -1.
        segment.select(std::min(character.selectedIndex(), segment.candidates().size() - 1));
        output.append({segment, kind});
    }

    void flush() {
        if (waitingStrokes.isEmpty())
            return;
        nivu::List<ItemRange> strokes = strokesInTimeOrder(std::exchange(waitingStrokes, {}));
        // Adjoining batches of strokes become one entry. Each batch is in time order by itself,
        // but the joined list need not be; `buildInputUnit` sorts it as a whole when asked to.
        if (!output.isEmpty() && !output.last().strokes.isEmpty())
            output.last().strokes.extend(strokes);
        else
            output.append({Segment(), ByInk, std::move(strokes)});
    }

    void writeUnit() {
        flush();
        // Passing `tagging` as `sortStrokes` gives the tagger its strokes by the time of their
        // end. The call empties `output`, so the builder can go on with the next unit.
        recognizer.buildInputUnit(output, unitType, tagging, layout);
    }

    TRVSERecognizer& recognizer;
    const bool tagging;
    // Has to stay declared before `unitType` and `boxesAsStrings`: members are initialised in the
    // order of declaration, and both read it.
    const InkLayout layout;
    const uint32_t unitType;
    const bool boxesAsStrings;
    InkRange alien;  ///< grows by circled characters
    const InkRange frozen, freezing;

    nivu::List<InputInfo> output;
    nivu::List<ItemRange> waitingStrokes;
    LineInfo line;
    // Across words: a space is judged by the characters on both sides.
    Group current = None, previous = None, beforePrevious = None;
};

// A value that a word states replaces the one before it and ends the averaging; until then each
// word with ink adds an estimate. Words without ink have no box to estimate from.
void TRVSERecognizer::LineInfo::updateWith(const Segment& word) {
    if (word.baseline() != Segment::baselineUndefined) {
        baseline = word.baseline();
    } else if (baseline == Segment::baselineUndefined && !word.isEmpty()) {
        baselineSum += word.inkRange().boundingRect().getBottom();
        ++baselineCount;
    }
    if (word.baselineSkew() != Segment::baselineSkewUndefined)
        baselineSkew = word.baselineSkew();
    if (word.midlineShift() != Segment::midlineShiftUndefined) {
        midlineShift = word.midlineShift();
    } else if (midlineShift == Segment::midlineShiftUndefined && !word.isEmpty()) {
        // Half the height of the ink serves as the midline shift: words 20 and 24 high add 10 and
        // 12, which gives 11 on average.
        midlineShiftSum += word.inkRange().boundingRect().getHeight() * 0.5f;
        ++midlineShiftCount;
    }
}

// Falls back to the averages, for example baseline 100 from ink that ends at 98 and 102. A line
// without any ink keeps its baseline and midline shift undefined, while the skew becomes 0 in any
// case.
void TRVSERecognizer::LineInfo::computeIfUndefined() {
    if (baseline == Segment::baselineUndefined && baselineCount > 0)
        baseline = baselineSum / static_cast<float>(baselineCount);
    if (baselineSkew == Segment::baselineSkewUndefined)
        baselineSkew = 0;
    if (midlineShift == Segment::midlineShiftUndefined && midlineShiftCount > 0)
        midlineShift = midlineShiftSum / static_cast<float>(midlineShiftCount);
}

void TRVSERecognizer::buildInput(const InkField& source, bool tagging) {
    const InkField field = source.normalized(true);
    InputBuilder builder(*this, field, tagging);
    for (const Segment& word : field.segments(Candidate::Word))
        builder.addWord(word);
    // The pending strokes come as one last word before `finish`, so they belong to the last line
    // and the last unit.
    if (tagging)
        builder.addWord(pendingWord(field.pendingStrokes()));
    builder.finish();
}

void TRVSERecognizer::saveLineInfo(LineInfo line) {
    // In boxes every character has a line of its own, which its ink tells.
    line.hasStrokes = line.hasStrokes && mConfig.mode != Isolated;
    // With strokes, what no word stated stays undefined, so that known text in the line does not
    // pass its estimate off as a measurement.
    if (!line.hasStrokes)
        line.computeIfUndefined();
    mSavedLayoutInfo.lineInfos.append(line);
}

void TRVSERecognizer::clear() {
    engineapi::call<&TextInputInterface::clear>(handle(), mInput.get(), nullptr);
    InkDebug(Log::Engines) << *this << "clear" << mEngine->errorString();
    // The recogniser and the tagger still have the old input as their source. Either may not have
    // been made yet.
    for (const engineapi::Object* target : {&mRecognizer, &mTagger}) {
        if (*target)
            engineapi::call<&engineapi::SourceInterface::clearSource>(handle(), target->get(),
                                                                      nullptr);
    }
    // These lists are indexed by the engine's own counting, so they must be emptied together with
    // its input; leftovers would shift the ink of all later components.
    mComponents.clear();
    mComponentInk.clear();
    mUnitStarts.clear();
    mSavedLayoutInfo = LayoutInfo();
}

void TRVSERecognizer::buildInputUnit(nivu::List<InputInfo>& entries, uint32_t unitType,
                                     bool sortStrokes, const InkLayout& layout) {
    const auto endsBefore = [](const ItemRange& a, const ItemRange& b) {
        return endOf(a) < endOf(b);
    };
    InkRange guideBoxes;  // they belong to the component that follows
    // Whether the next entry may go into the unit already started. In character units a string or
    // a box closes it again, so three character boxes become three units, while strokes and guide
    // boxes leave it open.
    bool isOpen = false;
    // Unless it has to be strict, the engine may try Latin letters that its alphabet lacks.
    const auto isWritable = [this](const Candidate& reading) {
        return !mConfig.strictAlienCharactersEnabled &&
               reading.label().firstChar().isEnglishCharacter();
    };
    const auto record = [&](const InkRange& ink, InkItem::Type type) {
        const InkRange all = std::exchange(guideBoxes, InkRange()).united(ink);
        // The size is read before the ink is appended, so it is the index of the component's first
        // range. With 7 ranges stored, a lone character box gets first range 7 and count 1.
        mComponents.append({type, mComponentInk.size(), all.rangeCount()});
        mComponentInk.extend(all.ranges());
    };
    const auto open = [&] {
        if (isOpen)
            return;
        startRecognitionUnit(unitType);
        // Guide lines belong to a unit and are set anew for each one opened here. A unit started
        // by a guide box gets the box instead.
        setMultipleGuideLines(layout);
    };
    const auto addStrokes = [&](ItemRange stroke) {
        // Does without the ranges that `record` has to make, as there is no guide box to join to
        // the stroke.
        if (stroke.isWhole() && guideBoxes.rangeCount() == 0) {  // nearly every stroke of a page
            addStroke(stroke.item(), stroke.item().allPoints());
            mComponents.append({InkItem::Stroke, mComponentInk.size(), 1});
            mComponentInk.append(std::move(stroke));
            return;
        }
        // Each selected stretch of points goes as a stroke of its own and gets its own component,
        // so a stroke with a gap counts as two. A stretch with nothing to send gets none, or the
        // numbers would run ahead of the engine's.
        for (const IntegerRange& points : stroke.ranges())
            if (addStroke(stroke.item(), points))
                record(ItemRange(stroke.item(), points), InkItem::Stroke);
    };
    for (auto& [segment, kind, strokes] : entries) {
        const InkRange& ink = segment.inkRange();
        if (!strokes.isEmpty()) {
            // Strokes mostly come sorted, so that is checked first. The stable sort keeps strokes
            // that end at the same time in their given order.
            if (sortStrokes && !std::ranges::is_sorted(strokes, endsBefore))
                std::ranges::stable_sort(strokes, endsBefore);
            open();
            for (ItemRange& stroke : strokes)
                addStrokes(std::move(stroke));
            isOpen = true;
            continue;
        }
        if (ink.isEmpty()) {
            InkDebug(Log::Engines) << *this << "Argh, inputSeg with no items";
            continue;
        }
        const Candidate& reading = segment.selectedCandidate();
        if (ink.is(InkItem::GuideBox)) {
            if (!guideBoxes.isEmpty())  // an empty box is no part of the character in the next one
                record(InkRange(), InkItem::GuideBox);
            // Every guide box begins a unit, even when one is open.
            startRecognitionUnit(unitType);
            setGuideBox(ink.boundingRect());
            guideBoxes.append(ink);
            isOpen = true;
            continue;
        }
        open();
        // Set after `open`, which still has to see the old state: a character may go into the unit
        // that its guide box has started.
        isOpen = unitType != unit::character;
        // The kind goes before the ink, so a character box marked as a string is sent as one.
        // Whatever is sent, the original ink is what gets recorded.
        if (ink.is(InkItem::StringHolder) || kind == String || kind == AlienString) {
            if (kind == AlienString)
                addAlienString();
            else
                addString(getAlternateSmallSizedSymbol(reading.label()));
            record(ink, InkItem::StringHolder);
        } else if (ink.is(InkItem::CharBox) || kind == Character || kind == AlienCharacter) {
            const bool isSpace = reading.isSpace();
            // An alien Latin letter is sent as itself unless strictness is asked for; others are
            // replaced by the placeholder.
            if (kind == AlienCharacter && !isWritable(reading))
                addAlienCharacter(segment);
            else
                addCharacter(readingsOf(segment.candidates()),
                             isSpace ? nivu::Rect() : ink.boundingRect());
            // A space takes up a component number without ink of its own, in line with the null
            // box sent for it. A waiting guide box is still joined to it.
            record(isSpace ? InkRange() : ink, InkItem::CharBox);
        } else {
            for (const ItemRange& range : ink.ranges())
                addStrokes(range);
            isOpen = true;
        }
    }
    // A last guide box that nothing followed still becomes a component, so its ink is not lost
    // from the lists.
    if (!guideBoxes.isEmpty())
        record(InkRange(), InkItem::GuideBox);
    entries.clear();
}

void TRVSERecognizer::startRecognitionUnit(uint32_t unitType) {
    engineapi::call<&TextInputInterface::startUnit>(handle(), mInput.get(), unitType);
    InkDebug(Log::Engines) << *this << "startInputUnit" << unitName(unitType)
                           << mEngine->errorString();
    // Must come before the components of the unit are appended. Units of 3 and 2 components start
    // at 0 and 3.
    mUnitStarts.append(mComponents.size());
}

template <auto Operation, class... Values>
void TRVSERecognizer::addGuides(const char* logText, Values... values) {
    engineapi::call<Operation>(handle(), mInput.get(), values...);
    // A named record keeps the values of the fold below in a single log entry, which ends with the
    // function.
    InkDebug record(Log::Engines);
    ((record << *this << logText) << ... << values) << mEngine->errorString();
}

void TRVSERecognizer::setGuideBox(const nivu::Rect& box) {
    addGuides<&TextInputInterface::addGuideBox>("setGuideBox", box.getX(), box.getY(),
                                                box.getWidth(), box.getHeight());
}

void TRVSERecognizer::setMultipleGuideLines(const InkLayout& layout) {
    const int count = layout.guidelineCount();
    const float position = layout.guidelinePos();
    const float gap = layout.guidelineGap();
    const float midline = layout.midlineShift();
    const float ascender = layout.ascenderShift();
    const float descender = layout.descenderShift();
    // A shift of 0 counts as not given. Ascender and descender are sent only together and with a
    // midline: midline 5, ascender 9 and descender 0 go as a midline alone.
    const bool hasAllShifts = midline != 0 && ascender != 0 && descender != 0;
    if (count <= 0)
        return;
    // A single line has no gap to the next, so it goes through operations that take neither count
    // nor gap.
    if (count == 1) {
        if (hasAllShifts)
            addGuides<&TextInputInterface::addGuideLineWithShifts>("setGuideLines_3", position,
                                                                   midline, ascender, descender);
        else if (midline != 0)
            addGuides<&TextInputInterface::addGuideLineWithMidline>("setGuideLines_2", position,
                                                                    midline);
        else
            addGuides<&TextInputInterface::addGuideLine>("setGuideLines_1", position);
        return;
    }
    if (hasAllShifts)
        addGuides<&TextInputInterface::addGuideLinesWithShifts>(
            "setMultipleGuideLines_3", count, position, gap, midline, ascender, descender);
    else if (midline != 0)
        addGuides<&TextInputInterface::addGuideLinesWithMidline>("setMultipleGuideLines_2", count,
                                                                 position, gap, midline);
    else
        addGuides<&TextInputInterface::addGuideLines>("setMultipleGuideLines_1", count, position,
                                                      gap);
}

bool TRVSERecognizer::addStroke(const InkItem& item, const IntegerRange& range) {
    mSentPoints.assign(item, range);
    // The buffer is reused from stroke to stroke, so it holds just the last one. It may stay
    // empty, and then the caller must not count a component.
    if (!mSentPoints.count())
        return false;
    sendStroke<&TextInputInterface::addStroke>(handle(), mInput.get(), mSentPoints);
    if (Log::isActive(Log::Engines))  // else the engine is not asked for its error
        InkDebug(Log::Engines) << *this << mSentPoints << mEngine->errorString();
    return true;
}

void TRVSERecognizer::addString(const nivu::String& label) {
    const _kxString text = engineapi::argument(label);
    engineapi::call<&TextInputInterface::addString>(handle(), mInput.get(), nullptr, &text);
    InkDebug(Log::Engines) << *this << "addString" << label << mEngine->errorString();
}

void TRVSERecognizer::addAlienString() {
    // A named string, so that whatever `argument` takes from it is still alive during the call.
    const nivu::String label = alienPlaceholder;
    const _kxString text = engineapi::argument(label);
    engineapi::call<&TextInputInterface::addString>(handle(), mInput.get(), nullptr, &text);
}

void TRVSERecognizer::addCharacter(const nivu::List<ScoredLabel>& readings, const nivu::Rect& box) {
    sendCharacter<&TextInputInterface::addCharacter>(handle(), mInput.get(), readings, box);
    InkDebug(Log::Engines) << *this << "addCharacter" << box << readings << mEngine->errorString();
}

void TRVSERecognizer::addAlienCharacter(const Segment& segment) {
    // The box carries the size and place of the real character on its line, as the placeholder
    // itself tells the engine nothing about them.
    const nivu::Rect box = alienBox(segment);
    sendCharacter<&TextInputInterface::addCharacter>(handle(), mInput.get(), {{alienPlaceholder}},
                                                     box);
    InkDebug(Log::Engines) << *this << "addCharacter" << box << alienPlaceholder
                           << "(1.0) standing for"
                           << segment.selectedCandidate().label().firstChar()
                           << mEngine->errorString();
}

}  // namespace kx
