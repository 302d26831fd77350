/*
 * Feeds drawn strokes to the ink analyzer and checks the tag and the confidence it gives them. The
 * fixture attaches the knowledge to the analyzer once; a test then fills the input, calls run, and
 * reads the results from the input by index, in the order in which the strokes were added.
 */
#include "engine.h"

using namespace engineapi;
using support::PenBox;
using support::PenInk;
using support::Writer;

namespace {

struct InkAnalysis : EngineTest {
    InkAnalysis() { EXPECT_TRUE(table<AttachmentInterface>().attach(engine, analyzer, knowledge)); }
    // Runs before the base destructor, which fails the test if an object is left.
    ~InkAnalysis() override {
        for (const Reference object : {analyzer, input, knowledge})
            release(object);
    }

    bool run(kxProgressCallback* progress = nullptr) {
        return table<AnalyzerInterface>().run(engine, analyzer, input, progress, nullptr);
    }

    const AnalyzerInputInterface& strokes = table<AnalyzerInputInterface>();
    const Reference input = create(type::analyzerInput);
    const Reference analyzer = create(type::analyzer);
    const Reference knowledge = loadResource("analyzer");
};

}  // namespace

TEST_F(InkAnalysis, TellsTextFromDrawings) {
    // Starts at 1; 0 is what tag answers for an index that has no stroke.
    enum { Text = 1, Drawing, Underline, TableLine, Shape };
    Writer writer({.joined = true});
    const PenInk text = writer.write("Hello ink,\n7+1=8 (fill it)\n");
    const PenBox box = text;
    const struct {
        const char* what;
        PenInk ink;
        int32_t tag;
    } cases[] = {
        {"an underline", {writer.underline(box)}, Underline},
        {"a circle", {writer.circle(box)}, Shape},
        {"a table",
         {writer.draw({0, 300, 300, 302}), writer.draw({0, 400, 300, 401}),
          writer.draw({0, 300, 1, 400}), writer.draw({300, 300, 300, 400})},
         TableLine},
        {"a slanting line", {writer.draw({0, 300, 200, 500})}, Drawing},
        {"a curve", {writer.draw({0, 300, 100, 600, 200, 300, 300, 600})}, Drawing},
    };
    for (const auto& c : cases) {
        // Emptied for each case, so that the text comes first again: with the table's four strokes
        // after n of text, indexes 0 to n - 1 are text and n to n + 3 are TableLine.
        strokes.clear(engine, input);
        addInk(&AnalyzerInputInterface::addStroke, input, text);
        addInk(&AnalyzerInputInterface::addStroke, input, c.ink);
        ASSERT_TRUE(run());
        const auto count = static_cast<int32_t>(text.size() + c.ink.size());
        EXPECT_EQ(strokes.resultCount(engine, input), count);
        for (int32_t i = 0; i < count; ++i) {
            const bool isText = i < static_cast<int32_t>(text.size());
            EXPECT_EQ(strokes.tag(engine, input, i), isText ? Text : c.tag) << c.what << i;
            EXPECT_GT(strokes.confidence(engine, input, i), isText ? 0.5F : 0.8F) << c.what << i;
        }
    }
}

TEST_F(InkAnalysis, IsLessSureOfWhatIsHardlyLargerThanLetters) {
    Writer writer;
    addInk(&AnalyzerInputInterface::addStroke, input, writer.write("ink on a page"));
    addInk(&AnalyzerInputInterface::addStroke, input, {writer.draw({0, 150, 40, 150})});
    ASSERT_TRUE(run());
    // The short line was added last, so it has the last index.
    const int32_t line = strokes.resultCount(engine, input) - 1;
    EXPECT_NE(strokes.tag(engine, input, line), 1);
    EXPECT_LT(strokes.confidence(engine, input, line), 0.8F);
}

TEST_F(InkAnalysis, GivesNothingWhenItFails) {
    EXPECT_TRUE(run()) << "no strokes";
    EXPECT_EQ(strokes.resultCount(engine, input), 0);
    float x = 0, y = 0;
    EXPECT_FALSE(strokes.addStroke(engine, input, &x, 4, &y, 4, 0));
    EXPECT_TRUE(strokes.addStroke(engine, input, &x, 4, &y, 4, 1));
    EXPECT_TRUE(run());
    EXPECT_EQ(strokes.resultCount(engine, input), 1);
    // One stroke leaves 0 as the sole valid index; these are its neighbours on both sides.
    for (const int32_t unit : {-1, 1}) {
        EXPECT_EQ(strokes.tag(engine, input, unit), 0);
        EXPECT_EQ(error(), error::indexOutOfBounds);
    }
    // Stops once 50 is reported. The result of the earlier run has to go as well, so the count
    // falls from 1 to 0.
    EXPECT_FALSE(run([](uint32_t done, uint32_t, void*) { return done < 50; }));
    EXPECT_EQ(error(), error::canceled);
    EXPECT_EQ(strokes.resultCount(engine, input), 0);
    EXPECT_TRUE(table<AttachmentInterface>().detach(engine, analyzer, knowledge));
    EXPECT_FALSE(run());
    EXPECT_EQ(error(), error::missingAnalyzerKnowledge);
}
