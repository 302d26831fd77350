/*
 * Builds fields from trees, words and labels, and joins, splits, maps and retags them. A field is
 * a copy-on-write value: the setters detach before they write, and the const operations change a
 * copy. Tags are cut to the ink of the tree, so an operation that changes the tree sets it first
 * and the tags after it. Joining runs through graftAll, which brings each further field into the
 * coordinates of the first and puts off uniting ink and tag ranges until a step needs them.
 */
#include "ink/field/inkfield.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "core/portable.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "ink/tree/treewalk.h"

namespace kx {

namespace {

constexpr const char* sourceName = "src/ink/inkfield";

// The kinds that fromSegment accepts as a root; a segment of another kind is promoted first.
bool standsAtTheTop(Candidate::Type type) {
    return type == Candidate::Sentence || type == Candidate::HorizontalPair ||
           type == Candidate::Fence || type == Candidate::Undefined;
}

InkLayout mappedLayout(InkLayout layout, const nivu::Transform& transform) {
    // A height is the difference of two mapped positions, so a translation cancels out. With a
    // scale of 2 and a shift of 10, position 30 becomes 70, but height 30 becomes 70 - 10 = 60.
    const auto mappedY = [&](float y) { return transform.map(nivu::Point(0, y)).y(); };
    const auto mappedHeight = [&](float height) { return mappedY(height) - mappedY(0); };
    layout.setGuidelines(mappedY(layout.guidelinePos()), mappedHeight(layout.guidelineGap()),
                         layout.guidelineCount());
    if (layout.midlineShift() != 0)
        layout.setMidlineShift(mappedHeight(layout.midlineShift()));
    return layout;
}

/// The layout, with what it leaves open taken from the other one.
InkLayout completedLayout(InkLayout layout, const InkLayout& other) {
    if (layout.guidelineCount() == 0)
        layout.setGuidelines(other.guidelinePos(), other.guidelineGap(), other.guidelineCount());
    // The midline shift decides for all three shifts, so that they come from one and the same
    // layout.
    if (layout.midlineShift() == 0) {
        layout.setMidlineShift(other.midlineShift());
        layout.setAscenderShift(other.ascenderShift());
        layout.setDescenderShift(other.descenderShift());
    }
    if (layout.defaultDirection() == InkLayout::NoDirection)
        layout.setDefaultDirection(other.defaultDirection());
    // Modifiers add up over all joined fields, whereas the values above come from the first field
    // that has them.
    layout.setModifiers(layout.modifiers() | other.modifiers());
    return layout;
}

/// The field in the coordinates of one that has this transform.
InkField inFrame(const InkField& field, const nivu::Transform& frame) {
    // Compared first: the way there and back is no identity for a transform without an inverse.
    return field.transform() == frame ? field
                                      : field.mapped(frame.applied(field.transform().inverted()));
}

/// A tree that others are grafted onto. Their ink is taken in at one go: put in one by one, what
/// was not written last would move all later ink each time.
class GrowingTree {
public:
    // Keeps a reference, so the tree has to outlive this object.
    explicit GrowingTree(Segment& tree) : tree(tree) {}

    void graft(Segment next, Candidate::Type level) {
        // The ink decides whose alternatives stay, and goes into a reading that has no parts.
        if (next.candidates().size() == 1 && readsByParts(next) && readsByParts(tree)) {
            // The tree lacks this ink until completed runs, and next is grafted without it. If
            // three such fields follow one another, their ranges are united and appended once
            // instead of three times.
            waitingInk.append(next.inkRange());
            next.setInkRange(InkRange());
        } else {
            // Here next is grafted together with its ink, so what still waits has to enter the
            // tree before it.
            completed();
        }
        tree.graft(next, level);
    }

    // Whoever needs the ink of the tree has to ask here, since some may still be waiting. The
    // exchange empties the list, so a second call appends nothing twice.
    const Segment& completed() {
        if (!waitingInk.isEmpty())
            tree.append(InkRange::unionOf(std::exchange(waitingInk, {})));
        return tree;
    }

private:
    // Also true of a segment that has no candidates at all.
    static bool readsByParts(const Segment& segment) {
        return std::ranges::none_of(segment.candidates(), [](const Candidate& reading) {
            return reading.segments().isEmpty();
        });
    }

    Segment& tree;
    nivu::List<InkRange> waitingInk;
};

/// Gathers the tags of fields that are joined, to unite each name's ranges in one go.
class JoinedTags {
public:
    /// They keep what lies inside the tree, and come before those of other names.
    void add(const nivu::List<InkTag>& tags, const InkRange& ownInk, GrowingTree& tree) {
        // Running backwards while each tag moves to the front keeps the order of the added tags.
        // With entries X, A and the new tags A, B, first B gives B, X, A, then A gives A, B, X.
        for (int i = tags.size() - 1; i >= 0; --i) {
            const InkRange tagged = tags[i].range();
            // A tag inside the ink that came with it needs no cut. This spares completing the
            // tree, which would undo the gain of letting ink wait.
            const InkRange range =
                ownInk.contains(tagged) ? tagged : tagged.intersected(tree.completed().inkRange());
            if (range.isEmpty())
                continue;
            auto entry = std::ranges::find(entries, tags[i].name(), &Entry::name);
            if (entry == entries.end())
                entry = entries.insert(entry, {tags[i].name(), {}});
            entry->ranges.append(range);
            std::rotate(entries.begin(), entry, entry + 1);
        }
    }

    nivu::List<InkTag> united() const {
        nivu::List<InkTag> tags;
        // An entry is made only for a range that is not empty, so no empty tag can come out of
        // here.
        for (const Entry& entry : entries)
            tags.append(InkTag(entry.name, InkRange::unionOf(entry.ranges)));
        return tags;
    }

private:
    struct Entry {
        InkTag::Name name;
        nivu::List<InkRange> ranges;
    };
    std::vector<Entry> entries;
};

// Writes into the data in place; the caller has to detach it first.
void graftAll(InkFieldData& field, std::span<const InkField> others, Candidate::Type level) {
    GrowingTree tree(field.topLevelSegment);
    JoinedTags tags;
    for (const InkField& other : others) {
        // The result still carries its old transform, which does no harm here because only its
        // contents are read.
        const InkField next = inFrame(other, field.transform);
        tree.graft(next.topLevelSegment(), level);
        field.pendingStrokes.extend(next.pendingStrokes());
        field.inkLayout = completedLayout(field.inkLayout, next.inkLayout());
        // Hands over the field's own tags in the first round; after that the list is empty. They
        // go in before those of next, so the names of the last field end up in front.
        tags.add(std::exchange(field.tags, {}), InkRange(), tree);
        tags.add(next.tags(), next.topLevelSegment().inkRange(), tree);
    }
    // After the last graft ink may still be waiting, and without this call it would be missing
    // from the tree.
    tree.completed();
    field.tags = tags.united();
}

}  // namespace

InkField InkField::fromSegment(const Segment& segment) {
    Segment root = segment;
    Candidate::Type type = root.selectedCandidate().type();
    while (!standsAtTheTop(type)) {
        root = root.promoted();
        // Here below is the kind before the promotion and type the one after it. If they are
        // equal, promoting further could go on without end.
        const Candidate::Type below = std::exchange(type, root.selectedCandidate().type());
        if (type == below)
            break;  // a kind that nothing wraps
    }
    InkField field;
    field.setTopLevelSegment(root);
    return field;
}

InkField InkField::fromCandidate(const Candidate& candidate) {
    return candidate.isEmpty() ? InkField() : fromSegment(Segment::fromCandidate(candidate));
}

InkField InkField::fromWordSegmentList(nivu::List<Segment> words) {
    Candidate text;
    if (!words.isEmpty())
        text.setSegments(std::move(words));
    // A first word without characters would make the whole list read as one word.
    if (std::ranges::any_of(text.segments(), [](const Segment& word) {
            // A single part read as a word is enough; otherwise the type of the candidate is left
            // alone.
            return word.selectedCandidate().type() == Candidate::Word;
        }))
        text.setType(Candidate::Sentence);
    return fromCandidate(text);
}

InkField InkField::fromLabel(const nivu::String& label, Candidate::Type type,
                             Candidate::Flags flags) {
    return label.isEmpty() ? InkField() : fromSegment(Segment::fromLabel(label, type, flags));
}

InkField InkField::grafted(const nivu::List<InkField>& fields, Candidate::Type level) {
    if (fields.isEmpty())
        return InkField();
    InkField result = fields.first();
    if (fields.size() > 1) {
        // Until here the result shares its data with the first field of the caller's list, which
        // graftAll would otherwise change too.
        result.detach();
        graftAll(*result.data, std::span(fields.vector()).subspan(1), level);
    }
    InkDebug(nivu::Log::InkFields) << "Ink : Grafting:";
    for (const InkField& field : fields)
        InkDebug(nivu::Log::InkFields) << "Ink :  " << field;
    InkDebug(nivu::Log::InkFields) << "Ink : into:";
    InkDebug(nivu::Log::InkFields) << "Ink :  " << result;
    InkDebug(nivu::Log::InkFields) << "Ink :  " << result.selectedLabel();
    return result;
}

Segment InkField::topLevelSegment() const {
    return data->topLevelSegment;
}

nivu::List<InkItem> InkField::pendingStrokes() const {
    return data->pendingStrokes;
}

nivu::Transform InkField::transform() const {
    return data->transform;
}

nivu::List<InkTag> InkField::tags() const {
    return data->tags;
}

// A name without a tag gives an empty range, so taggedWith can unite with the result unchecked.
InkRange InkField::tagRange(InkTag::Name name) const {
    for (const InkTag& tag : data->tags)
        if (tag.name() == name)
            return tag.range();
    return InkRange();
}

InkLayout InkField::inkLayout() const {
    return data->inkLayout;
}

nivu::List<Segment> InkField::segments(Candidate::Type type) const {
    return data->topLevelSegment.segmentsOfType(type);
}

bool InkField::isEmpty() const {
    return data->topLevelSegment.isEmpty() && data->pendingStrokes.isEmpty();
}

nivu::String InkField::selectedLabel() const {
    return data->topLevelSegment.selectedCandidate().label();
}

nivu::List<InkItem> InkField::items() const {
    nivu::List<InkItem> items = data->topLevelSegment.items();
    items.extend(data->pendingStrokes);
    return items;
}

// Looks through the tree only; pending strokes are not searched.
nivu::List<InkItem> InkField::getGuideBoxes() const {
    nivu::List<InkItem> boxes;
    for (const InkItem& item : data->topLevelSegment.items())
        if (item.is(InkItem::GuideBox))
            boxes.append(item);
    return boxes;
}

InkRange InkField::getCircledCharactersRange() const {
    InkRange range;
    const nivu::String label = selectedLabel();
    if (!label.contains(nivu::Char::CircledCharacter))
        return range;
    const nivu::List<Segment> segments = this->segments(Candidate::Char);
    const auto labelOf = [](const Segment& segment) { return segment.selectedCandidate().label(); };
    // Typed text is one segment, however long: places in the label say nothing then.
    if (std::ranges::any_of(segments, [&](const Segment& s) { return labelOf(s).length() != 1; })) {
        // A segment counts as a whole: one circled character in its label brings in all of its
        // ink.
        for (const Segment& segment : segments)
            if (labelOf(segment).contains(nivu::Char::CircledCharacter))
                range.append(segment.inkRange());
        return range;
    }
    // A label may be longer than the list of what it stands on.
    const nivu::List<nivu::Char> characters = label.characters();
    // With 5 characters on 4 segments, places 0 to 3 are compared and the fifth character is
    // passed over, as there is no segment for it.
    const int count = std::min(characters.size(), segments.size());
    for (int i = 0; i < count; ++i)
        if (characters[i].isCircledCharacter())
            range.append(segments[i].inkRange());
    return range;
}

nivu::List<Segment> InkField::extractCharacters(Segment word) const {
    nivu::List<Segment> characters;
    const Candidate reading = word.selectedCandidate();
    // Goes one level down the selected reading; a part of another kind is skipped, not opened.
    for (const Segment& character : reading.segments())
        if (character.is(InkItem::Stroke) || character.is(InkItem::CharBox))
            characters.append(character);
    return characters;
}

// Does not touch the tags. Where they have to fit the new ink, replaceTree is the way to set the
// tree.
void InkField::setTopLevelSegment(const Segment& segment) {
    detach();
    data->topLevelSegment = segment;
}

void InkField::setPendingStrokes(const nivu::List<InkItem>& strokes) {
    detach();
    data->pendingStrokes = strokes;
}

// Only records the transform; the ink stays where it is. Moving the ink is the work of mapped,
// which in turn keeps the recorded transform.
void InkField::setTransform(const nivu::Transform& transform) {
    detach();
    data->transform = transform;
}

void InkField::setInkLayout(const InkLayout& layout) {
    detach();
    data->inkLayout = layout;
}

void InkField::setTag(InkTag tag) {
    detach();
    // The tree has to be in place by now: in a field without recognised ink every tag is cut down
    // to nothing.
    tag.setRange(tag.range().intersected(data->topLevelSegment.inkRange()));
    nivu::List<InkTag>& tags = data->tags;
    // Ends at the size of the list when the name is new. A known name keeps its place and has its
    // range replaced, which leaves one tag per name.
    int position = 0;
    while (position < tags.size() && tags[position].name() != tag.name())
        ++position;
    if (tag.range().isEmpty())
        tags.remove(position);
    else if (position < tags.size())
        tags[position] = tag;
    else
        tags.append(tag);
}

InkField InkField::taggedWith(const InkTag& tag, bool unite) const {
    InkField tagged(*this);
    // The old range is added beforehand because setTag replaces what the name covers.
    tagged.setTag(unite ? InkTag(tag.name(), tag.range().united(tagRange(tag.name()))) : tag);
    return tagged;
}

void InkField::remove(const InkRange& range) {
    InkField removed;
    InkField rest;
    split(range, removed, rest);
    *this = rest;
}

InkField InkField::withWords(const nivu::List<Segment>& words) const {
    InkField field(*this);
    // Only the tree of the new field is used. Pending strokes, transform and layout remain those
    // of this field, and its tags are cut to the ink of the words.
    field.replaceTree(fromWordSegmentList(words).topLevelSegment());
    return field;
}

void InkField::split(const InkRange& range, InkField& inside, InkField& outside) const {
    Segment insideTree;
    Segment outsideTree;
    data->topLevelSegment.split(range, insideTree, outsideTree);
    const InkField source(*this);  // this field may be one of the two to be written
    outside = source;
    // Both sides start with all tags and cut them to their own ink, so a tag that crosses the
    // border appears on both.
    outside.replaceTree(outsideTree);
    // The strokes stay with the inside alone, which keeps those of the source; otherwise they
    // would be in both fields.
    outside.setPendingStrokes(nivu::List<InkItem>());
    inside = source;
    inside.replaceTree(insideTree);
}

InkField InkField::mapped(const nivu::Transform& transform) const {
    if (transform.isIdentity())
        return *this;
    InkField field;
    nivu::List<InkItem> mappedItems;
    // Comes before the tags for two reasons: they are mapped with the items gathered here, and
    // setTag cuts them to the tree that is set.
    field.setTopLevelSegment(data->topLevelSegment.mapped(transform, mappedItems));
    nivu::List<InkItem> strokes;
    for (const InkItem& stroke : data->pendingStrokes)
        strokes.append(stroke.mapped(transform));
    field.setPendingStrokes(strokes);
    field.setTransform(data->transform);
    for (const InkTag& tag : data->tags)
        field.setTag(tag.mapped(transform, mappedItems));
    field.setInkLayout(mappedLayout(data->inkLayout, transform));
    return field;
}

InkField InkField::grafted(const InkField& other, Candidate::Type level) const {
    InkField field(*this);
    field.graft(other, level);
    return field;
}

void InkField::graft(const InkField& other, Candidate::Type level) {
    const InkField next = other;  // may be this one
    // When a field is grafted onto itself, next shares this data until the detach parts the two.
    detach();
    graftAll(*data, {&next, 1}, level);
}

InkField InkField::simplified() const {
    InkField field(*this);
    nivu::List<InkItem> newItems;
    nivu::List<int> offsets;
    field.setTopLevelSegment(data->topLevelSegment.simplified(newItems, offsets));
    // Clears the copy only, since setTopLevelSegment has detached it. The loop below still reads
    // the old tags from this field, and what is left of them is entered anew.
    field.data->tags.clear();
    for (const InkTag& tag : data->tags)
        field.setTag(tag.simplified(newItems, offsets));
    return field;
}

InkField InkField::normalized(bool assignDiacritics) const {
    InkField field(*this);
    field.setTopLevelSegment(data->topLevelSegment.normalized(InkRange(), assignDiacritics));
    return field;
}

InkField InkField::timeShifted(long long milliseconds) const {
    InkField field(*this);
    // Has to come first: it detaches the copy, and the strokes and tags below are then changed
    // directly in its data.
    field.setTopLevelSegment(data->topLevelSegment.timeShifted(milliseconds));
    for (InkItem& stroke : field.data->pendingStrokes)
        stroke.setTimeStamp(stroke.timeStamp().shifted(milliseconds));
    field.data->tags.clear();
    // Tags move by the same time as the tree, because setTag intersects them with the shifted ink.
    for (const InkTag& tag : data->tags)
        field.setTag(tag.timeShifted(milliseconds));
    return field;
}

// Passes itself to recurseOnSelectedBranch to get down to the characters. The context carries
// nextItem from one segment to the next, so a new walk needs a context that starts at 0 again.
Segment InkField::replaceGuideBoxesFunc(int, const Segment& segment, void* context) {
    if (!context)
        nivu::reportAssertion(sourceName, 2984);
    const Candidate reading = segment.selectedCandidate();
    const bool isCharacter =
        reading.type() == Candidate::Char || reading.type() == Candidate::Terminal;
    // Below a reading without parts there is nothing to walk to, and its ink would be lost.
    if (!isCharacter && !reading.segments().isEmpty())
        return recurseOnSelectedBranch(segment, replaceGuideBoxesFunc, context);
    if (!context)
        nivu::reportAssertion(sourceName, 3000);
    auto* replacement = static_cast<ReplaceGuideBoxesContext*>(context);
    // Without replacements the segment comes back as it was. The index below relies on this, as
    // size() - 1 would be -1 for an empty list.
    if (!replacement || replacement->replacementItems.isEmpty())
        return segment;

    const nivu::List<InkItem>& items = replacement->replacementItems;
    InkRange newInk;
    InkRange otherInk;
    const InkRange ink = segment.inkRange();
    for (const ItemRange& range : ink.ranges()) {
        // Once the replacements run out, the last one is used again: with 2 items, the third guide
        // box gets min(2, 1) = 1. Ink of other kinds is kept.
        if (range.is(InkItem::GuideBox))
            newInk.append(ItemRange(items[std::min(replacement->nextItem++, items.size() - 1)]));
        else
            otherInk.append(range);
    }
    // The rebuilt segment holds the selected reading only; its other candidates are dropped.
    Segment replaced;
    replaced.append(reading);
    replaced.selectLastCandidate();
    replaced.append(newInk.united(otherInk));
    return replaced;
}

void InkField::replaceTree(const Segment& root) {
    setTopLevelSegment(root);
    // Loops over a copy of the list, because setTag overwrites or removes entries of the original
    // on the way.
    const nivu::List<InkTag> tags = data->tags;
    for (const InkTag& tag : tags)
        setTag(tag);
}

}  // namespace kx
