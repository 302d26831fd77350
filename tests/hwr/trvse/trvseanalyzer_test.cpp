/*
 * Tests how an analyzer sorts the strokes of a field into text and kinds of drawing, and what it
 * hands to the engine for that. InkAnalyzer owns an initialised analyzer with its resource
 * attached and keeps the ranges of the last analysis beside the returned tags. Some tests run the
 * real engine; others put a ScriptedEngine in front of it, which records where each stroke starts
 * and answers with fixed tags. The remaining ones cancel from the progress callback or leave the
 * engine out.
 */
#include "hwr/trvse/trvseanalyzer.h"

#include "ink/inkdump.h"
#include "support/enginehook.h"
#include "support/inkbuilders.h"
#include "support/recognizertest.h"

using engineapi::AnalyzerInputInterface;
using engineapi::Reference;
using kx::Analyzer;
using kx::InkField;
using kx::InkItem;
using kx::InkRange;
using kx::Segment;
using support::boxedWord;
using support::Writer;

namespace {

struct InkAnalyzer : support::SharedEngineTest {
    InkAnalyzer() {
        EXPECT_TRUE(analyzer->init());
        attachTo(*analyzer, "analyzer");
    }

    using Tags = nivu::List<Analyzer::AnalyzerTagName>;

    // Tags come back by value, while the matching ranges stay in the member, index by index, until
    // the next call.
    Tags analyze(const InkField& field) {
        Tags tags;
        ranges.clear();
        analyzer->analyze(field, tags, ranges);
        EXPECT_EQ(tags.size(), ranges.size());
        return tags;
    }

    const std::unique_ptr<Analyzer> analyzer{kx::engineFactory.engine()->createAnalyzer()};
    nivu::List<InkRange> ranges;
};

InkField fieldOf(const std::vector<Segment>& words) {
    kx::Candidate sentence;
    for (const Segment& word : words)
        sentence.append(word);
    InkField field;
    field.setTopLevelSegment(Segment::fromCandidate(sentence));
    return field;
}

/// Answers for the engine, and the places where the strokes begin that it gets.
class ScriptedEngine {
public:
    // The replacements are lambdas without captures, so what they share has to be static. Only
    // starts is reset here; tag, surplus and confidence keep what a test last gave them.
    explicit ScriptedEngine(Reference engine) {
        starts.clear();
        auto& input = hook.operations<AnalyzerInputInterface>(engine);
        input.addStroke = [](Reference, Reference, const float* x, int32_t, const float*, int32_t,
                             int32_t) {
            starts.append(static_cast<int>(*x));
            return true;
        };
        input.resultCount = [](Reference, Reference) { return starts.size() + surplus; };
        input.tag = [](Reference, Reference, int32_t) { return tag; };
        input.confidence = [](Reference, Reference, int32_t) { return confidence; };
    }

    static inline nivu::List<int> starts;
    static inline int32_t tag = 1, surplus = 0;
    static inline float confidence = 1;

private:
    support::EngineHook hook;
};

}  // namespace

TEST_F(InkAnalyzer, TellsTextFromDrawings) {
    Writer writer;
    const support::PenInk text = writer.write("hello ink on paper");
    nivu::List<InkItem> items = support::strokes(text);
    Tags expected(std::vector(text.size(), Analyzer::Text));
    items.extend(support::strokes({writer.underline(text), writer.circle(text)}));
    expected.extend({Analyzer::Underline, Analyzer::Shape});
    const InkField recognized = InkField::fromItemList(items);
    // The same strokes once as recognized items and once as pending ones; both must give equal
    // tags, one per stroke.
    InkField pending;
    pending.setPendingStrokes(items);
    for (const InkField& field : {recognized, pending}) {
        EXPECT_EQ(analyze(field), expected);
        for (int i = 0; i < ranges.size(); ++i)
            EXPECT_EQ(ranges[i], InkRange(items[i]));
    }
    EXPECT_EQ(analyze(InkField()), Tags());
}

TEST_F(InkAnalyzer, SendsStrokesInTimeOrderBetweenBoxesInReadingOrder) {
    support::Pen pen;
    const Segment ab = pen.word("ab"), cd = pen.word("cd");  // at 0, 10 and 20, 30
    const Segment boxes = boxedWord("xy", 100, 0);           // at 100 and 120
    const Segment hebrew = boxedWord("שמ", 200, 0);
    const ScriptedEngine engine(this->engine());
    // Without boxes, cd before ab is still sent as 0, 10, 20, 30. Boxes fix the reading order
    // around them, so cd then goes first and ab last. The strokes of boxed characters start 12 to
    // the right of their box: 112 for the one at 100.
    const struct {
        const char* what;
        InkField field;
        nivu::List<int> starts;
    } cases[] = {
        {"strokes in the order of time", fieldOf({cd, ab}), {0, 10, 20, 30}},
        {"but not past a box", fieldOf({cd, boxes, ab}), {20, 30, 112, 132, 0, 10}},
        {"from right to left", fieldOf({hebrew}), {232, 212}},
    };
    for (const auto& c : cases) {
        analyze(c.field);
        EXPECT_EQ(std::exchange(ScriptedEngine::starts, {}), c.starts) << c.what;
    }
}

TEST_F(InkAnalyzer, SendsWhatThereIsOfAStroke) {
    const InkItem stroke = support::straightStroke(10);
    const auto piece = [&](int first, int last) {
        Segment character = Segment::fromLabel("a");
        character.setInkRange(kx::ItemRange(stroke, {first, last}));
        return character.promoted();
    };
    const ScriptedEngine engine(this->engine());
    // Points 0 to 4 and 5 to 9 adjoin and merge into the whole stroke; without points 4 and 5 the
    // second call has to keep two pieces.
    analyze(fieldOf({piece(0, 4), piece(5, 9)}));
    EXPECT_EQ(ranges, nivu::List<InkRange>{stroke}) << "two characters in one stroke";
    analyze(fieldOf({piece(0, 3), piece(6, 9)}));
    EXPECT_EQ(ranges,
              (nivu::List<InkRange>{kx::ItemRange(stroke, {0, 3}), kx::ItemRange(stroke, {6, 9})}));
}

TEST_F(InkAnalyzer, BelievesTheEngineWhenItIsSureAndNeverThatBoxesAreNoText) {
    const Segment word = support::Pen().word("a"), boxes = boxedWord("xy", 100, 0);
    const InkField field = fieldOf({word, boxes});
    const InkRange stroke = word.inkRange(), characters = boxes.inkRange();
    const ScriptedEngine engine(this->engine());
    // Code 2 counts from a confidence of 0.8 on; at 0.79 the strokes stay text.
    const struct {
        int32_t code;
        float confidence;
        Analyzer::AnalyzerTagName tag;
    } cases[] = {
        {1, 0, Analyzer::Text},       {2, 1, Analyzer::NonText},   {2, 0.79f, Analyzer::Text},
        {2, 0.8f, Analyzer::NonText}, {3, 1, Analyzer::Underline}, {4, 1, Analyzer::TableLine},
        {5, 1, Analyzer::Shape},      {6, 1, Analyzer::NoTag},     {-1, 1, Analyzer::NoTag},
    };
    for (const auto& c : cases) {
        ScriptedEngine::tag = c.code;
        ScriptedEngine::confidence = c.confidence;
        // Three strokes are sent, one for the word and one for each box, and the engine claims
        // eight results; the five surplus ones must not show up.
        ScriptedEngine::surplus = 5;
        ScriptedEngine::starts.clear();
        if (c.tag == Analyzer::Text) {
            EXPECT_EQ(analyze(field), Tags(std::vector(3, c.tag))) << c.code;
            continue;
        }
        // The boxed strokes keep their places with empty ranges, and a fourth entry returns both
        // characters as text.
        EXPECT_EQ(analyze(field), (Tags{c.tag, c.tag, c.tag, Analyzer::Text})) << c.code;
        EXPECT_EQ(ranges, (nivu::List<InkRange>{stroke, {}, {}, characters})) << c.code;
    }
}

TEST_F(InkAnalyzer, StopsAtAnyReport) {
    const Segment boxes = boxedWord("x", 100, 0);
    const InkField field = fieldOf({support::Pen().word("a"), boxes});
    struct Stop {
        Analyzer* analyzer;
        int at, reports;
    };
    Stop stop = {analyzer.get(), 0, 0};
    analyzer->setProgressCallback(
        [](int, int, void* user) {
            auto& stop = *static_cast<Stop*>(user);
            // Compares the number of earlier reports, so at = 0 cancels during the first one.
            if (stop.reports++ == stop.at)
                stop.analyzer->cancel();
        },
        &stop);
    for (; stop.at < 3; ++stop.at) {
        stop.reports = 0;
        // A cancelled run still gives the box as text and drops the pen stroke; the count of
        // reports shows that none follows the cancel.
        EXPECT_EQ(analyze(field), Tags{Analyzer::Text}) << stop.at;
        EXPECT_EQ(ranges, nivu::List<InkRange>{boxes.inkRange()});
        EXPECT_EQ(stop.reports, stop.at + 1);
    }
    analyzer->setProgressCallback(nullptr, nullptr);
    // Without a run in progress, cancel() leaves no mark on the next one.
    analyzer->cancel();
    EXPECT_EQ(analyze(field).size(), 2) << "a run that begins later";
}

TEST_F(InkAnalyzer, IsNothingWithoutAnEngine) {
    kx::TRVSEAnalyzer orphan(nullptr);
    EXPECT_FALSE(orphan.init());
    Tags tags;
    orphan.attachResource(nullptr);
    orphan.analyze(support::field("ink"), tags, ranges);
    EXPECT_EQ(tags, Tags());
}
