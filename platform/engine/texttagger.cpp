/*
 * Tags each line of writing in a text input and offers the tags through a list and its iterators.
 * recognize() turns each line that linesOf finds into one tag of kind 0, whose range covers the
 * line's components. The tags lie in a shared constant vector, which the tagger replaces as a
 * whole, while lists and iterators keep the one they were made from.
 */
#include <memory>

#include "module.h"
#include "recognizer.h"
#include "resource.h"
#include "textlines.h"

namespace kelantor {

namespace {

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

    // Each call gives a new iterator over the same vector, which may outlive both the list and the
    // tagger.
    Ref<TextTagIterator> iterator() { return make<TextTagIterator>(tags); }

private:
    const Tags tags;
};

class TextTagger : public Recognizer {
public:
    TextTagger() : Recognizer(type::textTagger) {}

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
    // Never null, so tagList() gives an empty list before the first run.
    Tags tags = std::make_shared<std::vector<Tag>>();
};

// The sensitivity has no name because it is not used. Kinds 0 to 11 are accepted; -1 and 12 fail
// with indexOutOfBounds.
void TextTagger::setSensitivity(int32_t kind, float) {
    constexpr int32_t kindCount = 12;
    if (kind < 0 || kind >= kindCount)
        throw Failure{error::indexOutOfBounds};
}

// Fills a local vector and moves it into `tags` at the end, so an exception keeps the previous
// tags.
void TextTagger::recognize(Progress& progress) {
    std::vector<Tag> found;
    const auto& units = sourceAs<TextInput>().units();
    for (size_t i = 0; i < units.size(); ++i) {
        for (const LineComponents& line : linesOf(units[i]))
            found.push_back({0, rangeOf(units[i], i, line)});
        // Multiplies before it divides, or integer division would make the share 0 until the last
        // unit. Two units report 50 and 90.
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
