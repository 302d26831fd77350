/*
 * Checks the ink item: what its factories put into path, time and parameters, how items are
 * ordered and hashed, how bounds are measured, and what derived items inherit. An item keeps the
 * time of its end and a duration, from which the times of its points follow. Copies behave as
 * separate values although they can share data, so several tests change one copy and look at the
 * other, and the last one reads the same item from two threads.
 */
#include "ink/inkitem.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <thread>

#include "ink/constraintdata.h"
#include "ink/inkdump.h"
#include "ink/shapedata.h"
#include "support/inkbuilders.h"

using kx::InkItem;
using kx::InkItemUserParams;
using nivu::Path;
using nivu::Point;
using nivu::Rect;
using nivu::TimeStamp;
using support::straightStroke;
using support::stroke;

namespace {

const TimeStamp now(1000);

/// Names what it is asked for, and keeps it as bytes.
struct NamingListener : kx::InkItemUserParamsListener {
    struct Params : InkItemUserParams {
        explicit Params(std::string name) : name(std::move(name)) {}
        std::string name;
    };

    // The name is read from the derived item, so this relies on that item still carrying the
    // parameters of its source, and already having its final points, at the time of the call.
    // Cutting points 2 to 3 out of "red" gives "red from 2, 2 points".
    nivu::SharedPtr<InkItemUserParams> createUserParamsFrom(const InkItem&, const InkItem& derived,
                                                            int firstPoint,
                                                            const nivu::Transform&) override {
        return std::make_shared<Params>(nameOf(derived) + " from " + std::to_string(firstPoint) +
                                        ", " + std::to_string(derived.length()) + " points");
    }
    std::vector<char> fromUserParamsToBytes(const InkItem& item,
                                            nivu::SharedPtr<InkItemUserParams>) override {
        const std::string name = nameOf(item);
        return std::vector<char>(name.begin(), name.end());
    }
    nivu::SharedPtr<InkItemUserParams> fromBytesToUserParams(
        const InkItem&, const std::vector<char>& bytes) override {
        return std::make_shared<Params>(std::string(bytes.begin(), bytes.end()));
    }

    // Parameters that are missing or of another type both give "none", as the cast then yields
    // null.
    static std::string nameOf(const InkItem& item) {
        const auto params = std::dynamic_pointer_cast<Params>(item.userParams());
        return params ? params->name : "none";
    }
};

}  // namespace

TEST(InkItem, FactoriesGivePathsThatSayWhatTheItemIs) {
    const InkItem box = InkItem::createCharBox(Rect(10, 20, 30, 40), now);
    // The path of a box holds just two opposite corners: x runs from 10 to 10 + 30 and y from 20 +
    // 40 back to 20.
    EXPECT_EQ(box.path().points(), (std::vector<Point>{{10, 60}, {40, 20}}));
    EXPECT_EQ(box.boundingRect(), Rect(10, 20, 30, 40));
    EXPECT_EQ(InkItem::createFlowMarker(7, now).flowMarker(), 7);
    EXPECT_EQ(straightStroke(3).flowMarker(), -1);
    // A holder for no characters still has one point, so it does not become an empty item.
    EXPECT_EQ(InkItem::createStringHolder(0, now).length(), 1);
    EXPECT_EQ(InkItem::createStringHolder(3, now).path().points(),
              (std::vector<Point>{{0, 0}, {1, 0}, {2, 0}}));
    const InkItem drawn = InkItem::createStroke(Path(), TimeStamp(900), now);
    // Of the two times given, the later one is kept as the time stamp; the start survives as the
    // duration, 1000 - 900.
    EXPECT_EQ(drawn.timeStamp(), now);
    EXPECT_EQ(drawn.duration(), 100u);
}

TEST(InkItem, PrimitivesNeedTheirOwnKindOfRecord) {
    const auto dot = std::make_shared<kx::DotData>();
    dot->setPosition(Point(3, 4));
    const auto line = std::make_shared<kx::LineData>();
    const auto constraint = std::make_shared<kx::ConstraintData>(kx::ConstraintData::Slope,
                                                                 kx::ConstraintData::Vertical);

    const InkItem dotItem = InkItem::createDot(dot, TimeStamp(900), now);
    EXPECT_EQ(dotItem.path().points(), std::vector<Point>{Point(3, 4)});
    EXPECT_EQ(dotItem.typeParams(), dot);
    EXPECT_EQ(dotItem.duration(), 100u);
    EXPECT_TRUE(InkItem::createLine(line, now).is(InkItem::Line));
    EXPECT_TRUE(InkItem::createConstraint(constraint, Path(), now).is(InkItem::Constraint));

    // A record of the wrong kind and a null one are turned down alike, with an empty item in place
    // of an error.
    for (const auto& other : {nivu::SharedPtr<nivu::Data>(line), nivu::SharedPtr<nivu::Data>()}) {
        EXPECT_EQ(InkItem::createDot(other, now), InkItem());
        EXPECT_EQ(InkItem::createArc(other, kx::InkRange(), now), InkItem());
        EXPECT_EQ(InkItem::createConstraint(other, Path(), now), InkItem());
    }
    EXPECT_EQ(InkItem::createLine(dot, now), InkItem());
}

TEST(InkItem, ArcRunsFromWhereTheDrawingBeganToWhereItEnded) {
    const auto arc = std::make_shared<kx::ArcData>();
    arc->setCenter(5, 0);
    arc->setMaxRadius(4);
    arc->setMinRadius(4);
    arc->setSweepAngle(nivu::geom::PI);
    const InkItem exact = InkItem::createArc(arc, kx::InkRange(), now);
    EXPECT_EQ(exact.path(), arc->toPath(nivu::PrimitiveData::DefaultSamplingStep));

    kx::InkRange drawn(stroke({{0, 0}, {5, 5}}, 100));
    drawn.append(kx::ItemRange(stroke({{6, 5}, {10, 0}}, 200)));
    const std::vector<Point> points = InkItem::createArc(arc, drawn, now).path().points();
    // The arc has radius 4 around (5, 0) and so reaches from x 1 to x 9 only, while the ink runs
    // from x 0 to x 10. The first and last ink points are therefore added around the exact path,
    // which makes two points more.
    ASSERT_EQ(points.size(), exact.path().points().size() + 2);
    EXPECT_EQ(points.front(), Point(0, 0));
    EXPECT_EQ(points[1], exact.path().elementAt(0));
    EXPECT_EQ(points.back(), Point(10, 0));
}

TEST(InkItem, PointsAreSpreadEvenlyOverItsTime) {
    InkItem item = straightStroke(5);
    item.setDuration(100);
    // Five points have four steps of 25 between 900 and 1000, so point 1 falls on 925. Numbers
    // outside the item are held to its first or last point.
    const std::pair<int, int> times[] = {{-3, 900}, {0, 900},  {1, 925},
                                         {2, 950},  {4, 1000}, {9, 1000}};
    for (const auto& [point, time] : times)
        EXPECT_EQ(item.timeStampAt(point), TimeStamp(time)) << point;

    InkItem tenMinutes = straightStroke(3601, 600000);
    // Here 3600 steps times 600000 is 2,160,000,000, more than a 32-bit int holds, so arithmetic
    // done in int would give wrong times.
    tenMinutes.setDuration(600000);
    EXPECT_EQ(tenMinutes.timeStampAt(0), TimeStamp(0));
    EXPECT_EQ(tenMinutes.timeStampAt(1800), TimeStamp(300000));
}

TEST(InkItem, StandsInOrderOfTimeThenKindThenDurationThenPoints) {
    const InkItem marker = InkItem::createFlowMarker(9, now);
    InkItem longer = stroke({{0, 0}});
    longer.setDuration(10);
    // The first stroke wins by its time of 999 despite its large coordinates, and the marker goes
    // before strokes of the same moment. Among the strokes x weighs more than y, so (1, 5)
    // precedes (2, 1). The last has a single point at the origin, but its longer duration puts it
    // behind the others.
    const std::vector<InkItem> ordered = {
        stroke({{9, 9}}, 999),
        marker,
        stroke({{9, 9}}),
        stroke({{0, 0}, {1, 5}}),
        stroke({{0, 0}, {2, 1}}),
        stroke({{0, 0}, {2, 2}}),
        longer,
    };
    for (size_t i = 0; i < ordered.size(); ++i) {
        // Each pair is tried both ways, and each item against itself, so the four operators must
        // agree on one strict order.
        for (size_t j = 0; j < ordered.size(); ++j) {
            EXPECT_EQ(ordered[i] < ordered[j], i < j) << ordered[i] << ordered[j];
            EXPECT_EQ(ordered[i] <= ordered[j], i <= j);
            EXPECT_EQ(ordered[i] > ordered[j], i > j);
            EXPECT_EQ(ordered[i] == ordered[j], i == j);
        }
    }
    EXPECT_EQ(stroke({{1, 2}}), stroke({{1, 2}}));
    EXPECT_EQ(stroke({{1, 2}}).hashCode(), stroke({{1, 2}}).hashCode());
}

TEST(InkItem, SyntheticItemsOfOneMomentDiffer) {
    // Nothing but the time can tell these two apart, so the factory has to give each item its own
    // when none is passed.
    EXPECT_NE(InkItem::createStringHolder(1), InkItem::createStringHolder(1));
    EXPECT_NE(InkItem::createCharBox(Rect()), InkItem::createCharBox(Rect()));
    // A space behind typed text has a time that is still to come.
    const nivu::TimeStamp ahead = InkItem::createStringHolder(1).timeStamp().shifted(1000);
    // The result is dropped on purpose: creating the item is enough to make later untimed ones
    // come after its time.
    InkItem::createStringHolder(1, ahead);
    EXPECT_GT(InkItem::createStringHolder(1).timeStamp(), ahead);
    // The largest possible time must not be followed in the same way, as nothing could come after
    // it. The next untimed item therefore still lies less than 1000 past ahead.
    InkItem::createStringHolder(1, nivu::TimeStamp(std::numeric_limits<std::int64_t>::max()));
    EXPECT_LT(InkItem::createStringHolder(1).timeStamp(), ahead.shifted(1000));
}

TEST(InkItem, BoundsAreNeverFlat) {
    const struct {
        InkItem item;
        Rect bounds;
        Point barycenter;
    } cases[] = {
        {stroke({{3, 4}}), Rect(3, 4, 0.0001f, 0.0001f), Point(3, 4)},
        {stroke({{0, 5}, {10, 5}}), Rect(0, 5, 10, 0.0001f), Point(5, 5)},
        {stroke({{0, 0}}), Rect(), Point()},
        {InkItem::createStringHolder(5, now), Rect(), Point()},
        {InkItem(), Rect(), Point()},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.item.boundingRect(), c.bounds) << c.item;
        EXPECT_EQ(c.item.barycenter(), c.barycenter) << c.item;
    }
    // An empty rectangle must not pull the union towards the origin.
    EXPECT_EQ(InkItem::boundingRect(nivu::List<InkItem>{cases[2].item, cases[1].item}),
              cases[1].bounds);
    // Near 2000 neighbouring floats lie about 0.00012 apart, so a height worked out as bottom
    // minus top would not come back as 0.0001.
    EXPECT_EQ(stroke({{0, 2000}, {10, 2000}}).boundingRect().getHeight(), 0.0001f);
    const Rect lowOnThePage = stroke({{3000, 5000}, {3010, 5000}}).boundingRect();
    // Near 5000 the spacing is about 0.0005, so adding 0.0001 to the top changes nothing; the
    // overlap test must still find this line.
    EXPECT_TRUE(lowOnThePage.intersects(Rect(2990, 4990, 20, 20)));
}

TEST(InkItem, ChangesStayWithTheOneThatIsChanged) {
    InkItem item = stroke({{3, 4}, {5, 8}});
    // Asking for the bounds before the path changes would expose an old measurement that outlives
    // the change.
    const Rect before = item.boundingRect();
    const InkItem copy = item;
    item.setPath(stroke({{0, 0}, {1, 1}}).path());
    EXPECT_EQ(item.boundingRect(), Rect(0, 0, 1, 1));
    EXPECT_EQ(copy.boundingRect(), before);
    // Changing one empty item must not reach the others, even if they share their data; the next
    // line looks at a new one.
    InkItem().setType(InkItem::Stroke);
    EXPECT_EQ(InkItem().type(), InkItem::StringHolder);
}

TEST(InkItem, DerivedItemsKeepTimeAndKind) {
    const auto line = std::make_shared<kx::LineData>();
    line->setP2(10, 0);
    const nivu::Transform twice(2, 2, 1, 0);
    // The transform doubles and then shifts x by 1, so the end of the line at 10 lands on 21. The
    // record of the line is not carried along, as it describes the line before the mapping.
    const InkItem mapped = InkItem::createLine(line, TimeStamp(900), now).mapped(twice);
    EXPECT_TRUE(mapped.is(InkItem::Line));
    EXPECT_EQ(mapped.path().lastElement(), Point(21, 0));
    EXPECT_EQ(mapped.timeStamp(), now);
    EXPECT_EQ(mapped.duration(), 100u);
    EXPECT_EQ(mapped.typeParams(), nullptr);

    const InkItem holder = InkItem::createStringHolder(2, now);
    // A text holder has no real geometry to map, so it comes back sharing its data.
    EXPECT_TRUE(holder.mapped(twice).sharesDataWith(holder));
    EXPECT_EQ(InkItem::createFlowMarker(7, now).mapped(twice).flowMarker(), 7);

    // Ranges include both ends and are clipped to points 0 to 9: {8, 2147483647} leaves points 8
    // and 9, and the end must not overflow when one is added. A range wholly outside leaves
    // nothing.
    const std::pair<kx::IntegerRange, int> cuts[] = {
        {{2, 4}, 3}, {{-5, 0}, 1}, {{8, 2147483647}, 2}, {{12, 14}, 0}, {{}, 0}};
    for (const auto& [range, length] : cuts)
        EXPECT_EQ(straightStroke(10).simplified(range).length(), length) << range.begin();
    const InkItem box = InkItem::createGuideBox(Rect(0, 0, 1, 1), now);
    // Half a box would make no sense, so a cut that keeps a point keeps both corners.
    EXPECT_EQ(box.simplified({0, 0}), box);
    EXPECT_TRUE(box.simplified({}).isEmpty());
}

TEST(InkItem, ListenerNamesTheDataOfDerivedItems) {
    NamingListener listener;
    InkItem item = straightStroke(5);
    item.setUserParams(std::make_shared<NamingListener::Params>("red"), nullptr);
    // Without a listener the parameters pass to the derived item as they are, but there is nobody
    // to turn them into bytes.
    EXPECT_EQ(NamingListener::nameOf(item.mapped(nivu::Transform(2, 2, 0, 0))), "red");
    EXPECT_EQ(item.getSerializedUserParams(), std::vector<char>());

    EXPECT_TRUE(item.updateUserParamsListener(&listener));
    EXPECT_FALSE(item.updateUserParamsListener(&listener));
    // The result tells whether the listener changed. Null is refused rather than taken as a
    // removal, as the listener found on the part below shows.
    EXPECT_FALSE(item.updateUserParamsListener(nullptr));
    const InkItem part = item.simplified({2, 3});
    EXPECT_EQ(NamingListener::nameOf(part), "red from 2, 2 points");
    EXPECT_EQ(part.userParamsListener(), &listener);

    InkItem read = straightStroke(5);
    read.setSerializedUserParams(item.getSerializedUserParams());
    EXPECT_EQ(NamingListener::nameOf(read), "none") << "nobody to read the bytes";
    read.setUserParams(nullptr, &listener);
    // The bytes have to be set again, since those given before the listener was there were not
    // read.
    read.setSerializedUserParams(item.getSerializedUserParams());
    EXPECT_EQ(NamingListener::nameOf(read), "red");

    // The base class gives no parameters and no bytes, so with it as listener the derived item
    // ends up without any.
    kx::InkItemUserParamsListener indifferent;
    item.updateUserParamsListener(&indifferent);
    EXPECT_EQ(item.mapped(nivu::Transform()).userParams(), nullptr);
    EXPECT_EQ(item.getSerializedUserParams(), std::vector<char>());
}

TEST(InkItem, IsOrderedWhateverItsPointsAre) {
    const auto at = [](float x, float y) { return support::stroke({{x, y}, {1, 1}}); };
    const float nan = std::nanf("");
    // NaN stands behind each number, infinity included, and counts as equal to itself, so that for
    // two NaN in x the y decides. Without such a rule the items would have no consistent order.
    const InkItem ascending[] = {at(0, 0), at(0, nan), at(HUGE_VALF, 0), at(nan, 1), at(nan, 2)};
    for (const InkItem& a : ascending)
        for (const InkItem& b : ascending)
            EXPECT_EQ(a <= b, &a <= &b) << &a - ascending << " " << &b - ascending;
    EXPECT_EQ(at(nan, 0), at(nan, -0.0f));
    // Equal items need equal hash codes, so neither the payload of a NaN nor the sign of a zero
    // may enter the hash.
    EXPECT_EQ(at(nan, 0).hashCode(), at(std::nanf("1"), -0.0f).hashCode());
}

TEST(InkItemThreads, ReadersOfOneItemSeeTheWholeBounds) {
    for (int round = 0; round < 50; ++round) {
        // Each round needs a new item, because only one not yet measured lets both threads ask for
        // its bounds for the first time together.
        const InkItem shared = stroke({{1, 2}, {11, 22}});
        const auto read = [item = shared] {
            EXPECT_EQ(item.boundingRect(), Rect(1, 2, 10, 20));
            EXPECT_EQ(item.barycenter(), Point(6, 12));
            EXPECT_NE(InkItem::createStringHolder(1), InkItem::createStringHolder(1));
        };
        // The thread gets a copy of the lambda, whose item is in turn a copy of the shared one, so
        // both threads work on common data through separate objects.
        std::thread other(read);
        read();
        other.join();
    }
}
