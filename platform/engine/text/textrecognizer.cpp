/*
 * Offers text recognition to the engine's callers as objects: a recogniser that runs recognizeText
 * on its source, a result object, and two iterators that walk the result. The result is a tree in
 * which candidates hold segments and segments hold candidates, so the two iterators hand over to
 * each other on the way down. Whatever is taken from a result shares ownership of it, and a new
 * run puts another result in place instead of changing the old one. The tables at the end bind
 * interface entries to these methods and gather them in the module.
 */
#include "text/textrecognizer.h"

#include "module.h"

namespace kelantor {

namespace {

/// It only holds its settings: what it could add, the alphabet's few words don't need.
class PrefixPredictor : public Object {
public:
    PrefixPredictor() : Object(type::prefixPredictor) {}

    // Either property is read as a uint32_t and the value dropped, so setting it changes nothing
    // in the object. Other numbers fail with noSuchProperty.
    void setProperty(int32_t property, const void* value, size_t size) override {
        if (property != property::predictorWordListSize &&
            property != property::predictorCompletionLength)
            throw Failure{error::noSuchProperty};
        valueOf<uint32_t>(value, size);
    }
};

using Candidates = std::shared_ptr<const std::vector<TextCandidate>>;
using Segments = std::shared_ptr<const std::vector<TextSegment>>;

// Needed ahead of SegmentIterator because the two iterators return each other.
class CandidateIterator;

class SegmentIterator : public Iterator {
public:
    explicit SegmentIterator(Segments segments)
        : Iterator(type::segmentIterator), segments(std::move(segments)) {}

    void inputRange(_kxInputRange* range) { giveRange(range, segment().range); }
    int32_t selectedCandidate() { return segment().selected; }
    Ref<CandidateIterator> candidates();

private:
    size_t size() const override { return segments->size(); }
    // The subscript checks no bounds itself, so current() has to give an index below size().
    const TextSegment& segment() const { return (*segments)[current()]; }

    const Segments segments;
};

class CandidateIterator : public Iterator {
public:
    explicit CandidateIterator(Candidates candidates)
        : Iterator(type::candidateIterator), candidates(std::move(candidates)) {}

    void label(Reference charset, _kxString* text) { giveText(charset, text, candidate().label); }
    float recognitionScore() { return candidate().recognitionScore; }
    float resemblanceScore() { return candidate().resemblanceScore; }
    int32_t flags() { return 0; }
    Ref<SegmentIterator> segments() {
        // The aliasing constructor of shared_ptr: the pointer leads to the segments inside this
        // candidate but shares ownership with `candidates`, and so keeps the whole TextResult
        // alive. Nothing of the tree is copied, and the new iterator may outlive this one.
        return make<SegmentIterator>(Segments(candidates, &candidate().segments));
    }

private:
    size_t size() const override { return candidates->size(); }
    const TextCandidate& candidate() const { return (*candidates)[current()]; }

    const Candidates candidates;
};

// Stands after CandidateIterator because make needs the complete class. It aliases in the same way
// as CandidateIterator::segments(), so going from a text to its words, their candidates and their
// characters still holds one and the same result.
Ref<CandidateIterator> SegmentIterator::candidates() {
    return make<CandidateIterator>(Candidates(segments, &segment().candidates));
}

/// What iterators still need when the recogniser has a new result.
using SharedResult = std::shared_ptr<const TextResult>;

class TextResultObject : public Object {
public:
    explicit TextResultObject(SharedResult result)
        : Object(type::textResult), result(std::move(result)) {}

    Ref<CandidateIterator> candidates() {
        return make<CandidateIterator>(Candidates(result, &result->texts));
    }

private:
    const SharedResult result;
};

// Keeps the settings and the latest result. `result` is never null: it starts as an empty
// TextResult and is only ever replaced by another one, so lineCount() and resultObject() also work
// before the first run.
class TextRecognizer : public Recognizer {
public:
    TextRecognizer() : Recognizer(type::textRecognizer) {}

    void setProperty(int32_t property, const void* value, size_t size) override;

    Ref<TextResultObject> resultObject() { return make<TextResultObject>(result); }
    int32_t lineCount() { return static_cast<int32_t>(result->lines.size()); }
    // The index is checked before the pointer, so a call with both wrong fails with
    // indexOutOfBounds. While the result is empty, lineCount() is 0 and no index passes.
    void line(int32_t index, _kxTextLine* line) {
        if (index < 0 || index >= lineCount())
            throw Failure{error::indexOutOfBounds};
        if (!line)
            throw Failure{error::invalidArgument};
        *line = result->lines[index];
    }

protected:
    // The casts are on pointers, so an object of another type gives null, and thus false, instead
    // of an exception.
    bool isUseful(const Object& object) const override {
        return dynamic_cast<const Alphabet*>(&object) || dynamic_cast<const Lexicon*>(&object) ||
               dynamic_cast<const SubsetKnowledge*>(&object) ||
               dynamic_cast<const PrefixPredictor*>(&object);
    }
    bool isSource(const Object& object) const override {
        return dynamic_cast<const TextInput*>(&object);
    }
    // Passes itself as the target whose attached knowledge recognizeText searches. The assignment
    // comes after recognizeText has returned, so a failure there, such as a missing alphabet,
    // leaves `result` as it was.
    void recognize(Progress& progress) override {
        result = std::make_shared<TextResult>(
            recognizeText(sourceAs<TextInput>(), *this, settings, progress));
    }
    // Takes a new empty result rather than clearing the old one, which result objects and
    // iterators may still be reading.
    void forgetResult() override { result = std::make_shared<TextResult>(); }

private:
    TextSettings settings;
    SharedResult result = std::make_shared<TextResult>();
};

// Changes only the settings, which recognize() hands over when it runs; a result that is already
// there stays as it is.
void TextRecognizer::setProperty(int32_t property, const void* value, size_t size) {
    switch (property) {
        case property::characterListSize:
            settings.characterListSize = valueOf<uint32_t>(value, size);
            break;
        case property::wordListSize:
            settings.wordListSize = valueOf<uint32_t>(value, size);
            break;
        case property::textListSize:
            settings.textListSize = valueOf<uint32_t>(value, size);
            break;
        // The rest would tune what template matching does not have.
        case property::speedQualityCompromise:
        case property::partialResult:
        case property::forceLineBreaks:
        case property::smartGuideLines:
        case property::noHyphenatedBreaks:
        case property::noInterleavedCharacters:
            // Read as one byte and dropped, so these properties are accepted without effect.
            valueOf<uint8_t>(value, size);
            break;
        // Apart from the others because its value is a float and not a byte.
        case property::symbolWeight:
            valueOf<float>(value, size);
            break;
        default:
            throw Failure{error::noSuchProperty};
    }
}

}  // namespace

// Results and iterators are not listed, since methods of existing objects make them. Being
// constexpr at namespace scope, the array has internal linkage, so other modules can use the same
// name for theirs.
constexpr TypeEntry types[] = {
    {.number = type::textRecognizer, .create = create<TextRecognizer>},
    {.number = type::prefixPredictor, .create = create<PrefixPredictor>},
};

constexpr engineapi::TextRecognizerInterface textRecognizerInterface = {
    .result = operation<&TextRecognizer::resultObject>,
};

constexpr engineapi::TextLinesInterface textLinesInterface = {
    .count = operation<&TextRecognizer::lineCount>,
    .line = operation<&TextRecognizer::line>,
};

constexpr engineapi::TextResultInterface textResultInterface = {
    .candidates = operation<&TextResultObject::candidates>,
};

constexpr engineapi::CandidateIteratorInterface candidateIteratorInterface = {
    .isAtEnd = operation<&CandidateIterator::isAtEnd, true>,
    .next = operation<&CandidateIterator::next>,
    .label = operation<&CandidateIterator::label>,
    .recognitionScore = operation<&CandidateIterator::recognitionScore>,
    .segments = operation<&CandidateIterator::segments>,
    .resemblanceScore = operation<&CandidateIterator::resemblanceScore>,
    .flags = operation<&CandidateIterator::flags>,
};

constexpr engineapi::SegmentIteratorInterface segmentIteratorInterface = {
    .isAtEnd = operation<&SegmentIterator::isAtEnd, true>,
    .next = operation<&SegmentIterator::next>,
    .inputRange = operation<&SegmentIterator::inputRange>,
    .selectedCandidate = operation<&SegmentIterator::selectedCandidate>,
    .candidates = operation<&SegmentIterator::candidates>,
};

// TextRecognizer appears twice because it answers to two interfaces, one for the result and one
// for the lines.
constexpr InterfaceEntry interfaces[] = {
    interfaceOf<TextRecognizer>(textRecognizerInterface),
    interfaceOf<TextRecognizer>(textLinesInterface),
    interfaceOf<TextResultObject>(textResultInterface),
    interfaceOf<CandidateIterator>(candidateIteratorInterface),
    interfaceOf<SegmentIterator>(segmentIteratorInterface),
};

// A const object at namespace scope has internal linkage by default; this declaration gives it
// external linkage, so that other files can refer to it.
extern const Module textRecognizerModule;
const Module textRecognizerModule = {types, interfaces};

}  // namespace kelantor
