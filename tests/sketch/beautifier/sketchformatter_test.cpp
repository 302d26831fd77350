// The beautifier as its hosts meet it: real ink, unsound fields, threads and the trace.

#include <thread>

#include "drawings.h"
#include "ink/beautification/formatter.h"
#include "randomhand.h"
#include "sketch/parameters/geometryuserparams.h"
#include "support/collectedlog.h"
#include "support/inkbuilders.h"
#include "support/recognizertest.h"

using namespace support::sketch;
using geometry::GeometryUserParams;
using kx::Candidate;
using kx::ConstraintData;
using kx::InkField;
using kx::InkItem;
using kx::InkRange;
using kx::Segment;
using kx::SketchFormatter;

namespace {

// Ordered comparisons with NaN are false, so a plain range check cannot be relied on to catch it.
// It serves below as coordinate, radius and record value.
constexpr float notANumber = std::numeric_limits<float>::quiet_NaN();

class BeautifiedInk : public support::RecognizerTest {
protected:
    BeautifiedInk() : RecognizerTest(&kx::Engine::createShapeRecognizer) {
        // A fatal ASSERT cannot be used in a constructor, so a failed init is recorded and the
        // test body still runs.
        EXPECT_TRUE(recognizer->init());
        attach("shape");
    }

    // Each call starts from an empty field, so nothing from an earlier recognition is carried over
    // except what the shared recognizer itself keeps.
    InkField recognized(const nivu::List<InkItem>& strokes) {
        InkField field;
        field.setPendingStrokes(strokes);
        return recognizer->recognize(field);
    }
};

// Looks at the first item alone. That item must carry GeometryUserParams, since the cast to a
// reference throws std::bad_cast for another type.
long itemIdOf(const Segment& primitive) {
    return dynamic_cast<GeometryUserParams&>(*primitive.items().first().userParams()).getItemID();
}

// The search resumes one character after each match, so overlapping matches count too: "aa" occurs
// twice in "aaa".
int timesIn(const std::string& text, const std::string& part) {
    int count = 0;
    for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1))
        ++count;
    return count;
}

/// The ink of the primitives after each step.
std::vector<nivu::List<nivu::Path>> randomSession(float scale) {
    std::vector<nivu::List<nivu::Path>> steps;
    for (unsigned seed = 1; seed <= 6; ++seed) {
        // Each seed gets its own hand, so two calls with one scale should give the same 60 entries
        // (6 seeds of 10 steps). The thread test depends on that.
        RandomHand hand(seed, scale);
        for (int step = 0; step < 10; ++step) {
            hand.step();
            // The first limit grows with the scale, 1.01 at scale 1 and 2.02 at scale 2, while the
            // second stays at 0.51.
            EXPECT_EQ(brokenPromises(hand.drawing.field, {1.01f * scale, 0.51f}), "")
                << "seed " << seed << ", step " << step;
            steps.push_back(
                hand.drawing.field.segments(Candidate::Shape).at(0).inkRange().extractPaths());
        }
    }
    return steps;
}

}  // namespace

TEST_F(BeautifiedInk, KeepsTimesUserDataPendingStrokesAndLayout) {
    geometry::GeometryUserParamsListener listener;
    // The first stroke ends at (103, 296), 5 units from its start at (100, 300), so the triangle
    // is left slightly open and beautifying has to close it.
    nivu::List<InkItem> strokes = support::strokes(
        support::Writer().sketch({{100, 300, 400, 310, 180, 100, 103, 296},
                                  support::Ellipse{700, 200, 150, 70, 20}.arc(),
                                  support::Ellipse{400, 600, 120, 120}.arc(200, 130)}));
    for (int i = 0; i < strokes.size(); ++i)
        strokes[i].setUserParams(
            std::make_shared<GeometryUserParams>(nivu::ParameterizedBrush(), 10 + i), &listener);
    InkField input = recognized(strokes);
    // Set after recognition, so that the input holds both finished primitives and a waiting
    // stroke, which must come through unchanged.
    input.setPendingStrokes({support::stroke({{1, 2}, {3, 4}})});
    const nivu::List<Segment> drawn = primitivesOf(input);
    // Taken before the two runs below and compared at the end, to show that neither alters the
    // field it is given.
    const std::uint64_t hashBefore = input.topLevelSegment().hashCode();

    Drawing drawing;
    // An edit is run again when the field has changed meanwhile: the first run leaves no trace.
    kx::Formatter::fontifyShapesField(input, drawing.params);
    drawing.field = kx::Formatter::fontifyShapesField(input, drawing.params);
    // Inside this test the name hides the tolerance exact that other tests here compare with.
    const nivu::List<Segment> exact = primitivesOf(drawing.field);
    // Fatal, because the loop below indexes both lists and the five expected ids by the same
    // number.
    ASSERT_EQ(drawn.size(), 5);
    ASSERT_EQ(exact.size(), 5);
    // The strokes were numbered 10, 11 and 12. The first triangle side takes 10 and the other two
    // get -1, the ellipse keeps 11, and 12 is lost with the circular arc.
    const long itemIds[] = {10, -1, -1, 11, -1};  // circular arcs are always written anew
    for (int i = 0; i < exact.size(); ++i) {
        SCOPED_TRACE(i);
        EXPECT_TRUE(exact[i].is(i < 3 ? InkItem::Line : InkItem::Arc));
        EXPECT_EQ(exact[i].timeStamp(), drawn[i].timeStamp());
        EXPECT_EQ(exact[i].duration(), drawn[i].duration());
        EXPECT_EQ(itemIdOf(exact[i]), itemIds[i]);
        EXPECT_EQ(exact[i].items().first().userParamsListener(), &listener);
    }
    // One junction for each corner of the triangle; neither curve adds any.
    EXPECT_EQ(countOf(drawing.field, ConstraintData::PointJunction), 3);
    EXPECT_LT(largestMove(input, drawing.field), 25);
    EXPECT_EQ(drawing.field.pendingStrokes(), input.pendingStrokes());
    EXPECT_EQ(drawing.field.inkLayout(), input.inkLayout());
    EXPECT_EQ(input.topLevelSegment().hashCode(), hashBefore);
    expectSound(drawing);
}

// The null listener is the difference from the test above: the id must still reach the first side,
// and just that side.
TEST_F(BeautifiedInk, OneSideKeepsThePlaceOfItsStrokeAlsoWithoutAListener) {
    nivu::List<InkItem> strokes =
        support::strokes(support::Writer().sketch({{100, 300, 400, 310, 180, 100, 103, 296}}));
    strokes[0].setUserParams(std::make_shared<GeometryUserParams>(nivu::ParameterizedBrush(), 10),
                             nullptr);
    std::vector<long> itemIds;
    for (const Segment& side :
         primitivesOf(SketchFormatter::fontifyShapesField(recognized(strokes), {})))
        itemIds.push_back(itemIdOf(side));
    EXPECT_EQ(itemIds, (std::vector<long>{10, -1, -1}));
}

TEST(Beautifier, AnArcOfTwoStrokesKeepsItsSweep) {
    const Point center = {300, 300};
    // Both strokes end at -90 degrees: one runs from -170 by +80, the other from -10 by -80. Going
    // by the first and last points of the joined ink would give a sweep of 80 instead of 160.
    const auto stroke = [&](float start, float sweep, long long time) {
        return InkItem::createStroke(
            dynamic_cast<kx::ArcData&>(*arc(center, 150, start, sweep)).toPath(4),
            nivu::TimeStamp(time));
    };
    Drawing drawing;
    drawing.field = withSegment(
        {}, primitiveSegment(arc(center, 150, -170, 160),
                             InkRange(stroke(-170, 80, 1000)).united(stroke(-10, -80, 2000))));
    EXPECT_NEAR(kx::toDegrees(arcsOf(drawing.beautify().field).at(0).sweepAngle()), 160, 0.5);
}

TEST(Beautifier, AnAngleMarkKeepsTheDataOfItsHost) {
    Polygon triangle({{100, 400}, {450, 430}, {200, 150}});
    triangle.setAngle(0, 50);
    // Searches the current field anew at each call, so the same lambda serves before and after the
    // edit. It yields a null pointer if no constraint item has user data.
    const auto arcData = [&] {
        for (const InkItem& item : triangle.drawing.field.items()) {
            if (item.is(InkItem::Constraint) && item.userParams())
                return item.userParams();
        }
        // The type is spelled out because all returns of a lambda without a declared return type
        // must deduce the same one.
        return nivu::SharedPtr<kx::InkItemUserParams>();
    };
    const auto before = arcData();
    ASSERT_TRUE(before);
    // A dot far from the triangle forces another run without touching the angle, so the mark's
    // data has to survive a rewrite of the field.
    triangle.drawing.draw({dot({700, 700})});
    EXPECT_EQ(arcData(), before);
}

TEST(Beautifier, SoundPrimitivesSurviveUnsoundCompany) {
    const InkField sound = Drawing().draw(polygon({{100, 400}, {450, 430}, {200, 150}})).field;
    const InkItem stroke = support::drawn({{600, 100}, {800, 130}}, 90000);
    // The point lies about 3 units from the side between (100, 400) and (450, 430), which is at y
    // = 417 there. Records with this ink claim a line that is sound.
    const InkRange side = primitiveAt(sound, {300, 420}).inkRange();
    // Typed as a constraint but given no constraint data.
    Candidate noRecord;
    noRecord.setType(Candidate::Constraint);
    std::vector<InkField> fields = {
        withFresh(sound, {line({600, 100}, {600, 100}), circle({700, 500}, 0)}),
        withFresh(sound, {arc({700, 500}, 50, 0, 0), ellipse({700, 200}, 80, 0)}),
        withSettled(sound, {line({600, 100}, {600, 100}), ellipse({700, 200}, 0, 0)}),
        withFresh(sound, {line({notANumber, 100}, {600, 200}), dot({notANumber, 1})}),
        withSettled(sound, {circle({700, 500}, notANumber), line({1, 1}, {INFINITY, 2})}),
        withSegment(sound, primitiveSegment(line({600, 100}, {800, 130}), {})),
        withSegment(sound, primitiveSegment(nullptr, stroke)),
        withSegment(sound, Segment()),
        withSegment(sound, Segment::fromCandidate(noRecord)),
    };
    // Runs one past NoTangibleType, so a value outside the named types is tried as well.
    for (int type = 0; type <= ConstraintData::NoTangibleType + 1; ++type) {
        ConstraintData record(ConstraintData::Angle, ConstraintData::TangibleType(type));
        record.setExplicit(true);
        record.value = notANumber;
        for (const InkRange& ink : {InkRange(), InkRange(stroke), side}) {
            // The record is rebuilt for each type and flipped before each of its three inks, so
            // the empty ink and the side share one flag and the stroke gets the opposite.
            record.isNew = !record.isNew;
            fields.push_back(withRecord(sound, record, ink));
        }
    }
    for (size_t i = 0; i < fields.size(); ++i) {
        const InkField result = SketchFormatter::fontifyShapesField(fields[i], {});
        // Measured against the sound triangle, not against the field passed in: the triangle is
        // already beautified and must stay put whatever was added.
        EXPECT_LT(largestMove(sound, result), exact) << i;
        EXPECT_EQ(brokenPromises(result), "") << i;
    }

    // Fields without primitives: waiting ink alone keeps its items, and an empty field stays
    // empty, also when an angle value is requested.
    InkField onlyInk;
    onlyInk.setPendingStrokes({stroke});
    EXPECT_EQ(SketchFormatter::fontifyShapesField(onlyInk, {}).items(), onlyInk.items());
    EXPECT_TRUE(SketchFormatter::fontifyShapesField({}, {}).isEmpty());
    EXPECT_TRUE(SketchFormatter::setAngleValueConstraint({}, 30).isEmpty());
}

TEST(Beautifier, AGestureThatMeansNothingChangesNothing) {
    const InkField drawing = Drawing().draw(polygon({{100, 400}, {450, 430}, {200, 150}})).field;
    const InkRange all = drawing.topLevelSegment().inkRange();
    // The first three cases have a full range but no usable stroke: none, an empty path, a NaN
    // coordinate. The last has a proper stroke but an empty range.
    const struct {
        nivu::List<InkItem> strokes;
        InkRange range;
    } cases[] = {
        {{}, all},
        {{InkItem::createStroke(nivu::Path())}, all},
        {{support::stroke({{notANumber, 1}, {2, 3}})}, all},
        {{support::drawn({{800, 600}, {820, 630}})}, {}},
    };
    for (const auto& c : cases) {
        for (int type = 0; type <= ConstraintData::NoTangibleType; ++type) {
            // The final flag alternates with the type, so both its values are covered without
            // doubling the runs.
            const InkField result = SketchFormatter::findApplyConstraints(
                drawing, {}, c.strokes, ConstraintData::TangibleType(type), c.range, type % 2 == 0);
            EXPECT_LT(largestMove(drawing, result), exact / 2) << type;
            EXPECT_EQ(requestsOf(result), "") << type;
        }
    }
}

TEST(Beautifier, EqualAnglesAreReportedOnlyWhereThereAreTwoCorners) {
    // The first two sessions end with arms that have become parallel, the last with one angle
    // that is marked twice.
    for (const unsigned seed : {112u, 480u, 1098u}) {
        RandomHand hand(seed, 1);
        for (int step = 0; step < 10; ++step)
            hand.step();
        EXPECT_EQ(brokenPromises(hand.drawing.field, {1.01f, 0.51f}), "") << seed;
    }
}

TEST(Beautifier, TracesItsStagesButNotItsTrials) {
    Polygon triangle({{100, 400}, {450, 430}, {200, 150}});
    // Created after the triangle is drawn, so the text covers the right angle edit alone.
    const support::CollectedLog log(nivu::Log::Constraints);
    triangle.rightAngle(0);
    const std::string text = log.text();
    size_t at = 0;
    for (const char* stage :
         {"=====> Find Apply Constraints with explicit gesture:", "=====> Solver bridges:",
          "Replacing Point item", "=====> Creating triangle angle value implied solving:",
          "=====> Unfreeze/Solve loop:", "=====> Unfreeze/Solve sort:",
          "\nall: junc err(0) conn err(0) expl err(0) h/v err(0) inte err(0) impl err(",
          "=====> Solving: Done.", "=====> Solver bridges (second pass):"}) {
        // Each search starts at the previous match, which checks the order as well as the presence
        // of the stages. The colon after "Solver bridges" keeps the first pass from matching the
        // second.
        at = text.find(stage, at);
        ASSERT_NE(at, std::string::npos) << stage;
    }
    // Four lines plus one for each best strategy reported; a trial that wrote its own would raise
    // the count.
    EXPECT_EQ(timesIn(text, " froz count("), 4 + timesIn(text, "=====> Unfreeze/Solve best:"));
    EXPECT_LE(timesIn(text, "=====> Solving: Done."), 2);
}

TEST(BeautifierThreads, EachGetsWhatItGetsAloneAndNoLogLineIsLost) {
    // The reference results are made before any thread starts. Different scales make a mix-up of
    // state between the two sessions visible.
    const auto smallAlone = randomSession(1), largeAlone = randomSession(2);

    const support::CollectedLog log(nivu::Log::Tools);
    std::atomic<int> running = 2;
    const auto session = [&](float scale, const auto& alone) {
        EXPECT_TRUE(randomSession(scale) == alone) << scale;
        --running;
    };
    std::thread small([&] { session(1, smallAlone); }), large([&] { session(2, largeAlone); });
    size_t written = 0;
    // Logs for as long as a session runs, so that writing overlaps with their work. The cap bounds
    // the collected entries if a session takes long.
    for (; running > 0 && written < 100000; ++written) {
        nivu::Log(nivu::Log::Tools) << "line";
        std::this_thread::yield();
    }
    // Both threads use locals of this test by reference, so they must end before it does, and
    // before the entries are counted.
    small.join();
    large.join();
    // Equality also demands that the sessions add nothing of their own to this log.
    EXPECT_EQ(log.entries().size(), written);
}
