// The graph of the joints, the solve loop and the freezing strategies, on bridges.

#include "drawings.h"
#include "sketch/beautifier/factories/implicitfactory.h"
#include "sketch/beautifier/solveloop.h"
#include "sketch/beautifier/stages.h"
#include "sketch/beautifier/unfreeze.h"

using namespace support::sketch;
using kx::BridgeList;
using kx::Constraint;
using kx::ConstraintData;
using kx::ConstraintList;
using kx::SketchFormatter;
using kx::Unfreeze;

namespace {

/// Settled figures with what is found in them.
struct Bridged {
    // The bridges are built in the initializer list because the detection in the body reads them.
    // Junctions are merged afterwards, so the tests see the merged list.
    explicit Bridged(const Figures& figures) : bridges(kx::buildBridges(withSettled({}, figures))) {
        const auto names = geometry::GeometryParameters().implicitDetected();
        found = kx::mergeJunctions(
            bridges, kx::ImplicitFactory::createFromBridges(bridges, {names, names, false}), false);
    }

    BridgeList bridges;
    ConstraintList found;
};

/// By their place in the drawing, from 1.
std::string numbersOf(const BridgeList& bridges) {
    // Keeps the order of the list, so results check order too. There is no separator, which is
    // unambiguous while numbers stay below 10.
    std::string numbers;
    for (const kx::BridgePtr& bridge : bridges)
        numbers += std::to_string(bridge->drawId);
    return numbers;
}

// Each line starts where the one before it ends, and the last does not return to the first: an
// open path 1-2-3-4.
const Figures chain = {line({0, 0}, {100, 10}), line({100, 10}, {150, 100}),
                       line({150, 100}, {260, 130}), line({260, 130}, {300, 300})};

/// Claims progress at every step, and never makes any.
class Restless : public kx::SolverConstraintImpl {
public:
    explicit Restless(const kx::ItemPtr& item) : SolverConstraintImpl(Existence, NoTangibleType) {
        setItems({item});
    }
    kx::ItemPtr computeItemOut() override { return items().first(); }
    // True whatever the state, so a loop that waits for false would not finish.
    bool fixItemFromInput() override { return true; }
};

}  // namespace

// The walk starts at bridges[1], which has number 2. Depth 0 gives itself, depth 1 adds its
// neighbours 1 and 3, depth 2 reaches 4 through 3, and a larger depth finds nothing more.
TEST(BridgeGraph, JoinedBridgesAreThoseWithinTheDepth) {
    const Bridged figure(chain);
    const std::pair<int, const char*> cases[] = {
        {0, "2"}, {1, "213"}, {2, "2134"}, {SketchFormatter::anyDepth, "2134"}};
    for (const auto& [depth, expected] : cases)
        EXPECT_EQ(
            numbersOf(SketchFormatter::getJoinedBridges(figure.bridges[1], figure.found, depth)),
            expected);
}

TEST(BridgeGraph, ALoopIsAllThatIsMetUntilItCloses) {
    const Figures square = polygon({{0, 0}, {100, 0}, {100, 100}, {0, 100}});
    Figures withSpur = square;
    // The spur leaves from the corner shared by sides 1 and 4, so it is joined to the square
    // without being part of its outline.
    withSpur.push_back(line({0, 0}, {-70, -50}));
    const struct {
        Figures figures;
        const char* loop;
        const char* common;
    } cases[] = {
        {chain, "", ""},
        {polygon({{0, 0}, {200, 30}, {60, 150}}), "132", "132"},
        {square, "1423", "1423"},
        {withSpur, "14523", ""},
    };
    for (const auto& c : cases) {
        const Bridged figure(c.figures);
        EXPECT_EQ(numbersOf(SketchFormatter::getLoopJoinedBridges(figure.bridges[0], figure.found,
                                                                  SketchFormatter::anyDepth)),
                  c.loop);
        EXPECT_EQ(
            numbersOf(SketchFormatter::getConstraintLoopBridges(figure.bridges, figure.found)),
            c.common);
    }
}

TEST(SolveLoop, EndsAlsoWhenAConstraintNeverDoes) {
    const Bridged figure({line({0, 0}, {100, 10})});
    // Returning at all is the main check, since a solver that trusted the reported progress would
    // hang here. The line must then have output, with its end still at (100, 10).
    kx::solveConstraints({Constraint::make<Restless>(figure.bridges[0]->slope)}, figure.bridges);
    ASSERT_TRUE(figure.bridges[0]->hasOutput());
    EXPECT_EQ(kx::endPoint(figure.bridges[0])->pointOut(), Point(100, 10));
}

TEST(SolveLoop, FixedValuesBesideTheLeadersGoFirst) {
    const Bridged figure({line({0, 0}, {100, 0}), line({500, 300}, {500, 600})});
    const Constraint leader = kx::ofType(figure.found, ConstraintData::Projection).first();
    const Constraint level = kx::ofType(figure.found, ConstraintData::Horizontal).first();
    const Constraint elsewhere = kx::ofType(figure.found, ConstraintData::Vertical).first();
    // The horizontal starts last and has to pass both others, while the vertical must stay behind
    // the projection. Moving every fixed value forward would fail the comparison.
    ConstraintList list = {leader, elsewhere, level};
    SketchFormatter::promoteSingleValuedConstraints(list);
    EXPECT_TRUE(list == ConstraintList({level, leader, elsewhere}));
}

TEST(Unfreeze, EachStrategyFreesItsOwnBridges) {
    const Bridged figure(chain);
    const auto request = [&](int first, int second, bool isNew) {
        // Passing one bridge as both sides ties the request to that bridge alone: the new one to
        // number 1, the older one to number 4.
        const Constraint parallel =
            Constraint::create(ConstraintData::Parallelism, figure.bridges[first],
                               figure.bridges[second], 90, nullptr)
                .first();
        parallel->setExplicit(true);
        parallel->isNew = isNew;
        return parallel;
    };
    const ConstraintList requests = {request(0, 0, true), request(3, 3, false)};
    const ConstraintList junctions = kx::ofType(figure.found, ConstraintData::PointJunction);
    // Indexed by the value of UnfreezeType, so reordering the enum means reordering this table.
    // For example, "1234" frees nothing, "23" frees both bridges with requests and "234" just the
    // one with the new request.
    const char* const frozen[] = {"1234", "", "23", "3", "234", "23", "2", ""};
    for (int type = 0; type < std::ssize(frozen); ++type) {
        // A new strategy for each type, so frozen bridges from one build cannot leak into the
        // next.
        Unfreeze strategy(Unfreeze::UnfreezeType(type), figure.bridges,
                          kx::concatenated(requests, figure.found), requests, figure.found,
                          junctions, {}, {});
        strategy.build({requests.last()});
        EXPECT_EQ(numbersOf(strategy.frozenBridges), frozen[type]) << type;
    }
}

TEST(Unfreeze, ADotStaysOnlyWhereFreshInkIsTiedToIt) {
    const kx::InkField settled = withSettled({}, {dot({0, 0}), dot({500, 500})});
    const BridgeList bridges =
        kx::buildBridges(withFresh(settled, {line({2, 1}, {100, 30}), dot({101, 32})}));
    const auto names = geometry::GeometryParameters().implicitDetected();
    const ConstraintList found =
        kx::ImplicitFactory::createFromBridges(bridges, {names, names, false});
    const kx::SplitConstraints split = kx::splitConstraintLists(found);
    EXPECT_EQ(numbersOf(Unfreeze::unfreezeExceptions({}, bridges, {}, found, {}, split.junctions,
                                                     split.connections)),
              "14");
}

TEST(Unfreeze, EveryTrialBeginsAlike) {
    const Bridged figure(polygon({{0, 0}, {200, 30}, {60, 150}}));
    // The point lies exactly on side 1, halfway from (0, 0) to (200, 30), but no detected
    // constraint refers to it, as it is added after detection.
    const kx::ItemPtr unplaced = std::make_shared<kx::SketchPoint>(
        figure.bridges[0], kx::SketchPoint::Internal, Point(100, 15), 0);
    figure.bridges[0]->addPoint(unplaced);
    // Taken once the extra point is in and before the flag and the solving change anything, as
    // this is the state that restore must bring back.
    const kx::SolverSnapshot snapshot(figure.found, figure.bridges);
    figure.found.first()->mInputExhausted = true;
    kx::solveConstraints(figure.found, figure.bridges);
    // Confirms that solving did remove the point; otherwise finding it after the restore would
    // prove nothing.
    ASSERT_FALSE(kx::contains(figure.bridges[0]->pointItems, unplaced));

    snapshot.restore();
    EXPECT_TRUE(kx::contains(figure.bridges[0]->pointItems, unplaced));
    EXPECT_FALSE(figure.found.first()->mInputExhausted);
    EXPECT_FALSE(figure.bridges[1]->slope->hasOutput());
}
