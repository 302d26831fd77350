#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "ink/field/inkfield.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

bool isIsolated(const InkField& field) {
    return field.inkLayout().modifiers().has(InkLayout::Iso);
}

bool isDirectionalMark(const Segment& word) {
    const Candidate reading = word.selectedCandidate();
    return reading.isBidiMarker() && reading.label().length() == 1 &&
           word.is(InkItem::StringHolder);
}

/// The field with a string holder under each directional mark, or with none.
InkField withMarksHeld(const InkField& field, bool held) {
    nivu::List<Segment> words = field.segments(Candidate::Word);
    bool changed = false;
    for (Segment& word : words) {
        if (word.isEmpty() != held || !isDirectionalMark(word))
            continue;
        Segment mark = Segment::fromLabel(word.selectedCandidate().label());
        if (held)
            mark.setInkRange(InkItem::createStringHolder(1));
        word = mark.promoted();
        changed = true;
    }
    return changed ? field.withWords(words) : field;
}

/// Whitespace and marks get ink of their own, so that ink ranges can cut them like any word.
InkField inCuttingForm(const InkField& field) {
    return isIsolated(field)
               ? field
               : withMarksHeld(field.formatted(InkField::StringHolderWhitespaceForm), true);
}

InkField inEmptySpacingForm(const InkField& field) {
    return isIsolated(field) ? field
                             : withMarksHeld(field.formatted(InkField::EmptySpacingForm), false);
}

/// Without the log records of formatting, which say nothing about a cut.
InkField quietly(InkField (*form)(const InkField&), const InkField& field) {
    const nivu::Log::Mute mute(nivu::Log::InkFields);
    return form(field);
}

/// A word without characters is cut like one character.
nivu::List<Segment> charactersOf(const Segment& word) {
    const Candidate reading = word.selectedCandidate();
    return reading.segments().isEmpty() ? nivu::List<Segment>{word} : reading.segments();
}

/// The ink of one piece of a cut.
struct Stretch {
    InkRange ink;
    bool endsWithWord = true;  ///< and not within one
};

/// Walks over a field's words and gathers the ink of each stretch that lies on one side of a
/// range: outside, inside, outside and so on. The last outside stretch is not listed.
class Divisions {
public:
    /// With `spacesFloat`, whitespace and marks lie on both sides: they stay where the walk stands,
    /// and at the end of an inside stretch go to the outside one after it.
    Divisions(const InkRange& ink, const InkRange& range, bool spacesFloat)
        : spacesFloat(spacesFloat) {
        ink.split(range, inRange, outRange);
    }

    void add(const Segment& word);
    const std::vector<Stretch>& finished();

private:
    const InkRange& side() const { return inside ? inRange : outRange; }
    void addCharacter(const InkRange& character);
    void take(const InkRange& ink);
    void placePendingSpaces();
    void changeSide(const InkRange& character);

    const bool spacesFloat;
    InkRange inRange;
    InkRange outRange;
    bool inside = false;
    nivu::List<InkRange> current;
    nivu::List<InkRange> pendingSpaces;  ///< met inside, after what `current` holds
    bool isWithinWord = false;           ///< some of the word under way is taken
    std::vector<Stretch> stretches;
};

void Divisions::add(const Segment& word) {
    const InkRange ink = word.inkRange();
    if (ink.isEmpty())
        return;
    isWithinWord = false;
    const bool isSpacing = isDirectionalMark(word) || (ink.is(InkItem::StringHolder) &&
                                                       word.selectedCandidate().isWhitespace());
    if (spacesFloat && isSpacing)
        (inside ? pendingSpaces : current).append(ink);
    else if (side().contains(ink))
        take(ink);
    else
        for (const Segment& character : charactersOf(word))
            addCharacter(character.inkRange());
}

void Divisions::addCharacter(const InkRange& character) {
    if (character.isEmpty())
        return;
    if (side().contains(character))
        take(character);
    else
        changeSide(character);
    isWithinWord = true;
}

void Divisions::take(const InkRange& ink) {
    placePendingSpaces();
    current.append(ink);
}

void Divisions::placePendingSpaces() {
    current.extend(pendingSpaces);
    pendingSpaces.clear();
}

/// The boundary lies in the character or before it.
void Divisions::changeSide(const InkRange& character) {
    const InkRange part = character.intersected(side());
    if (!part.isEmpty())
        take(part);
    stretches.push_back({InkRange::unionOf(current).isolatedForwardLigatureRemoved(),
                         !isWithinWord && part.isEmpty()});
    inside = !inside;
    current.clear();
    placePendingSpaces();
    current.append(character.intersected(side()));
}

const std::vector<Stretch>& Divisions::finished() {
    const InkRange last = inside ? InkRange::unionOf(current) : InkRange();
    if (!last.isEmpty())
        stretches.push_back({last});
    return stretches;
}

nivu::List<InkField> piecesOf(const InkField& field, std::span<const Stretch> stretches);

/// Whether the words come out the same however often they are split off and normalised.
bool isSettled(const Segment& tree) {
    Segment inside;
    Segment outside;
    tree.split(tree.inkRange(), inside, outside);
    return tree.candidates().size() == 1 && inside.normalized().sharesDataWith(tree);
}

/// Every piece costs a walk over all that is left, so a long list is first cut in two between
/// words. Nothing where that would give other pieces, or leave out records of the log.
std::optional<nivu::List<InkField>> piecesByHalves(const InkField& field,
                                                   std::span<const Stretch> stretches) {
    constexpr size_t cutOneByOne = 8;
    if (stretches.size() <= cutOneByOne || nivu::Log::isActive(nivu::Log::InkFields) ||
        !isSettled(field.topLevelSegment()))
        return std::nullopt;
    size_t half = stretches.size() / 2;
    while (half < stretches.size() && !stretches[half - 1].endsWithWord)
        ++half;
    if (half == stretches.size())
        return std::nullopt;

    nivu::List<InkRange> inks;
    for (const Stretch& stretch : stretches.first(half))
        inks.append(stretch.ink);
    InkField first;
    InkField second;
    field.split(InkRange::unionOf(inks), first, second);
    nivu::List<InkField> pieces = piecesOf(first, stretches.first(half));
    if (pieces.last().topLevelSegment() != Segment())
        return std::nullopt;  // what a stretch leaves behind belongs to the very last piece
    pieces.remove(pieces.size() - 1);
    pieces.extend(piecesOf(second.normalized(), stretches.subspan(half)));
    return pieces;
}

/// Takes the stretches off the field one after another; what is left comes last.
nivu::List<InkField> piecesOf(const InkField& field, std::span<const Stretch> stretches) {
    if (std::optional<nivu::List<InkField>> pieces = piecesByHalves(field, stretches))
        return *pieces;
    nivu::List<InkField> pieces;
    InkField rest = field;
    for (const Stretch& stretch : stretches) {
        InkField inside;
        InkField around;
        rest.split(stretch.ink, inside, around);
        InkDebug(nivu::Log::InkFields)
            << "CutAround range=" << stretch.ink << " inside=" << inside << " around=" << around;
        pieces.append(inside);
        rest = around.normalized();
        InkDebug(nivu::Log::InkFields) << "CutAround rest=" << rest;
    }
    pieces.append(rest);
    return pieces;
}

void reportStrokeLoss(const InkField& field, const nivu::List<InkField>& pieces) {
    if (!nivu::Log::isActive(nivu::Log::StrokeLoss))
        return;
    int lost = field.topLevelSegment().strokeCount();
    for (const InkField& piece : pieces)
        lost -= piece.topLevelSegment().strokeCount();
    if (lost != 0)
        InkDebug(nivu::Log::StrokeLoss)
            << "Stroke loss in InkField::cutAround(): ERROR," << lost << " strokes lost !";
}

template <class Place>
void reportCut(const InkField& field, const char* how, const Place& place,
               const nivu::List<InkField>& pieces) {
    InkDebug(nivu::Log::InkFields) << "Ink : Splitting:";
    InkDebug(nivu::Log::InkFields) << "Ink :  " << field;
    InkDebug(nivu::Log::InkFields) << "Ink :" << how << place << "gives :";
    for (const InkField& piece : pieces)
        InkDebug(nivu::Log::InkFields) << "Ink :  " << piece;
}

/// Where a location lies in a word.
enum class Place { None, Beginning, End, Inside };

Place placeIn(const Segment& word, const InkLocation& location) {
    const Candidate reading = word.selectedCandidate();
    const nivu::List<Segment>& characters = reading.segments();
    if (characters.isEmpty() || reading.isWhitespace())
        return Place::None;
    if (location == characters.first().begin())
        return Place::Beginning;
    if (location == characters.last().end())
        return Place::End;
    return word.contains(location) ? Place::Inside : Place::None;
}

/// A word list in which the number of spaces at a location can be set.
class SpacedWords {
public:
    explicit SpacedWords(const nivu::List<Segment>& words) : words(words) {}

    void setSpaces(const InkLocation& location, int count);
    bool hasChanged() const { return changed; }
    const nivu::List<Segment>& list() const { return words; }

private:
    bool isSpace(int index) const { return words[index].selectedCandidate().isSpace(); }
    void setSpacesBefore(int index, int count);
    void setSpacesAfter(int index, int count);
    void divide(int index, const InkLocation& location, int count);
    void joinToPrevious(int index);
    void insertSpaces(int index, int count);
    void remove(int index, int count);

    nivu::List<Segment> words;
    const Segment space = Segment::fromLabel(" ").promoted();
    int cursor = 0;  ///< where the search for the next location begins
    bool changed = false;
};

void SpacedWords::setSpaces(const InkLocation& location, int count) {
    const InkRange item(location.item());
    for (int visited = 0; visited < words.size(); ++visited) {
        const int index = (cursor + visited) % words.size();
        if (!words[index].inkRange().intersects(item))
            continue;  // nearly every word, at a glance
        const Place place = placeIn(words[index], location);
        if (place == Place::None || (place == Place::Inside && count == 0))
            continue;
        if (place == Place::Beginning)
            setSpacesBefore(index, count);
        else if (place == Place::End)
            setSpacesAfter(index, count);
        else
            divide(index, location, count);
        return;
    }
}

void SpacedWords::setSpacesBefore(int index, int count) {
    int present = 0;
    while (present < index && isSpace(index - present - 1))
        ++present;
    cursor = index;
    if (count > present)
        insertSpaces(index, count - present);
    if (count >= present)
        return;
    cursor = index - (present - count);
    remove(cursor, present - count);
    if (count == 0)
        joinToPrevious(cursor);
}

void SpacedWords::setSpacesAfter(int index, int count) {
    int present = 0;
    while (index + present + 1 < words.size() && isSpace(index + present + 1))
        ++present;
    cursor = index;
    if (count > present)
        insertSpaces(index + 1, count - present);
    else if (count < present)
        remove(index + 1, present - count);
}

void SpacedWords::divide(int index, const InkLocation& location, int count) {
    const nivu::List<InkField> halves = InkField::fromSegment(words[index]).cutAt(location);
    words.remove(index);
    cursor = index;
    for (const Segment& word : halves[0].segments(Candidate::Word))
        words.insert(cursor++, word);
    insertSpaces(cursor, count);
    cursor += count;
    for (const Segment& word : halves[1].segments(Candidate::Word))
        words.insert(cursor++, word);
}

/// Arabic words that nothing separates any more are one word.
void SpacedWords::joinToPrevious(int index) {
    if (index == 0)
        return;
    const Candidate previous = words[index - 1].selectedCandidate();
    const Candidate next = words[index].selectedCandidate();
    const auto beginsArabic = [](const Candidate& reading) {
        return reading.label().firstChar().bidiClass() == bidi::AL;
    };
    if (!beginsArabic(previous) || !beginsArabic(next) || !previous.seamlesslyGraftsTo(next))
        return;
    words[index - 1] = words[index - 1].grafted(words[index], 1);
    words.remove(index);
    cursor = index - 1;
}

void SpacedWords::insertSpaces(int index, int count) {
    for (int i = 0; i < count; ++i)
        words.insert(index, space);
    changed = true;
}

void SpacedWords::remove(int index, int count) {
    for (int i = 0; i < count; ++i)
        words.remove(index);
    changed = true;
}

}  // namespace

nivu::List<InkField> InkField::cutAround(const InkRange& range) const {
    const InkField field = quietly(inCuttingForm, *this);
    Divisions divisions(data->topLevelSegment.inkRange(), range, !isIsolated(*this));
    for (const Segment& word : field.segments(Candidate::Word))
        divisions.add(word);
    const std::vector<Stretch>& stretches = divisions.finished();
    InkDebug(nivu::Log::InkFields) << "CutAround div ranges count" << stretches.size();
    InkDebug(nivu::Log::InkFields) << "CutAround rest=" << field;

    nivu::List<InkField> pieces = piecesOf(field, stretches);
    for (InkField& piece : pieces)
        piece = quietly(inEmptySpacingForm, piece);
    reportCut(*this, "around range of", range, pieces);
    reportStrokeLoss(*this, pieces);
    return pieces;
}

nivu::List<InkField> InkField::cutAt(const InkLocation& location) const {
    const InkField field = inCuttingForm(*this);
    nivu::List<InkRange> inkAfter;
    bool found = false;
    for (const Segment& word : field.segments(Candidate::Word)) {
        if (found && !word.selectedCandidate().segments().isEmpty()) {
            inkAfter.append(word.selectedCandidate().inkRange());
            continue;
        }
        for (const Segment& character : charactersOf(word)) {
            const InkRange ink = character.inkRange();
            const bool isHere = !found && ink.contains(location);
            if (found || (isHere && location.isAtBeginningOfItem()))
                inkAfter.append(ink);
            found = found || isHere;
        }
    }
    InkField before;
    InkField after;
    field.split(InkRange::unionOf(inkAfter), after, before);
    const nivu::List<InkField> pieces{inEmptySpacingForm(before), inEmptySpacingForm(after)};
    reportCut(*this, "at location", location, pieces);
    return pieces;
}

InkField InkField::formattedExplicitSpaces(const nivu::List<InkLocation>& locations,
                                           const nivu::List<int>& counts) const {
    const InkRange ink = data->topLevelSegment.inkRange();
    SpacedWords words(segments(Candidate::Word));
    const int count = std::min(locations.size(), counts.size());
    for (int i = 0; i < count; ++i)
        if (ink.intersects(locations[i].item()))
            words.setSpaces(locations[i], std::max(counts[i], 0));
    return words.hasChanged() ? withWords(words.list()) : *this;
}

}  // namespace kx
