/*
 * Turns recognized text into an index of words with their ink and readings, and carries that index
 * to records and back. An Indexer recognizes its text input and hands the result to the first
 * Index constructor, which keeps the words that are not blank. Index::stored writes the records
 * that load passes to the second constructor, so writer and reader must change together.
 */
#include "search/index.h"

#include "module.h"
#include "stream.h"

/// Making an index of ink.
namespace kelantor {

namespace {

constexpr uint32_t readingsPerWord = 10;

// An empty label counts as blank too. The word must have at least one candidate, since the first
// is read without asking.
bool isBlank(const TextSegment& word) {
    return word.candidates.front().label.find_first_not_of(" \n") == std::string::npos;
}

_kxRangeElement readRange(RecordReader& reader) {
    const auto position = [&reader] {
        const int32_t position = reader.integer();
        // 32767 passes and 32768 is refused, so the cast below keeps the value.
        if (position < 0 || position > std::numeric_limits<int16_t>::max())
            RecordReader::refuse();
        return static_cast<int16_t>(position);
    };
    // Braces evaluate their elements from left to right, so the six calls take the fields in the
    // order of the record.
    const _kxRangeElement range = {position(), position(), position(),
                                   position(), position(), position()};
    // A piece stays within one unit and does not run backwards, so each one counts for at least
    // one component.
    if (range.lastUnit != range.firstUnit || range.lastComponent < range.firstComponent)
        RecordReader::refuse();
    return range;
}

class Indexer : public Recognizer {
public:
    Indexer() : Recognizer(type::indexer) {}

    Ref<Index> index() { return result; }

protected:
    bool isUseful(const Object& object) const override {
        return dynamic_cast<const Alphabet*>(&object) || dynamic_cast<const Lexicon*>(&object) ||
               dynamic_cast<const SubsetKnowledge*>(&object);
    }
    bool isSource(const Object& object) const override {
        return dynamic_cast<const TextInput*>(&object);
    }
    void recognize(Progress& progress) override {
        result = make<Index>(recognizeText(sourceAs<TextInput>(), *this,
                                           {.wordListSize = readingsPerWord}, progress));
    }
    void forgetResult() override { result = nullptr; }

private:
    Ref<Index> result;
};

Ref<Object> load(int32_t, std::string, std::string_view records) {
    return make<Index>(records);
}

}  // namespace

Index::Index(const TextResult& text) : Object(type::index) {
    if (text.texts.empty())
        return;
    for (const TextSegment& word : text.texts.front().segments) {
        // Without the blanks, the words on both sides of one are neighbours, and a query of
        // several words can match across it.
        if (isBlank(word))
            continue;
        allWords.push_back({word.range});
        // The order is kept, because a search takes the first reading that matches.
        for (const TextCandidate& candidate : word.candidates)
            allWords.back().readings.push_back({candidate.label, candidate.recognitionScore});
    }
}

Index::Index(std::string_view records) : Object(type::index) {
    constexpr int32_t mostComponents = 1 << 20;  // in all words, so that no search is without end
    int32_t components = 0;
    for (RecordReader reader(records); reader.next();) {
        if (reader.kind() == "W") {
            allWords.push_back({});
        } else if (allWords.empty()) {
            // There is no word yet that this piece or reading could belong to.
            RecordReader::refuse();
        } else if (reader.kind() == "I") {
            const _kxRangeElement range = readRange(reader);
            // Both ends count: components 2 to 4 add 3. A piece adds at most 32768 and the sum is
            // checked each time, so it cannot overflow.
            components += range.lastComponent - range.firstComponent + 1;
            if (components > mostComponents)
                throw Failure{error::limitExceeded};
            allWords.back().range.push_back(range);
        } else if (reader.kind() == "C") {
            std::string label = reader.text();
            allWords.back().readings.push_back({std::move(label), reader.number()});
        } else {
            RecordReader::refuse();
        }
    }
}

std::string Index::stored() const {
    RecordWriter writer;
    for (const IndexedWord& word : allWords) {
        writer.record("W");
        for (const _kxRangeElement& element : word.range)
            writer.record("I", element.firstUnit, element.firstComponent, element.firstItem,
                          element.lastUnit, element.lastComponent, element.lastItem);
        for (const auto& [label, score] : word.readings)
            writer.record("C", label, score);
    }
    return writer.text();
}

constexpr TypeEntry types[] = {
    {.number = type::indexer, .create = create<Indexer>},
    {.number = type::index, .load = load},
};

constexpr engineapi::IndexerInterface indexerInterface = {
    .index = operation<&Indexer::index>,
};

constexpr InterfaceEntry interfaces[] = {
    interfaceOf<Indexer>(indexerInterface),
};

// A const at namespace scope is local to its file unless it is declared extern.
extern const Module indexModule;
const Module indexModule = {types, interfaces};

}  // namespace kelantor
