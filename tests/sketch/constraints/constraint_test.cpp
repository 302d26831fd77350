// The handle, lists of constraints, their texts, and what becomes of them in a merge.

#include "constrainttest.h"
#include "sketch/constraints/angleconstraintimpl.h"
#include "sketch/constraints/angleratioconstraintimpl.h"
#include "sketch/constraints/boundedvalueconstraintimpl.h"
#include "sketch/constraints/constraintdump.h"
#include "sketch/constraints/junctionconstraintimpl.h"
#include "sketch/constraints/lengthconstraintimpl.h"
#include "sketch/constraints/lengthratioconstraintimpl.h"
#include "sketch/constraints/lengthsumconstraintimpl.h"
#include "sketch/constraints/slopeconstraintimpl.h"
#include "support/collectedlog.h"

namespace constrainttest {
namespace {

// Given where a relation is built from items and a value alone, so that a row below can set it
// against the same relation with a tangible kind.
constexpr auto none = Type::NoTangibleType;

// Draws on the first call only and searches on each one. A second call with the same drawing
// therefore finds its constraints on the same bridges, while a call with a new drawing works on
// equal figures made of other bridges.
ConstraintList searchRichDrawing(BridgedDrawing& d) {
    if (d.bridges.isEmpty()) {
        d.line({100, 100}, {300, 102});
        d.line({302, 100}, {301, 303});
        d.line({200, 50}, {201, 400});
        d.circle({300, 300}, 50);
        d.circle({303, 300}, 55);
        d.circle({600, 300}, 80, 43, 94);
        d.ellipse({200, 200}, 90, 40, 20, 0, 250);
        d.dot({150, 103});
    }
    // The list outlives a call, so what an earlier run left has to go before the new search fills
    // it.
    d.constraints.clear();
    d.detectAll();
    // Has to follow the search: the halves of a line are measured to points that lie on it, and
    // detected connections put such points there.
    d.add(Constraint::createTangibleSubLengthEquality(d.bridges[0], 10));
    d.add(Constraint::create(Type::LengthValue, d.bridges[1], 150));
    d.addInternalConstraints();
    return d.constraints;
}

TEST(ConstraintLists, TheSameSearchRunTwiceCancelsOut) {
    BridgedDrawing d;
    const ConstraintList first = searchRichDrawing(d);
    const ConstraintList second = searchRichDrawing(d);
    // Guards the two checks below, which would also hold for two empty lists.
    EXPECT_GT(first.size(), 60);
    EXPECT_TRUE(Constraint::removeConstraints(first, second).isEmpty());
    EXPECT_TRUE(Constraint::removeConstraints(second, first).isEmpty());

    // The figures are equal here but the bridges are not, so nothing matches and the first list
    // comes back whole.
    BridgedDrawing copy;
    EXPECT_EQ(Constraint::removeConstraints(first, searchRichDrawing(copy)), first);
}

// Weak pointers to the bridges and items are kept beyond the scope of the drawing. One that has
// not expired at the end means that a cycle, or one of the marks, still owns its target.
TEST(ConstraintLists, DroppingListsAndBridgesFreesAllWhileMarksLiveOn) {
    std::vector<nivu::WeakPtr<void>> watched;
    InkRange marks;
    {
        BridgedDrawing d;
        searchRichDrawing(d);
        // Solving, like the backup in the loop, happens while the drawing is alive, so that a
        // reference either of them kept too long would show up in the last check.
        d.solve();
        watched.assign(d.bridges.begin(), d.bridges.end());
        for (const Constraint& constraint : d.constraints) {
            watched.insert(watched.end(), constraint->items().begin(), constraint->items().end());
            constraint->backup();
            marks.append(constraint->buildConstraintRepresentation(d.constraints, nullptr));
        }
    }
    EXPECT_FALSE(marks.isEmpty());
    // The eight bridges alone keep this range from being empty, so the check cannot pass for want
    // of something to watch.
    EXPECT_TRUE(std::ranges::all_of(watched, [](const auto& weak) { return weak.expired(); }));
}

TEST(ConstraintLists, AreFilteredAndMergedByWhatTheyState) {
    BridgedDrawing d;
    const BridgePtr line = d.line({0, 0}, {100, 0}), other = d.line({0, 50}, {100, 50});
    const auto level = [](const BridgePtr& bridge) {
        return Constraint::create(Type::Horizontal, bridge, 5)[0];
    };
    // Makes a new constraint at each call, so the ones in both lists state the same but are
    // separate objects.
    const auto structural = [&] { return Constraint::createInternalBridgeConstraints(line)[0]; };
    const ConstraintList a = {level(line), structural()};
    // Entries 1 and 3 restate a[0], entry 4 restates a[1], and entries 0 and 2 restate each other.
    const ConstraintList b = {level(other), level(line), level(other), level(line), structural()};
    // Merging drops b[1] and b[3], which a[0] already states. It keeps b[0] and b[2] although they
    // are duplicates, since entries of the second list are not held against each other, and it
    // keeps the structural b[4] although a[1] says the same.
    EXPECT_EQ(Constraint::mergeConstraints(a, b), ConstraintList({a[0], a[1], b[0], b[2], b[4]}));
    // Removal makes no exception for structural constraints: b[4] goes here, unlike in the merge
    // above.
    EXPECT_EQ(Constraint::removeConstraints(b, a), ConstraintList({b[0], b[2]}));

    // Set before the filter runs, because a constraint that passes takes over the time stamp of
    // its match.
    b[1]->timeStamp = nivu::TimeStamp(std::int64_t{77});
    // The first four entries leave out the structural one, so a[1] finds no match and only a[0]
    // passes.
    EXPECT_EQ(Constraint::filterConstraints(a, b.mid(0, 4)), ConstraintList({a[0]}));
    EXPECT_EQ(a[0]->timeStamp, b[1]->timeStamp);
}

TEST(ConstraintHandle, MatchesWhatStatesTheSameInOtherWords) {
    BridgedDrawing d;
    // Three lines from one point at 0, 50 and 90 degrees. Their real angles do not matter below,
    // where the values are handed to the constraints directly.
    const BridgePtr x = d.lineAt({0, 0}, 10), y = d.lineAt({0, 0}, 50), z = d.lineAt({0, 0}, 90);
    const ItemPtr p = beginOf(x), q = endOf(x), r = endOf(y);
    // One entry for each of four slopes; the -1 turns the second slope by half a turn.
    const int turned[] = {0, -1, 0, 0};
    const auto junction = [](ItemPtr a, ItemPtr b, Type::TangibleType type) {
        return Constraint::make<JunctionConstraintImpl>(a, b, 1, 1, type);
    };
    const auto length = [&](ItemPtr a, ItemPtr b) {
        return Constraint::make<LengthConstraintImpl>(x->length, a, b, 1, 1, none);
    };
    const auto sum = [&](ItemPtr a, ItemPtr b, ItemPtr c) {
        return Constraint::make<LengthSumConstraintImpl>(x->length, a, b, c, 1, 1);
    };
    // Swapping the ends turns the direction by 180 degrees, so -170 from p to q states the same as
    // 10 from q to p.
    const auto slope = [&](float drawn, ItemPtr a, ItemPtr b) {
        return Constraint::make<SlopeConstraintImpl>(std::make_shared<Slope>(x, radians(drawn)), a,
                                                     b, 1, 1, none);
    };
    // Swapping the two lengths inverts the ratio: 2 one way is 0.5 the other way.
    const auto ratio = [](BridgePtr a, BridgePtr b, float value, Type::TangibleType type) {
        return Constraint::make<LengthRatioConstraintImpl>(a->length, b->length, value, 1, 1, type);
    };
    // Swapping the two slopes changes the sign, so 40 becomes -40. With the second slope turned,
    // 40 becomes 40 - 180 = -140.
    const auto angle = [](BridgePtr a, BridgePtr b, float value, Type::TangibleType type) {
        return Constraint::make<AngleConstraintImpl>(a->slope, b->slope, radians(value), 1, 1,
                                                     type);
    };
    // Compares the angle between the first two slopes with that between the last two. Swapping the
    // pairs, or reversing both at once, keeps the statement at ratio 1; reversing one pair does
    // not.
    const auto angles = [&](BridgeList b, float value) {
        return Constraint::make<AngleRatioConstraintImpl>(b[0]->slope, b[1]->slope, b[2]->slope,
                                                          b[3]->slope, turned, value, 1, 1, none);
    };
    // Swapping the slopes negates both limits and exchanges them: -0.2 to 0.3 becomes -0.3 to 0.2.
    const auto bounds = [](BridgePtr a, BridgePtr b, float lower, float upper) {
        return Constraint::make<BoundedValueConstraintImpl>(a->slope, b->slope, lower, upper);
    };
    // In each row the first constraint must match the second and must not match the third. The
    // tangible kind makes no difference between a point junction and a connection, but it does
    // between equal lengths and equal radii. A ratio of 1.003 still counts as 1, while 1.01 does
    // not, and angles of 40 and 40.1 degrees are told apart.
    const struct {
        Constraint a, same, other;
    } cases[] = {{junction(p, r, Type::PointJunction), junction(r, p, Type::Connection),
                  junction(q, r, Type::PointJunction)},
                 {length(p, q), length(q, p), length(p, r)},
                 {sum(p, q, r), sum(q, p, r), sum(p, r, q)},
                 {slope(-170, p, q), slope(10, q, p), slope(-170, q, p)},
                 {ratio(x, y, 2, none), ratio(y, x, 0.5f, none), ratio(y, x, 2, none)},
                 {ratio(x, y, 1, Type::LengthEquality), ratio(y, x, 1, Type::LengthEquality),
                  ratio(x, y, 1, Type::RadiusEquality)},
                 {angle(x, y, 40, none), angle(y, x, -40, Type::AngleValue), angle(y, x, 40, none)},
                 {angle(x, y, 40, none),
                  Constraint::make<AngleConstraintImpl>(x->slope, y->slope, turned, radians(-140),
                                                        1, 1, none),
                  angle(x, z, 40, none)},
                 {angle(x, y, 0, Type::Parallelism), angle(y, x, -180, Type::Parallelism),
                  angle(x, y, -180, none)},
                 {angle(x, y, 40, Type::AngleValue), angle(x, y, 40.1f, Type::AngleValue),
                  angle(y, x, -40, Type::AngleValue)},
                 {angles({x, y, y, z}, 1), angles({z, y, y, x}, 1.003f), angles({y, x, y, z}, 1)},
                 {angles({x, y, y, z}, 1), angles({y, z, x, y}, 1), angles({x, y, y, z}, 1.01f)},
                 {bounds(x, y, -0.2f, 0.3f), bounds(y, x, -0.3f, 0.2f), bounds(y, x, -0.2f, 0.3f)}};
    for (const auto& c : cases) {
        // The pointer difference prints the index of the failing row.
        EXPECT_TRUE(c.a.matches(c.same, {})) << &c - cases;
        EXPECT_FALSE(c.a.matches(c.other, {})) << &c - cases;
    }
}

TEST(ConstraintHandle, TellsEquallyLongPartsOfALineApartByTheirEnds) {
    BridgedDrawing d;
    const BridgePtr line = d.line({0, 0}, {100, 0});
    d.dot({48, 1});
    d.dot({52, 1});
    // Puts a point on the line at 48 and another at 52, which the halving below needs.
    d.detect({Type::Connection});
    const ConstraintList halves = Constraint::createTangibleSubLengthEquality(line, 10);
    // Each point yields two lengths and then their equality, so entries 2 and 5 are the two
    // equalities. Both say that one part equals the other, but they part the line at different
    // points.
    EXPECT_FALSE(halves[2].matches(halves[5], halves));
    // With the partial flag on one side the differing ends no longer keep the two apart.
    halves[5]->partial = true;
    EXPECT_TRUE(halves[2].matches(halves[5], halves));
}

TEST(ConstraintHandle, KnowsItsRankAndWhatItShares) {
    BridgedDrawing d;
    const BridgePtr first = d.line({0, 0}, {100, 0}), second = d.line({100, 0}, {200, 0});
    const Constraint junction = d.detect({Type::PointJunction})[0];
    const ConstraintList levels = d.detect({Type::Horizontal});
    const Constraint parallel = d.detect({Type::Parallelism})[0];
    EXPECT_EQ(junction.sortCategory(), 0);
    // Asking for a detected junction moves it from rank 0 to rank 1.
    EXPECT_EQ(d.ask({junction})[0].sortCategory(), 1);
    EXPECT_EQ(
        Constraint::createAngleBoundsForSlopes(first->slope, second->slope, 0, 0, 1).sortCategory(),
        1);
    EXPECT_EQ(parallel.sortCategory(), 3);

    // The junction ties end points and the level ties a slope, so they meet in the bridge without
    // having an item in common.
    EXPECT_TRUE(junction.sharesBridgeWith(levels[1]) && !junction.sharesItemWith(levels[1]));
    EXPECT_TRUE(parallel.sharesItemWith(levels[1]));
    EXPECT_FALSE(levels[0].sharesBridgeWith(levels[1]));  // their references have no bridge
    // Gives the implementation if it is of the requested class and null otherwise, so it can be
    // used as a test.
    EXPECT_TRUE(parallel.implementation<AngleConstraintImpl>());
    EXPECT_FALSE(parallel.implementation<SolverConstraintImpl>());
}

TEST(ConstraintHandle, PrintsOnlyWhileTheSolverIsTraced) {
    BridgedDrawing d;
    // The line is 3 degrees off with a tolerance of 5, which gives the score 1 - 3 / (2 * 5) =
    // 0.70 in the texts below.
    const Constraint level = d.ask(Constraint::create(Type::Horizontal, d.lineAt({0, 0}, 3), 5))[0];
    // The number and the state are fixed by hand because both appear in the expected texts.
    level->id = 42;
    level->applicationState = Type::NotApplied;
    {
        const CollectedLog log(nivu::Log::Constraints);
        // An empty handle may be streamed too and prints a text of its own.
        InkDebug(nivu::Log::Constraints) << level << Constraint() << "end";
        EXPECT_EQ(log.text(),
                  "Horizontal   s00-sHo             (#0042) explicit new score=0.70 [NOT applied] "
                  "Empty constraint end \n");
        EXPECT_EQ(level->longName(false), "Horizontal s00-sHo (#0042)");
    }
    // Collects without naming the constraints category. The db() texts are still returned in full,
    // but longName(true) is empty and nothing reaches the log.
    const CollectedLog log;
    EXPECT_STREQ(db(level), "Horizontal s00-sHo (#0042) explicit new score=0.70 [NOT applied] ");
    EXPECT_TRUE(nivu::String(db(level->items()[1])).contains("sHo"));
    EXPECT_TRUE(nivu::String(db(d.bridges[0])).contains("Line bridge 00"));
    EXPECT_TRUE(level->longName(true).isEmpty());
    EXPECT_EQ(log.text(), "");
}

TEST(ConstraintMeasures, FindWhereAPathComesNearestToALine) {
    BridgedDrawing d;
    // The last two points are both 9 above the line, and inter() answers with the earlier one, at
    // 32. The first point is only 5 above the line's continuation, but its foot lies past the end.
    const Path path({{150, 5}, {32, 9}, {60, 9}});
    EXPECT_TRUE(isNear(inter(path, {0, 0}, {100, 0}), {32, 0}));
    // With no better point to choose, the foot may lie beyond the end of the line, at 150. For the
    // same point minDistance() stops at the end, at 100.
    EXPECT_TRUE(isNear(inter(Path({{150, 5}}), {0, 0}, {100, 0}), {150, 0}));
    EXPECT_EQ(inter(Path(), {5, 5}, {100, 5}), Point());
    const BridgePtr line = d.line({0, 0}, {100, 0});
    EXPECT_TRUE(isNear(minDistance(line, path), {60, 0}, 6));
    EXPECT_TRUE(isNear(minDistance(line, Point(150, 5)), {100, 0}));
}

/// Two halves of one line, and an upright line at the far end of the second.
class MergedLines : public testing::Test {
protected:
    /// Whether the constraint has left the two halves.
    bool follows(const Constraint& constraint) {
        // Nothing has been solved in these tests, so the solved values are first filled from the
        // drawn ones.
        for (const BridgePtr& bridge : d.bridges)
            bridge->setOutFromIn();
        // Made once and kept, so that several constraints in one test move to the same merged
        // line. A test that replaces a half must do so before its first call.
        if (!merged)
            merged = ItemBridge::createMergedItemBridge(left, right, 10, 0.1f);
        d.addInternalConstraints();
        // The halves are given up for the merged line. Constraints needed to carry the old meaning
        // over are put into added.
        constraint->replaceItems({upright, merged}, {left, right}, added, d.constraints);
        // An item without a bridge, such as a reference value, counts as having left the halves.
        return std::ranges::none_of(constraint->items(), [this](const ItemPtr& item) {
            return item->itemBridge() == left || item->itemBridge() == right;
        });
    }

    // Must stay ahead of the bridges, whose initializers draw into it.
    BridgedDrawing d;
    BridgePtr left = d.line({100, 100}, {200, 100});
    BridgePtr right = d.line({200, 100}, {300, 100});
    BridgePtr upright = d.line({300, 100}, {300, 200});
    BridgePtr merged;
    ConstraintList added;
};

TEST_F(MergedLines, KeepARightAngleAndAJunctionButNotTheLengthOfAHalf) {
    d.detect({Type::PointJunction});
    const Constraint rightAngle =
        Constraint::create(Type::Perpendicularity, right, upright, 5, nullptr)[0];
    const Constraint junction =
        Constraint::create(Type::PointJunction, right, upright, 5, nullptr)[0];
    EXPECT_TRUE(follows(rightAngle));
    EXPECT_EQ(rightAngle->items(), ItemList({upright->slope, merged->slope}));
    EXPECT_TRUE(follows(junction));
    EXPECT_EQ(junction->items(), ItemList({endOf(merged), beginOf(upright)}));
    // The merged line is 200 long and nothing marks the joint at 200, so a length of 100 for one
    // half has nothing left to refer to.
    EXPECT_FALSE(follows(Constraint::create(Type::LengthValue, right, 100)[0]));
    EXPECT_TRUE(added.isEmpty());
}

TEST_F(MergedLines, KeepTheLengthOfAHalfWhenAnotherLineEndsAtTheJoint) {
    // Starts exactly at the joint, which gives the merged line a point there. It must be drawn
    // before the junctions are detected.
    d.line({200, 100}, {200, 200});
    d.detect({Type::PointJunction});
    const Constraint value = Constraint::create(Type::LengthValue, right, 100)[0];
    ASSERT_TRUE(follows(value));
    EXPECT_TRUE(value->items()[0]->singleValued && value->items()[0]->floatOut() == 1);
    ASSERT_EQ(added.size(), 1);
    // The added constraint measures from the point at the old joint to the merged end, from 200 to
    // 300, and so keeps the length of 100 for the value's second item.
    EXPECT_EQ(added[0]->items(),
              ItemList({merged->point({200, 100}, false), endOf(merged), value->items()[1]}));
}

TEST_F(MergedLines, DoNotKeepASlopeThatWasTurnedRound) {
    // Now the halves run in opposite directions, and the merged line can agree with only one of
    // them.
    right = d.line({300, 100}, {200, 100});
    const bool leftFollows = follows(Constraint::create(Type::Horizontal, left, 5)[0]);
    // Exactly one of the two levels must follow; which one is left open.
    EXPECT_NE(follows(Constraint::create(Type::Horizontal, right, 5)[0]), leftFollows);
}

TEST_F(MergedLines, KeepSlopesOnEitherSideOfAHalfTurn) {
    // The directions are about 179.997 and -179.997 degrees. As numbers they lie almost 360 apart,
    // although the lines differ by less than a hundredth of a degree, so a plain comparison would
    // take one half for turned round.
    left = d.line({200, 100}, {100, 100.005f});
    right = d.line({300, 100.005f}, {200, 100});
    for (const BridgePtr& half : {left, right})
        EXPECT_TRUE(follows(Constraint::create(Type::Horizontal, half, 5)[0]));
}

}  // namespace
}  // namespace constrainttest
