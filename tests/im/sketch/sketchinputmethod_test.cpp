// Shapes, settings and odd input, from pen strokes through the engine and the worker.

#include <functional>
#include <random>

#include "hwr/enginecalls.h"
#include "im/sketch/livesketchtest.h"
#include "support/collectedlog.h"
#include "support/scratchfile.h"

using namespace support;
using namespace support::sketch;
using geometry::GeometryKeys;
using geometry::GeometryParameters;
using kx::InkField;
using kx::InkItem;
using Error = kx::InputMethod::Error;

namespace {

using LiveSketching = SharedEngineTest;
using LiveSketchingThreads = SharedEngineTest;

// True only when the tag covers the whole ink; one shape still open makes it false. With no ink
// there is nothing left to freeze, so a caller waiting for a shape must also check that one is
// there.
bool isFrozen(const InkField& field) {
    return field.tagRange(kx::InkTag::Frozen) == field.topLevelSegment().inkRange();
}

/// The stroke, ending so many milliseconds from now.
InkItem stamped(const PenStroke& stroke, int64_t fromNow) {
    // Only the path is taken from the pen's stroke, and its time is replaced. A negative value
    // makes the stroke old: -1500 means it ended a second and a half ago.
    return InkItem::createStroke(strokes({stroke}).first().path(),
                                 nivu::TimeStamp().shifted(fromNow));
}

GeometryParameters with(GeometryKeys::FloatParameter key, float value) {
    GeometryParameters params;
    // If the key refuses the value the test fails here, instead of running on with a default.
    EXPECT_TRUE(params.setValue(key, value));
    return params;
}

TEST(SketchConfig, TakesItsOwnSettingsFromACopyOnly) {
    kx::SketchConfig config;
    config.ellipseRatio = 3;
    EXPECT_EQ(config.lengthProximityPixels(), 10);
    config.setCoordinateResolution(508);
    // The cast picks the constructor that takes the base class; without it this would be a second
    // plain copy. Both take over the resolution, which doubles the distance from 10 to 20, but
    // only the true copy keeps the ratio of 3, and the other falls back to 1.5.
    const kx::SketchConfig copy(config), fromBase(static_cast<kx::InputMethodConfig&>(config));
    EXPECT_EQ(copy.ellipseRatio, 3);
    EXPECT_EQ(fromBase.ellipseRatio, 1.5f);
    EXPECT_EQ(fromBase.lengthProximityPixels(), 20);
}

TEST_F(LiveSketching, RoughShapesBecomeExact) {
    // The trailing numbers default to 0, so shapes that name no right angles are also checked for
    // having none.
    const struct {
        std::function<PenStroke(SketchPen&)> stroke;
        const char* figures;
        int rightAngles = 0;
        float maxRadius = 0, minRadius = 0, sweep = 0;
    } cases[] = {
        {[](SketchPen& pen) {
             // The stroke stops about 8.5 short of closing, √(3² + 8²), and must still give three
             // lines that keep their promises.
             return pen.through({a, b, c, a + Point(3, -8)});
         },
         "3 lines, 0 arcs, 0 dots"},
        {[](SketchPen& pen) {
             // No side is quite level or upright, yet all four corners have to come out as right
             // angles.
             return pen.polygon({{100, 104}, {402, 98}, {398, 300}, {104, 296}});
         },
         "4 lines, 0 arcs, 0 dots", 4},
        {[](SketchPen& pen) {
             return pen.through({{100, 200}, {400, 203}});
         },
         "1 lines, 0 arcs, 0 dots"},
        {[](SketchPen& pen) {
             return pen.through({{400, 200}, {100, 203}});
         },
         "1 lines, 0 arcs, 0 dots"},
        {[](SketchPen& pen) {
             return pen.dot({100, 200});
         },
         "0 lines, 0 arcs, 1 dots"},
        {[](SketchPen& pen) {
             // Half-axes of 104 and 96 differ by a ratio of about 1.08, so the shape becomes a
             // circle of radius 100, while 200 and 80 in the next case stay an ellipse.
             return pen.arc({300, 300, 104, 96});
         },
         "0 lines, 1 arcs, 0 dots", 0, 100, 100, 360},
        {[](SketchPen& pen) {
             return pen.arc({300, 300, 200, 80, 30});
         },
         "0 lines, 1 arcs, 0 dots", 0, 200, 80, 360},
        {[](SketchPen& pen) {
             return pen.arc({300, 300, 150, 150}, 20, -130);
         },
         "0 lines, 1 arcs, 0 dots", 0, 150, 150, 130},
        {[](SketchPen& pen) {
             return pen.arc({300, 300, 200, 80}, 0, 180);
         },
         "0 lines, 1 arcs, 0 dots", 0, 200, 80, 180},
        {[](SketchPen& pen) {
             return pen.arc({300, 300, 200, 80, 30}, 90, -270);
         },
         "0 lines, 1 arcs, 0 dots", 0, 200, 80, 270},
    };
    for (const auto& each : cases) {
        // Adds the index of the case to a failure message, as the cases have no names.
        SCOPED_TRACE(&each - cases);
        LiveSketch sketch(SketchPen(0.8f));
        sketch.put(each.stroke(sketch.pen));
        const InkField field = sketch.field();
        EXPECT_EQ(figuresOf(field), each.figures);
        // A shape must not be taken for a gesture as well.
        EXPECT_EQ(sketch.host.gestures(), "");
        EXPECT_EQ(brokenPromises(field), "");
        EXPECT_EQ(countOf(field, kx::ConstraintData::Perpendicularity), each.rightAngles);
        // Does nothing when there are no arcs; that their number is right was settled by the
        // comparison of figures above.
        for (const kx::ArcData& arc : arcsOf(field)) {
            EXPECT_NEAR(arc.maxRadius(), each.maxRadius, 6);
            EXPECT_NEAR(arc.minRadius(), each.minRadius, 6);
            // The sign only tells which way the pen went, so a stroke of -130 degrees is compared
            // as 130.
            EXPECT_NEAR(std::abs(kx::toDegrees(arc.sweepAngle())), each.sweep, 6);
        }
    }
}

TEST_F(LiveSketchingThreads, AShapeIsRecognisedAtOnceAndFrozenOneTimeOutLater) {
    // Declared before the sketch, and so destroyed after it, because the input method keeps a
    // pointer to it as its listener.
    struct Watcher : SketchHost {
        void update(kx::InputMethod* inputMethod) override {
            const InkField field = inputMethod->field();
            // Notes the first time only, and only once there are lines, since a field without ink
            // would pass as frozen.
            if (!linesOf(field).empty() && isFrozen(field) && !frozenAt)
                frozenAt = nivu::TimeStamp();
            // Handed on so that the host's own handling of updates goes on as usual.
            SketchHost::update(inputMethod);
        }
        std::optional<nivu::TimeStamp> frozenAt;
    } watcher;
    LiveSketch sketch;
    sketch.inputMethod.setListener(&watcher);
    const InkItem triangle = stamped(sketch.pen.polygon({a, b, c}), 0);
    sketch.inputMethod.addStroke(triangle);
    sketch.inputMethod.waitIdle();
    // Read only after waitIdle, when the updates are done. If the shape did not freeze, value()
    // throws and the test fails. There is no upper limit, so a slow machine cannot break it.
    EXPECT_GE(watcher.frozenAt.value() - triangle.timeStamp(), 250);
    EXPECT_EQ(figuresOf(sketch.field()), "3 lines, 0 arcs, 0 dots");
}

TEST_F(LiveSketchingThreads, SettlingWaitsForNoTimeOut) {
    LiveSketch sketch;
    kx::SketchConfig patient = sketchConfig();
    // Ten seconds is longer than the whole test may take, so a step that sat the time out would
    // show in the limit of 8000 below.
    patient.setFreezeTimeout(10000);
    sketch.inputMethod.setConfig(patient);
    const nivu::TimeStamp start;
    // Being 1500 old, the stroke has 8500 of its 10000 left, which is still more than that limit.
    sketch.inputMethod.addStroke(stamped(sketch.pen.polygon({a, b, c}), -1500));
    sketch.inputMethod.waitReco();
    // Recognition is done but not final: the lines are there and the strokes are still kept beside
    // them, until settle drops them.
    EXPECT_EQ(figuresOf(sketch.field()), "3 lines, 0 arcs, 0 dots, and strokes");
    sketch.inputMethod.settle();
    const InkField settled = sketch.field();
    EXPECT_EQ(figuresOf(settled), "3 lines, 0 arcs, 0 dots");

    sketch.inputMethod.addStroke(stamped(sketch.pen.tick(Point::middle(a, b), b), 0));
    sketch.inputMethod.settle();
    EXPECT_EQ(requestsOf(sketch.field()), "first equal lengths");

    // Puts back the field from before the tick. It was settled already, so waitIdle has to come
    // back with everything frozen and without a new wait.
    sketch.inputMethod.setField(settled);
    sketch.inputMethod.waitIdle();
    EXPECT_TRUE(isFrozen(sketch.field()));
    EXPECT_LT(start.elapsed(), 8000);

    sketch.inputMethod.addStroke(stamped(sketch.pen.circle({700, 300}, 80), 0));
    sketch.inputMethod.waitReco();
    EXPECT_FALSE(isFrozen(sketch.field())) << "later ink has its time again";
}

// Each case is drawn twice, with and without its parameters, and the change must show only with
// them. The first run proves that the stroke is read differently by default.
TEST_F(LiveSketching, ParametersHoldFromTheNextStrokeOnAndLeaveTheFieldAlone) {
    GeometryParameters noDots;
    noDots.setValue(GeometryKeys::DotRecognition, false);
    const auto shortLine = [](float length) {
        // Captures the length by value, because the returned function is called long after
        // shortLine has returned.
        return [=](SketchPen& pen) { return pen.through({{700, 100}, {700 + length, 100}}); };
    };
    const struct {
        GeometryParameters params;
        std::function<PenStroke(SketchPen&)> stroke;
        std::function<bool(const InkField&)> isChanged;
    } cases[] = {
        {with(GeometryKeys::MinStrokeSize, 60), shortLine(45),
         [](const InkField& field) { return linesOf(field).size() == 1; }},
        {noDots, shortLine(24), [](const InkField& field) { return linesOf(field).size() == 2; }},
        {with(GeometryKeys::EllipseRatio, 2.5f),
         [](SketchPen& pen) {
             // The ratio is 160 / 80 = 2, above the default limit of 1.5 and below the 2.5 set
             // here, so it is an ellipse by default and a circle with the parameter.
             return pen.arc({700, 200, 160, 80});
         },
         [](const InkField& field) { return arcsOf(field).at(0).isCircle(); }},
        {with(GeometryKeys::LengthMarkSize, 1),
         [](SketchPen& pen) { return pen.tick(Point::middle(a, b), b, 40); },
         [](const InkField& field) { return requestsOf(field).empty(); }},
    };
    for (const auto& each : cases) {
        for (const bool sets : {false, true}) {
            LiveSketch sketch;
            sketch.put(sketch.pen.through({a, b}));
            const InkField before = sketch.field();
            if (sets)
                sketch.inputMethod.setGeometryParameters(each.params);
            // Setting parameters must not even copy the field, let alone read old ink again.
            EXPECT_TRUE(sketch.field().sharesDataWith(before));
            sketch.put(each.stroke(sketch.pen));
            EXPECT_EQ(each.isChanged(sketch.field()), sets) << &each - cases;
        }
    }
}

TEST_F(LiveSketching, AConfigurationHoldsOverEarlierParameters) {
    LiveSketch sketch;
    const auto isReadAsDot = [&sketch] {
        // Empties the field first, so that the answer depends on the new stroke alone. It is 45
        // long, under the minimum of 60 and over the default one.
        sketch.inputMethod.setField({});
        sketch.put(sketch.pen.through({{100, 100}, {145, 100}}));
        return linesOf(sketch.field()).empty();
    };
    kx::SketchConfig coarse = sketchConfig();
    coarse.minStrokeSize = 60;
    sketch.inputMethod.setGeometryParameters({});
    // The later call wins: the configuration replaces the parameters set just before it, and the
    // empty parameters set next bring back the defaults.
    sketch.inputMethod.setConfig(coarse);
    EXPECT_TRUE(isReadAsDot());
    sketch.inputMethod.setGeometryParameters({});
    EXPECT_FALSE(isReadAsDot());

    sketch.inputMethod.setGeometryParametersAndConfig(with(GeometryKeys::MinStrokeSize, 60));
    // The last stroke was still in the field, so this call clears it, unlike setGeometryParameters
    // alone.
    EXPECT_TRUE(sketch.field().isEmpty());
    EXPECT_EQ(sketch.inputMethod.geometryParameters().value(GeometryKeys::MinStrokeSize), 60);
    EXPECT_TRUE(isReadAsDot());
    // The conversion to the base class cuts off the sketch settings, and with them the 60 in
    // coarse.
    sketch.inputMethod.setConfig(kx::InputMethodConfig(coarse));
    EXPECT_FALSE(isReadAsDot()) << "a plain configuration gives the defaults";
}

TEST_F(LiveSketching, ABadResourceIsReportedOnceAndAGoodOneWorksAfterwards) {
    const support::ScratchFile damaged("KELRES 1 4001 shape\nP straight"), missing;
    for (const std::string& path : {damaged.path, missing.path}) {
        LiveSketch sketch;
        kx::SketchConfig bad = sketchConfig();
        bad.addResource(path);
        // Set up before the configuration, so that it catches what setConfig logs.
        const CollectedLog log(nivu::Log::InputMethods);
        sketch.inputMethod.setConfig(bad);
        EXPECT_EQ(sketch.inputMethod.errorString(),
                  nivu::String("Resource file cannot be loaded (" + path + ")"));
        // The error text is the same for both files, but only the damaged one also leaves this
        // entry in the log.
        EXPECT_EQ(log.text().find("SketchPrivate : Failed config setup") != std::string::npos,
                  path == damaged.path);
        sketch.put(sketch.pen.circle({300, 300}, 80));
        sketch.inputMethod.settle();
        // The first entry is from the sketch's own good setup, the second from the bad resource.
        // Drawing and settling afterwards add no further report.
        EXPECT_EQ(sketch.host.calls(), (std::vector<std::string>{"configured 0", "configured 6"}));

        sketch.inputMethod.setConfig(sketchConfig());
        sketch.put(sketch.pen.polygon({a, b, c}));
        EXPECT_EQ(sketch.inputMethod.errorCode(), Error::None);
        // The circle drawn under the bad configuration leaves neither an arc nor a stroke behind.
        EXPECT_EQ(figuresOf(sketch.field()), "3 lines, 0 arcs, 0 dots");
    }
}

TEST(SketchInputMethod, ReportsAnEngineThatFailsOnceAndWorksWhenThatDoes) {
    LiveSketch();  // loads the library
    // The table is shared by the whole process, so a change here reaches all later users until it
    // is put back.
    auto& calls = const_cast<engineapi::EntryPoints&>(*engineapi::entryPoints());
    // Static, like refusedType, because the replacements are plain function pointers and their
    // lambdas cannot capture anything.
    static const engineapi::EntryPoints working = calls;
    static int32_t refusedType;
    const auto expectReported = [&calls](const char* report) {
        LiveSketch sketch;
        // Restored as soon as the failure has happened and before the checks, so the retry below,
        // and later tests, get the working calls.
        calls = working;
        EXPECT_EQ(sketch.host.calls(), std::vector<std::string>{report});
        sketch.inputMethod.setConfig(sketchConfig());
        sketch.put(sketch.pen.polygon({a, b, c}));
        EXPECT_EQ(figuresOf(sketch.field()), "3 lines, 0 arcs, 0 dots");
    };
    calls.kxCreateEngine = [](uint32_t, const void*) -> _kxReference* { return nullptr; };
    expectReported("configured 10");
    // The second is the oracle's.
    for (const int32_t type : {engineapi::type::shapeRecognizer, engineapi::type::textRecognizer}) {
        refusedType = type;
        // Refuses a single type and passes the rest to the saved table; going through calls
        // instead would end in this same function again. It is set anew for each type, since
        // expectReported puts the working calls back.
        calls.kxCreateObject = [](_kxReference* engine, int32_t asked) {
            return asked == refusedType ? nullptr : working.kxCreateObject(engine, asked);
        };
        expectReported("configured 2");
    }
}

TEST_F(LiveSketching, OddInputEndsInAnIdleInputMethod) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    const auto points = [](std::vector<Point> given) {
        return [=](LiveSketch& sketch) {
            // Five seconds old, so these strokes do not have to wait for a time-out.
            sketch.inputMethod.addStroke(
                InkItem::createStroke(nivu::Path(given), nivu::TimeStamp().shifted(-5000)));
        };
    };
    const auto scribble = [](nivu::Rect box) {
        return [=](LiveSketch& sketch) { sketch.put(sketch.pen.scribble(box, 1250)); };
    };
    const std::function<void(LiveSketch&)> cases[] = {
        [](LiveSketch& sketch) {
            InkField field = sketch.field();
            kx::InkLayout layout;
            layout.setModifiers(kx::InkLayout::ForceReco);
            field.setInkLayout(layout);
            sketch.inputMethod.setField(field);
        },
        [](LiveSketch& sketch) {
            // Its time is an hour ahead, and waitIdle must not wait for that hour to pass.
            sketch.inputMethod.addStroke(stamped(sketch.pen.circle({800, 600}, 60), 3600000));
        },
        points({}),
        points({Point::middle(a, b)}),
        points(std::vector<Point>(200, a)),
        points({a, {nan, 400}, b, {300, HUGE_VALF}}),
        points({{-1e30f, 1e30f}, {1e30f, -1e30f}}),
        scribble({600, 100, 300, 300}),
        scribble({250, 380, 40, 40}),
    };
    for (const auto& act : cases) {
        // Each input meets both an empty field and one with a triangle, which must keep its three
        // lines, even after a scribble. More lines are allowed, as some inputs may be read as
        // shapes.
        for (const bool isEmpty : {true, false}) {
            SCOPED_TRACE(testing::Message() << &act - cases << " " << isEmpty);
            LiveSketch sketch;
            if (!isEmpty)
                sketch.put(sketch.pen.polygon({a, b, c}));
            act(sketch);
            sketch.inputMethod.waitIdle();
            const InkField field = sketch.field();
            EXPECT_TRUE(isFrozen(field));
            EXPECT_TRUE(field.pendingStrokes().isEmpty());
            EXPECT_EQ(brokenPromises(field), "");
            EXPECT_GE(linesOf(field).size(), isEmpty ? 0u : 3u);
        }
    }
}

TEST_F(LiveSketchingThreads, AnythingMayComeInAnyOrder) {
    // A fixed seed and this generator give the same numbers everywhere, so a failing round can be
    // repeated. The remainder is used because the results of the standard distributions differ
    // between libraries.
    std::minstd_rand random(22);
    const auto below = [&random](unsigned int limit) { return static_cast<int>(random() % limit); };
    const auto place = [&] {
        // Two declarations fix the order of the draws; as arguments of Point they could be
        // evaluated in either order. The result lies within 100 to 899 by 100 to 699.
        const int x = below(800), y = below(600);
        return Point(static_cast<float>(x + 100), static_cast<float>(y + 100));
    };
    for (int round = 0; round < 20; ++round) {
        LiveSketch sketch(SketchPen(0.5f, static_cast<uint32_t>(round + 1)));
        kx::SketchInputMethod& inputMethod = sketch.inputMethod;
        SketchPen& pen = sketch.pen;
        const auto add = [&](const PenStroke& stroke) {
            inputMethod.addStrokes(strokes({stroke}));
            pen.wait(2000);
        };
        for (int steps = below(40); steps > 0; --steps) {
            const Point here = place();
            // Read without waiting for recognition, so the line may have changed by the time the
            // mark aimed at it is handled.
            const kx::LineData line = lineAt(sketch.field(), here);
            const Point middle = Point::middle(line.p1(), line.p2());
            // Built anew in each step, because the actions refer to that step's points; only one
            // of them is called.
            const std::function<void()> acts[] = {
                [&] {
                    add(pen.polygon({here, place(), place()}));
                },
                [&] {
                    add(pen.through({here, place()}));
                },
                [&] { add(pen.circle(here, 70)); },
                [&] { add(pen.tick(middle, line.p2())); },
                [&] { add(pen.chevron(middle, line.p2())); },
                [&] { add(pen.angleArc(line.p1(), line.p2(), here)); },
                [&] { add(pen.loop(line.p1())); },
                [&] {
                    add(pen.scribble(nivu::Path({line.p1(), line.p2()}).boundingRect()));
                },
                [&] {
                    inputMethod.setGeometryParameters(
                        with(GeometryKeys::MinStrokeSize, static_cast<float>(below(50))));
                },
                [&] {
                    // Acts on one in three of its turns, so the configuration is replaced less
                    // often than the parameters are.
                    if (below(3) == 0)
                        inputMethod.setConfig(sketchConfig());
                },
                [&] {
                    inputMethod.editField([](const InkField& field) {
                        return kx::SketchFormatter::fontifyShapesField(field, {});
                    });
                },
                [&] { inputMethod.settle(); },
                [&] { inputMethod.waitIdle(); },
            };
            acts[below(std::size(acts))]();
        }
        // Odd rounds skip the wait, so the sketch is destroyed while work may still be under way;
        // even ones must end with no unread strokes.
        if (round % 2 == 0) {
            inputMethod.waitIdle();
            EXPECT_EQ(figuresOf(sketch.field()).find("strokes"), std::string::npos) << round;
        }
    }
}

}  // namespace
