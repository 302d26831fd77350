/*
 * Merges a fresh recognition result into the text that is there, matching words by their ink and
 * not by their labels. merge() normalizes the result, cuts its words at alien ink, and lets
 * mergedWords() swap in the text's own word where settled ink matches exactly. KnownReading then
 * puts the text's reading back over alien and circled ink, however the result divided it into
 * words. Tags, layout, pending strokes and reading order follow. Each step works on the words that
 * the one before it left, so their order matters.
 */
#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "im/cursive/cursiverecognizer.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "ink/inkfinder.h"

// How a reading of ink comes into the text that is there already.

namespace kx {

namespace {

using Words = nivu::List<Segment>;

/// The words of a text by their ink. They must outlive it.
class WordIndex {
public:
    explicit WordIndex(const Words& words) {
        for (const Segment& word : words)
            if (!word.isEmpty())
                byStart.push_back({startOf(word.inkRange()), &word});
        // Stable, so that words with the same start stay in text order and find() meets the first
        // of them first.
        if (!std::ranges::is_sorted(byStart, {}, &Entry::start))
            std::ranges::stable_sort(byStart, {}, &Entry::start);
    }
    // The entries point into the list, so a temporary would leave them dangling.
    explicit WordIndex(Words&&) = delete;

    bool isEmpty() const { return byStart.empty(); }
    /// Null when no word has exactly this ink; the first one when several have.
    const Segment* find(const InkRange& ink) const {
        if (ink.isEmpty())
            return nullptr;
        const Start start = startOf(ink);
        auto entry = std::ranges::lower_bound(byStart, start, {}, &Entry::start);
        // The start only narrows the search: words with the ink {1} and {1, 2} share it, so the
        // whole run of equal starts is compared by full ink.
        for (; entry != byStart.end() && entry->start == start; ++entry)
            if (entry->word->inkRange() == ink)
                return entry->word;
        return nullptr;
    }

private:
    using Start = std::pair<std::int64_t, std::uint64_t>;
    struct Entry {
        Start start;
        const Segment* word;
    };

    /// Time comes first, so that a text is mostly in order as it stands.
    static Start startOf(const InkRange& ink) {
        // Needs ink with at least one range, which is why callers sort out empty ink first. The
        // hash separates items of the same millisecond; should it clash, find() still compares the
        // whole ink.
        const ItemRange& first = ink.rangeAt(0);
        return {first.item().timeStamp().milliseconds(), first.hashCode()};
    }

    std::vector<Entry> byStart;
};

void reportStrokeLoss(const InkField& before, const InkField& after) {
    if (!nivu::Log::isActive(nivu::Log::StrokeLoss))
        return;
    const int lost = before.topLevelSegment().strokeCount() - after.topLevelSegment().strokeCount();
    if (lost != 0)
        InkDebug(nivu::Log::StrokeLoss)
            << "Stroke loss in CursiveRecognizer::merge(): WARNING," << lost << " strokes lost!";
}

/// Takes alien ink out of the words that hold other ink as well.
Words splitAtAlienInk(Words words, const InkRange& alien) {
    if (alien.isEmpty())
        return words;
    Words pieces;
    for (const Segment& word : words) {
        const InkRange& ink = word.inkRange();
        const InkRange alienInk = ink.intersected(alien);
        // Words without alien ink and words of nothing else stay whole. A word with the ink {1, 2,
        // 3} and alien {2} is cut, so that 2 can match the text's own word in mergedWords().
        if (alienInk.isEmpty() || alienInk == ink) {
            pieces.append(word);
            continue;
        }
        for (const InkField& piece : InkField::fromSegment(word).cutAround(alien))
            pieces.extend(piece.segments(Candidate::Word));
    }
    return pieces;
}

/// The word with what it lacks of its line's metrics taken from another reading.
Segment completed(Segment word, const Segment& reading) {
    if (word.baseline() == Segment::baselineUndefined)
        word.setBaseline(reading.baseline());
    if (word.baselineSkew() == Segment::baselineSkewUndefined)
        word.setBaselineSkew(reading.baselineSkew());
    if (word.midlineShift() == Segment::midlineShiftUndefined)
        word.setMidlineShift(reading.midlineShift());
    return word;
}

InkLayout mergedLayout(const InkLayout& given, InkLayout read) {
    constexpr auto kept =
        nivu::Flags<InkLayout::Modifier>(InkLayout::NoTLE) | InkLayout::NoOversize;
    read.setModifiers(read.modifiers() | (given.modifiers() & kept));
    return read;
}

/// How a text reads a part of its ink, to be put in place of another reading.
class KnownReading {
public:
    KnownReading(const InkField& text, const InkRange& ink);

    Words putInto(Words read) const;

private:
    bool holdsPartOf(const Segment& word) const { return ink.intersects(word.inkRange()); }
    int endOfStretch(const Words& read, int begin) const;
    Words putIntoStretch(const Words& read) const;
    /// The words of the text that hold the ink, and what stands between them.
    InkField textAround(const InkRange& piece) const;

    const Words words;
    const InkRange ink;
    /// The first and the last word that hold the item.
    std::unordered_map<InkItem, std::pair<int, int>, InkItemHash<InkItem>> places;
};

KnownReading::KnownReading(const InkField& text, const InkRange& ink)
    : words(ink.isEmpty() ? Words() : text.segments(Candidate::Word)), ink(ink) {
    for (int i = 0; i < words.size(); ++i) {
        const InkRange known = words[i].inkRange().intersected(ink);
        // An item may be split between words. try_emplace keeps the first index and the assignment
        // moves the last: pieces in words 2 and 4 end as (2, 4).
        for (const ItemRange& range : known.ranges())
            places.try_emplace(range.item(), i, i).first->second.second = i;
    }
}

Words KnownReading::putInto(Words read) const {
    if (ink.isEmpty())
        return read;
    Words result;
    for (int begin = 0, end = 0; begin < read.size(); begin = end) {
        end = endOfStretch(read, begin);
        const Words stretch = read.mid(begin, end - begin);
        const bool hasInk = std::any_of(stretch.begin(), stretch.end(),
                                        [this](const Segment& word) { return holdsPartOf(word); });
        result.extend(hasInk ? putIntoStretch(stretch) : stretch);
    }
    return result;
}

/// Behind words that may read on seamlessly, and behind known words on a line: another reading may
/// have put blanks into them.
int KnownReading::endOfStretch(const Words& read, int begin) const {
    int end = begin + 1;
    if (read[begin].isBlank())
        return end;
    // The end moves only when a word joins, so behind a blank i differs from it. For "ab", a blank
    // and "cd" at 0 to 2, the stretch ends at 3 if both words hold the ink; otherwise it ends at 1
    // and the blank gets a stretch of its own.
    for (int i = end; i < read.size() && !read[i].isLineBreak(); ++i) {
        if (read[i].isBlank())
            continue;
        if (i != end && !(holdsPartOf(read[end - 1]) && holdsPartOf(read[i])))
            break;
        end = i + 1;
    }
    return end;
}

Words KnownReading::putIntoStretch(const Words& read) const {
    // The parts alternate between outside and inside the ink, starting outside, so those at odd
    // indices are the ones to replace.
    const nivu::List<InkField> parts = InkField::fromWordSegmentList(read).cutAround(ink);
    nivu::List<InkField> mended;
    for (int i = 0; i < parts.size(); ++i) {
        const InkRange piece = parts[i].topLevelSegment().inkRange();
        const nivu::List<InkField> known =
            i % 2 == 1 ? textAround(piece).cutAround(piece) : nivu::List<InkField>();
        // Fewer than two parts mean that the text has no reading of this piece, so the new one
        // stays.
        if (known.size() < 2)
            mended.append(parts[i]);
        // Ink that lies apart in the text yields several odd parts. The even ones are other ink,
        // which is not this piece's to bring in.
        for (int k = 1; k < known.size(); k += 2)
            mended.append(known[k]);
    }
    return InkField::grafted(mended, Candidate::Word).segments(Candidate::Word);
}

InkField KnownReading::textAround(const InkRange& piece) const {
    int first = words.size();
    int last = -1;
    for (const ItemRange& range : piece.ranges()) {
        const auto place = places.find(range.item());
        if (place == places.end())
            continue;
        first = std::min(first, place->second.first);
        last = std::max(last, place->second.second);
    }
    // If no item was found, first is the word count and last is -1: with 3 words the length is
    // max(-3, 0) = 0 and the field is empty. Places 2 and 4 give three words from 2 on.
    return InkField::fromWordSegmentList(words.mid(first, std::max(last - first + 1, 0)));
}

bool hasRightToLeftText(const InkField& field) {
    return field.selectedLabel().contains(nivu::Char::RightToLeftCharacter);
}

/// Reordering turns the brackets in text from right to left, and would turn those in boxes back
/// and forth: they have no shape that says how they were drawn.
InkField withBoxedBracketsOf(const InkField& given, const InkField& reordered) {
    Words brackets;
    for (const Segment& word : given.segments(Candidate::Word))
        if (word.is(InkItem::CharBox) &&
            word.selectedCandidate().label().contains(nivu::Char::PairedBracketSymbol))
            brackets.append(word);
    const WordIndex known(brackets);
    if (known.isEmpty())
        return reordered;
    Words words = reordered.segments(Candidate::Word);
    for (Segment& word : words) {
        const Segment* const before = known.find(word.inkRange());
        // A box that read "(" and comes back as ")" is turned again; one whose label is unchanged
        // is left alone.
        if (before && before->selectedCandidate().label() != word.selectedCandidate().label())
            word = word.mirrored();
    }
    return reordered.withWords(words);
}

}  // namespace

InkField CursiveRecognizer::merge(const InkField& given, const InkField& result) const {
    if (result.isEmpty())
        return given;
    const bool rightToLeft = config->localeTextDirection() == InkLayout::RtoL;
    const InkField read = normalizedReading(result, rightToLeft);
    InkField text = given.formatted(InkField::EmptySpacingForm);
    reportStrokeLoss(given, text);
    const bool bothWays = rightToLeft || hasRightToLeftText(read) || hasRightToLeftText(text);
    // Must precede mergedWords(), which takes over the text's words as they stand here.
    if (bothWays)
        text = text.withWords(bracketsAsSeen(text.segments(Candidate::Word)));

    // Settled ink includes unreadable ink, which includes alien ink. Frozen ink that is only
    // settled keeps its old reading just where a new word has exactly the ink of a text word.
    // Unreadable ink also goes through KnownReading, which replaces it even inside words divided
    // differently; ink tagged out of context is exempt from that second step.
    const InkRange alien = text.tagRange(InkTag::Alien);
    const InkRange unreadable = alien.united(text.getCircledCharactersRange());
    const Words words = splitAtAlienInk(read.segments(Candidate::Word), alien);
    const InkRange settled = unreadable.united(text.tagRange(InkTag::Frozen));
    const KnownReading known(text, unreadable.substracted(text.tagRange(InkTag::OutOfContext)));
    InkField merged = transferTags(
        text,
        InkField::fromWordSegmentList(known.putInto(mergedWords(words, text, settled, bothWays))));
    merged.setInkLayout(mergedLayout(given.inkLayout(), result.inkLayout()));
    merged.setPendingStrokes(text.pendingStrokes());
    if (!rightToLeft)
        merged = merged.lineBreaksNormalized();
    // Counts against the result, because the merged words were built from its ink.
    reportStrokeLoss(result, merged);
    if (!rightToLeft && !hasRightToLeftText(merged))
        return merged;
    // Compares with given and not with text, whose brackets bracketsAsSeen() may have changed.
    return withBoxedBracketsOf(given, merged.reordered(InkLayout::NoOrder));
}

InkField CursiveRecognizer::normalizedReading(const InkField& result, bool rightToLeft) const {
    InkField read = result;
    const Segment character = config->autoIso() ? autoIsoSegment(result) : Segment();
    // Comes before the formatting, so that this also covers the character's new reading.
    if (!character.isEmpty())
        read = autoIsoMerge(result, autoIsoRecognize(character));
    if (cjLocale)
        read = read.formatted(InkField::CJKStretchableHalfSizePunctuation);
    return rightToLeft ? read.formatted(InkField::BidiNormalize) : read;
}

nivu::List<Segment> CursiveRecognizer::mergedWords(const nivu::List<Segment>& read,
                                                   const InkField& text, const InkRange& settled,
                                                   bool bothWays) const {
    // Kept in a variable because the index points into it throughout the loop.
    const Words textWords = text.segments(Candidate::Word);
    const WordIndex known(textWords);
    InkFinder settledInk(settled);
    Words merged;
    merged.reserve(read.size());
    for (Segment word : read) {
        // Being settled is not enough: if the text has {1, 2} and {3} and the new word is {1, 2,
        // 3}, find() returns null and the new word stays.
        const bool isSettled =
            !word.isEmpty() && (word.is(InkItem::CharBox) || settledInk.contains(word.inkRange()));
        const Segment* const dry = isSettled ? known.find(word.inkRange()) : nullptr;
        // The text's words had their brackets adjusted in merge(), so only newly read words need
        // it here.
        if (dry)
            word = completed(*dry, word);
        else if (bothWays)
            word = fixStrokeRightToLeftBrackets(word);
        InkDebug record(nivu::Log::InputMethods);
        record << *this << (dry ? "merge adding dryWord" : "merge adding wetWord") << word;
        if (word.baseline() == Segment::baselineUndefined)
            record << "(no baseline)";
        else
            record << "(baseline : " << word.baseline() << ")";
        merged.append(std::move(word));
    }
    return merged;
}

}  // namespace kx
