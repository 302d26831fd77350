#include <chrono>

#include "engine.h"
#include "support/pen.h"

using namespace engineapi;
using support::PenBox;
using support::PenInk;
using support::PenStroke;
using support::Writer;

namespace {

struct Candidate;

struct Segment {
    std::vector<_kxRangeElement> range;
    std::vector<Candidate> candidates;
    int32_t selected = 0;

    const Candidate& best() const { return candidates.at(selected); }
};

struct Candidate {
    std::string label;
    float score = 0;
    std::vector<Segment> segments = {};
};

/// A recogniser with one alphabet and its input, in which a unit for text is open.
struct TextRecognition : EngineTest {
    TextRecognition() { use("en_US-ak-cur"); }
    ~TextRecognition() override {
        for (const Reference object : {recognizer, tagger, input, alphabet})
            release(object);
    }

    void use(const std::string& name) {
        const auto& attachment = table<AttachmentInterface>();
        if (alphabet) {
            attachment.detach(engine, recognizer, alphabet);
            attachment.detach(engine, tagger, alphabet);
            release(alphabet);
        }
        alphabet = loadResource(name);
        EXPECT_TRUE(attachment.attach(engine, recognizer, alphabet));
        EXPECT_TRUE(attachment.attach(engine, tagger, alphabet));
        begin();
    }

    void begin(uint32_t unit = unit::text) {
        EXPECT_TRUE(strokes.clear(engine, input, nullptr));
        EXPECT_TRUE(strokes.startUnit(engine, input, unit));
    }

    void add(const PenStroke& stroke) {
        constexpr int32_t stride = sizeof stroke[0];
        EXPECT_TRUE(strokes.addStroke(engine, input, &stroke.data()->x, stride, &stroke.data()->y,
                                      stride, static_cast<int32_t>(stroke.size())));
    }
    void add(const PenInk& ink) {
        for (const PenStroke& stroke : ink)
            add(stroke);
    }

    bool run(Reference target, kxProgressCallback* progress = nullptr, void* user = nullptr) {
        EXPECT_TRUE(table<SourceInterface>().setSource(engine, target, input));
        return table<RunInterface>().run(engine, target, progress, user);
    }

    Candidate read() {
        EXPECT_TRUE(run(recognizer)) << std::hex << error();
        const Reference result = table<TextRecognizerInterface>().result(engine, recognizer);
        const Reference texts = table<TextResultInterface>().candidates(engine, result);
        release(result);
        std::vector<Candidate> found = candidates(texts);
        return found.empty() ? Candidate() : found.front();
    }

    std::string read(const PenInk& ink) {
        begin();
        add(ink);
        return read().label;
    }

    std::vector<Candidate> candidates(Reference iterator) {
        const auto& operations = table<CandidateIteratorInterface>();
        std::vector<Candidate> found;
        for (; !operations.isAtEnd(engine, iterator); operations.next(engine, iterator)) {
            found.push_back({text([&](_kxString* label) {
                                 return operations.label(engine, iterator, nullptr, label);
                             }),
                             operations.recognitionScore(engine, iterator),
                             segments(operations.segments(engine, iterator))});
        }
        release(iterator);
        return found;
    }

    std::vector<Segment> segments(Reference iterator) {
        const auto& operations = table<SegmentIteratorInterface>();
        std::vector<Segment> found;
        for (; !operations.isAtEnd(engine, iterator); operations.next(engine, iterator)) {
            _kxInputRange range = {};
            EXPECT_TRUE(operations.inputRange(engine, iterator, &range));
            std::vector<_kxRangeElement> elements(range.count);
            range.elements = elements.data();
            EXPECT_TRUE(operations.inputRange(engine, iterator, &range));
            found.push_back({std::move(elements),
                             candidates(operations.candidates(engine, iterator)),
                             operations.selectedCandidate(engine, iterator)});
        }
        release(iterator);
        return found;
    }

    const TextInputInterface& strokes = table<TextInputInterface>();
    const Reference recognizer = create(type::textRecognizer);
    const Reference tagger = create(type::textTagger);
    const Reference input = create(type::textInput);
    Reference alphabet = nullptr;
};

}  // namespace

TEST_F(TextRecognition, ReadsWhatThePenWrites) {
    const struct {
        const char *alphabet, *text;
    } cases[] = {
        {"en_US-ak-cur", "hello world"},
        {"en_US-ak-cur", "The quick brown fox jumps over a lazy dog"},
        {"en_US-ak-cur", "first line\nsecond one\nand a third"},
    };
    for (const auto& c : cases) {
        use(c.alphabet);
        Writer pen({.alphabet = c.alphabet});
        EXPECT_EQ(read(pen.write(c.text)), c.text);
    }
}
