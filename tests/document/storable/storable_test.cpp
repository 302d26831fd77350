/*
 * Checks how a Resampler spaces the points of a stroke, and what storables keep when they are
 * written to a page, read back or copied. Sink records what a resampler sends on, and spaced runs
 * a stroke through both. The last two tests replace engine operations through an EngineHook, to
 * see what is left of a stroke whose widths cannot be read in the usual way or stored.
 */
#include <cmath>

#include "document/documenttest.h"
#include "document/storable/glyph.h"
#include "document/storable/primitives.h"
#include "support/collectedlog.h"
#include "support/enginehook.h"

using namespace engineapi;
using namespace nivu;
using support::PageProbe;

namespace {

using Floats = std::vector<float>;

// moveTo starts xs afresh and lineTo extends it, while the other calls leave only their names, in
// order; y and width are dropped.
struct Sink : IPipelineElement {
    void reserve(unsigned int) override { calls += "reserve "; }
    void cancel(unsigned int) override { calls += "cancel "; }
    void clear() override { calls += "clear "; }
    void moveTo(float x, float, float) override { xs = {x}; }
    void lineTo(float x, float, float) override { xs.push_back(x); }
    void send() override { calls += "send "; }

    Floats xs;
    std::string calls;
};

/// What a resampler sends of a stroke along the x axis.
Floats spaced(const Floats& xs, const Floats& widths) {
    // With this factor, points end up a tenth of the width apart: 1 for a width of 10.
    Resampler resampler(0.1f);
    Sink sink;
    resampler.connectTo(&sink);
    resampler.moveTo(xs[0], 0, widths[0]);
    for (size_t i = 1; i < xs.size(); ++i)
        resampler.lineTo(xs[i], 0, widths[i % widths.size()]);
    resampler.send();
    return sink.xs;
}

struct Parts : IInkStorablePrivateAccessor {
    using IInkStorablePrivateAccessor::storablePrivate;
};

long idOf(const IInkStorable& storable) {
    return Parts::storablePrivate(storable)->itemID();
}

using Storables = DocumentTest;

}  // namespace

TEST(Resampler, SpacesPointsByTheWidthAtTheStartOfEachSegment) {
    // In {0, 2, 6} the widths are 10, 20 and 10: steps of 1 lead to 2, steps of 2 to 6, and the
    // last point is sent once more. Distance carries over between segments, so 0, 0.6, 1.2 gives a
    // point at 1. A width of 0, below 0 or NaN adds no points within its segment.
    const struct {
        Floats xs, widths, expected;
    } cases[] = {
        {{3}, {10}, {3, 3}},
        {{0, 4}, {10}, {0, 1, 2, 3, 4, 4}},
        {{0, 0.6f, 1.2f}, {10}, {0, 1, 1.2f}},
        {{0, 2, 6}, {10, 20}, {0, 1, 2, 4, 6, 6}},
        {{0, 0, 2}, {10, 99, 10}, {0, 1, 2, 2}},  // the repeated point is dropped with its width
        {{0, 5, 7}, {0, 10}, {0, 6, 7, 7}},
        {{0, 5}, {-1}, {0, 5}},
        {{0, 5}, {NAN}, {0, 5}},
        {{0, 3e30f, 1}, {10}, {0, 1}},
    };
    for (const auto& c : cases) {
        const Floats xs = spaced(c.xs, c.widths);
        ASSERT_EQ(xs.size(), c.expected.size()) << &c - cases;
        for (size_t i = 0; i < xs.size(); ++i)
            EXPECT_NEAR(xs[i], c.expected[i], 1e-5) << &c - cases;
    }
}

TEST(Resampler, BoundsThePointsOfASegmentAndOfAStroke) {
    // A step of 1 would make a billion points; the segment stops at 100000, and the first and last
    // points make two more.
    EXPECT_EQ(spaced({0, 1e9f}, {10}).size(), 100002u);
    Floats zigzag;
    for (int i = 0; i <= 30; ++i)
        zigzag.push_back(i % 2 * 1e9f);
    // Ten of the 30 segments use up the million, the other 20 add one point each, and the first
    // and last points add 2.
    EXPECT_EQ(spaced(zigzag, {10}).size(), 1000000u + 20 + 2);
}

TEST(Resampler, PassesOnWhatItShouldAndCopiesNoConnection) {
    Resampler resampler(0.1f);
    Sink sink;
    resampler.connectTo(&sink);
    resampler.send();
    EXPECT_THROW(resampler.lineTo(1, 1, 1), std::out_of_range);
    resampler.reserve(2);
    resampler.moveTo(1, 2, 3);
    resampler.lineTo(4, 5, 6);
    Resampler copy(resampler);
    copy.send();
    // points() lists x, y and width in turn, so cancelling one point takes three numbers off the
    // end.
    resampler.cancel(1);
    EXPECT_EQ(resampler.points(), (Floats{1, 2, 3}));
    // More than there are: this must empty the list instead of taking the count below zero.
    resampler.cancel(~0u);
    EXPECT_TRUE(resampler.points().empty());
    // Neither send shows here: the first had no points and the copy has no sink. The cancels do
    // not arrive as cancel either.
    EXPECT_EQ(sink.calls, "reserve clear clear ");
    EXPECT_EQ(copy.points().size(), 6u);
}

TEST_F(Storables, GiveTheirKindAndPath) {
    const ArcPrimitive arc(1, 2, 3, 3, 0, 0, 3);
    const LinePrimitive line(0, 0, true, 8, 0, false);
    const PointPrimitive point(1, 2);
    const Glyph glyph("A", {1, 2, 3, 4});
    const Stroke stroke(Path({{0, 0}, {0, 0}, {1, 1}}));
    // Two places but one width: a stroke with lists of unequal length has an empty path.
    const Stroke uneven(new StrokePrivate({1, 2}, {1, 2}, {1}));
    const struct {
        const IInkStorable& storable;
        const char* type;
        int byDefault, withEight;
    } cases[] = {{arc, "ArcPrimitive", 65, 9},    {line, "LinePrimitive", 2, 8},
                 {point, "PointPrimitive", 1, 1}, {glyph, "Glyph", 0, 0},
                 {stroke, "Stroke", 2, 2},        {uneven, "Stroke", 0, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.storable.type(), c.type);
        EXPECT_EQ(c.storable.path().elementCount(), c.byDefault) << c.type;
        EXPECT_EQ(c.storable.path(8).elementCount(), c.withEight) << c.type;
    }
}

TEST_F(Storables, ComeBackFromAPageAsTheyWent) {
    PageProbe probe(withPages("a").page(0));
    probe.write(Stroke(new StrokePrivate({1, 2}, {3, 4}, {5, 6})));
    const long arcId = probe.write(ArcPrimitive(1, 2, 4, 3, 0.5f, 0.25f, -3));
    probe.write(LinePrimitive(1, 2, false, 3, 4, true));
    probe.write(PointPrimitive(7, 8));
    probe.write(Glyph("12é", {10, 20, 5, 8}));
    probe.write(Stroke(Path()));
    const auto drawn = probe.walk();
    ASSERT_EQ(drawn.size(), 6u);

    // The stroke went in as separate lists of x, y and width and comes out point by point.
    EXPECT_EQ(StrokePrivate(engine, drawn[0].item.get()).resampler().points(),
              (Floats{1, 3, 5, 2, 4, 6}));
    const ArcPrimitive arc(new ArcPrimitivePrivate(engine, probe.ink.get(), drawn[1].item.get()));
    EXPECT_EQ((Floats{arc.center().x(), arc.center().y(), arc.maxRadius(), arc.minRadius(),
                      arc.orientation(), arc.startAngle(), arc.sweepAngle()}),
              (Floats{1, 2, 4, 3, 0.5f, 0.25f, -3}));
    const LinePrimitive line(new LinePrimitivePrivate(engine, drawn[2].item.get()));
    EXPECT_TRUE(line.p1() == Point(1, 2) && line.p2() == Point(3, 4));
    EXPECT_TRUE(!line.firstHasArrowHead() && LinePrimitive(line).lastHasArrowHead());
    EXPECT_EQ(PointPrimitivePrivate(engine, drawn[3].item.get()).point(), Point(7, 8));
    const GlyphPrivate glyph(engine, drawn[4].item.get());
    EXPECT_EQ(glyph.label(), "12é");
    EXPECT_EQ(glyph.boundingBox(), Rect(10, 20, 5, 8));
    EXPECT_TRUE(StrokePrivate(engine, drawn[5].item.get()).path().isEmpty());

    // The arc was built with the ink as well and knows its id, which its copy keeps; the line was
    // built from the item alone.
    EXPECT_EQ(idOf(ArcPrimitive(arc)), arcId);
    EXPECT_EQ(idOf(line), -1);
    // The cast to a const reference makes the copy constructor run; without it the temporary would
    // simply become the object.
    EXPECT_EQ(idOf(LinePrimitive(static_cast<const LinePrimitive&>(
                  LinePrimitive(new LinePrimitivePrivate(0, 0, true, 1, 1, true, 5))))),
              5);
    EXPECT_EQ(idOf(PointPrimitive(static_cast<const PointPrimitive&>(
                  PointPrimitive(new PointPrimitivePrivate(0, 0, 5))))),
              -1);
}

TEST_F(Storables, AStrokeIsReadByCopyToo) {
    const Object item(engine, StrokePrivate({1, 2}, {3, 4}, {5, 6}).createEngineInkStroke(engine));
    support::EngineHook hook;
    auto& strokes = hook.operations<StrokeInterface>(engine);
    strokes.isInPlace = [](Reference, Reference) { return 0; };
    EXPECT_EQ(StrokePrivate(engine, item.get()).resampler().points(), (Floats{1, 3, 5, 2, 4, 6}));
    // With no way to copy the widths, both become 10 while the places stay.
    strokes.copyChannel = nullptr;
    EXPECT_EQ(StrokePrivate(engine, item.get()).resampler().points(), (Floats{1, 3, 10, 2, 4, 10}));
}

TEST_F(Storables, AStrokeWhoseWidthsAreRefusedKeepsItsPoints) {
    const support::CollectedLog log(Log::StrokeLoss);
    support::EngineHook hook;
    auto& format = hook.operations<StrokeFormatInterface>(engine);
    // Static, because the lambda below must convert to a plain function pointer and so cannot
    // capture the real operation.
    static decltype(format.addChannel) addChannel;
    addChannel = format.addChannel;
    format.addChannel = [](Reference engine, Reference format, Reference charset,
                           const _kxString* name) {
        // Refuses channels whose name begins with W and passes the others on, so only the widths
        // are lost and read back as 10.
        return *name->bytes != 'W' && addChannel(engine, format, charset, name);
    };
    const Object item(engine, StrokePrivate({1, 2}, {3, 4}, {5, 6}).createEngineInkStroke(engine));
    EXPECT_EQ(StrokePrivate(engine, item.get()).resampler().points(), (Floats{1, 3, 10, 2, 4, 10}));
    EXPECT_NE(log.text().find("Failed to create strokeBuilder"), std::string::npos);
}
