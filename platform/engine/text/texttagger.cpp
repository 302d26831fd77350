/*
 * Tags the writing in a text input: one tag for each line, and a pair of tags for each stroke that
 * crosses out earlier writing on its line. For each unit, recognize() splits the components into
 * lines, adds the line tags, and then keeps those tags from erasuresIn whose kind has a
 * sensitivity above zero. The finished vector replaces the shared `tags`, while lists and
 * iterators made earlier hold on to the one they were given. The tables at the end connect all
 * this to the engine's interfaces.
 */
#include <array>
#include <memory>

#include "module.h"
#include "recognizer.h"
#include "resource.h"
#include "text/textlines.h"

namespace kelantor {

namespace {

/// What a tag says of its range.
enum TagKind : int32_t { textLine = 0, erasure = 3, erasedText = 4, tagKindCount = 12 };

struct Tag {
    int32_t kind;
    std::vector<_kxRangeElement> range;
};

using Tags = std::shared_ptr<const std::vector<Tag>>;

class TextTagIterator : public Iterator {
public:
    explicit TextTagIterator(Tags tags) : Iterator(type::textTagIterator), tags(std::move(tags)) {}

    int32_t kind() { return (*tags)[current()].kind; }
    void inputRange(_kxInputRange* range) { giveRange(range, (*tags)[current()].range); }

private:
    size_t size() const override { return tags->size(); }

    const Tags tags;
};

class TextTagList : public Object {
public:
    explicit TextTagList(Tags tags) : Object(type::textTagList), tags(std::move(tags)) {}

    Ref<TextTagIterator> iterator() { return make<TextTagIterator>(tags); }

private:
    const Tags tags;
};

/// Whether a stroke is drawn as one that crosses text out: a long line or a zigzag.
bool isErasing(const TextComponent& component, float letterHeight) {
    if (component.kind != TextComponent::stroke || component.box.width() < 1.5F * letterHeight)
        return false;
    // A box 50 wide is a line when it is less than 10 high. A zigzag is higher but has a long
    // path: with a box size of 50, it must be longer than 250.
    const bool isLine = component.box.height() < 0.2F * component.box.width();
    return isLine || lengthOf(component.points) > 5 * component.box.size();
}

/// Whether the stroke goes through the middle of a letter.
bool isCrossing(const Box& stroke, const Box& letter) {
    // Leaves the middle half of the letter. For one from 0 to 20 the margin is 5, so the stroke
    // must reach below 5 and begin above 15; an underline from 18 to 19 does not count.
    const float margin = letter.height() / 4;
    return letter.top + margin < stroke.bottom && letter.bottom - margin > stroke.top;
}

/// A tag for each stroke that crosses out what was written before it, and one for the text below.
std::vector<Tag> erasuresIn(const TextUnit& unit, size_t unitIndex, const LineComponents& line) {
    constexpr size_t most = 32;  // are looked at, so that a page of scribbles takes no time
    std::vector<Box> boxes;
    for (const size_t i : line)
        boxes.push_back(unit.components[i].box);
    const float height = letterHeight(boxes);
    std::vector<Tag> tags;
    size_t count = 0;
    // Goes from the latest stroke back, so when the limit is reached it is the earliest ones that
    // are not looked at. The decrement sits in the condition because an unsigned k cannot drop
    // below 0.
    for (size_t k = line.size(); k-- > 0 && count < most;) {
        if (!isErasing(unit.components[line[k]], height))
            continue;
        // Counts each stroke of erasing shape, whether or not it crosses something, because the
        // limit is there to bound the passes of the loop below.
        ++count;
        std::vector<size_t> erased;
        bool isCrossed = false;
        // Stops before k: what was written after the stroke, perhaps on top of it, is not erased
        // by it.
        for (size_t i = 0; i < k; ++i) {
            const float x = boxes[i].center().x;
            if (boxes[i].isEmpty() || x < boxes[k].left || x > boxes[k].right)
                continue;
            erased.push_back(line[i]);
            // Small marks are erased along with the letters but cannot prove a crossing by
            // themselves: with letters 20 high, something more than 10 high has to be crossed.
            isCrossed |= boxes[i].height() > height / 2 && isCrossing(boxes[k], boxes[i]);
        }
        if (!isCrossed)
            continue;
        tags.push_back({erasedText, rangeOf(unit, unitIndex, erased)});
        // The span views the one index inside `line`, so no vector is built for it.
        tags.push_back({erasure, rangeOf(unit, unitIndex, {&line[k], 1})});
    }
    return tags;
}

class TextTagger : public Recognizer {
public:
    // All kinds start at 1, so erasures are tagged until a caller turns them off.
    TextTagger() : Recognizer(type::textTagger) { sensitivities.fill(1); }

    void setSensitivity(int32_t kind, float sensitivity);
    Ref<TextTagList> tagList() { return make<TextTagList>(tags); }

protected:
    bool isUseful(const Object& object) const override {
        return dynamic_cast<const Alphabet*>(&object) ||
               dynamic_cast<const SubsetKnowledge*>(&object);
    }
    bool isSource(const Object& object) const override {
        return dynamic_cast<const TextInput*>(&object);
    }
    void recognize(Progress& progress) override;
    void forgetResult() override { tags = std::make_shared<std::vector<Tag>>(); }

private:
    std::array<float, tagKindCount> sensitivities;  ///< of each kind; 0: never found
    Tags tags = std::make_shared<std::vector<Tag>>();
};

void TextTagger::setSensitivity(int32_t kind, float sensitivity) {
    if (kind < 0 || kind >= tagKindCount)
        throw Failure{error::indexOutOfBounds};
    sensitivities[kind] = sensitivity;
}

// Collects into a local vector, so that an exception on the way leaves the previous tags in place.
void TextTagger::recognize(Progress& progress) {
    std::vector<Tag> found;
    const auto& units = sourceAs<TextInput>().units();
    for (size_t i = 0; i < units.size(); ++i) {
        std::vector<LineComponents> lines = linesOf(units[i]);
        for (LineComponents& line : lines) {
            // A line break stands between lines and belongs to neither.
            std::erase_if(line, [&](size_t k) { return isLineBreak(units[i].components[k]); });
            if (!line.empty())
                found.push_back({textLine, rangeOf(units[i], i, line)});
        }
        // A second loop, so that all line tags of a unit come before its erasure tags.
        for (const LineComponents& line : lines) {
            for (Tag& tag : erasuresIn(units[i], i, line)) {
                if (sensitivities[tag.kind] > 0)
                    found.push_back(std::move(tag));
            }
        }
        // With four units this reports 30, 50, 70 and 90. The division cannot be by zero, as the
        // loop does not run without units.
        progress.report(static_cast<uint32_t>(10 + 80 * (i + 1) / units.size()));
    }
    tags = std::make_shared<std::vector<Tag>>(std::move(found));
}

}  // namespace

constexpr TypeEntry types[] = {
    {.number = type::textTagger, .create = create<TextTagger>},
};

constexpr engineapi::TextTaggerInterface textTaggerInterface = {
    .setSensitivity = operation<&TextTagger::setSensitivity>,
    .tags = operation<&TextTagger::tagList>,
};

constexpr engineapi::TextTagListInterface textTagListInterface = {
    .iterator = operation<&TextTagList::iterator>,
};

constexpr engineapi::TextTagIteratorInterface textTagIteratorInterface = {
    .isAtEnd = operation<&TextTagIterator::isAtEnd, true>,
    .next = operation<&TextTagIterator::next>,
    .kind = operation<&TextTagIterator::kind, -1>,
    .inputRange = operation<&TextTagIterator::inputRange>,
};

constexpr InterfaceEntry interfaces[] = {
    interfaceOf<TextTagger>(textTaggerInterface),
    interfaceOf<TextTagList>(textTagListInterface),
    interfaceOf<TextTagIterator>(textTagIteratorInterface),
};

extern const Module textTaggerModule;
const Module textTaggerModule = {types, interfaces};

}  // namespace kelantor
