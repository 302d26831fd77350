/*
 * Checks the bookkeeping of constraint records: how the category answers to the explicit and
 * implied switches, what a backup brings back, what a shared copy consists of, and that ids stay
 * unique across threads. Ids come from a counter common to all records, so the tests rely on the
 * distance between two ids and not on their values.
 */
#include "ink/constraintdata.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

#include "support/inkbuilders.h"

using kx::ConstraintData;

TEST(ConstraintData, StructuralKindsKeepTheirCategory) {
    ConstraintData slope(ConstraintData::Slope, ConstraintData::Horizontal);
    // A structural record refuses the switch by returning false and keeps its category, whereas
    // setting the category it already has succeeds.
    EXPECT_FALSE(slope.setExplicit(true));
    EXPECT_EQ(slope.category, ConstraintData::Structural);
    EXPECT_TRUE(slope.setCategory(ConstraintData::Structural));

    ConstraintData ratio(ConstraintData::LengthRatio, ConstraintData::LengthEquality);
    // This holds only while no other record is created between the two.
    EXPECT_EQ(ratio.id, slope.id + 1);
    EXPECT_EQ(ratio.category, ConstraintData::Implicit);
    EXPECT_TRUE(ratio.setExplicit(true));
    EXPECT_EQ(ratio.category, ConstraintData::Explicit);
    EXPECT_TRUE(ratio.setImplied(true));
    EXPECT_EQ(ratio.category, ConstraintData::Implied);
    // Taking the implied state back leads to Implicit, not to the Explicit that was set before it.
    EXPECT_TRUE(ratio.setImplied(false));
    EXPECT_EQ(ratio.category, ConstraintData::Implicit);
}

TEST(ConstraintData, RestoresWhatATrialChanged) {
    ConstraintData data(ConstraintData::Angle, ConstraintData::AngleValue);
    data.score = 1;
    // Without an earlier backup, restore has to leave the record alone.
    data.restore();
    EXPECT_EQ(data.score, 1) << "nothing was kept yet";

    data.backup();
    data.score = 0.5f;
    data.setExplicit(true);
    data.referencePoints[3] = nivu::Point(1, 2);
    data.itemRanges[1] = kx::InkRange(support::straightStroke(3));
    // The weight is not part of the backup, so the 7 outlives the restore, unlike score, category,
    // points and ranges.
    data.weight = 7;
    data.restore();
    EXPECT_EQ(data.score, 1);
    EXPECT_EQ(data.category, ConstraintData::Implicit);
    EXPECT_EQ(data.referencePoints[3], ConstraintData::noPoint);
    EXPECT_TRUE(data.itemRanges[1].isEmpty());
    EXPECT_EQ(data.weight, 7);
}

TEST(ConstraintData, SharesJustTheRecordOfASolverConstraint) {
    struct SolverConstraint : ConstraintData {
        using ConstraintData::ConstraintData;
    };
    SolverConstraint solved(ConstraintData::Length, ConstraintData::LengthValue);
    solved.score = 0.5f;
    const nivu::SharedPtr<nivu::Data> shared = solved.shared();
    const nivu::Data& record = *shared;
    // The exact type matters: the copy must be a plain ConstraintData, without the derived part,
    // yet keep the id and score of its source.
    ASSERT_EQ(typeid(record), typeid(ConstraintData));
    EXPECT_EQ(static_cast<const ConstraintData&>(record).id, solved.id);
    EXPECT_EQ(static_cast<const ConstraintData&>(record).score, 0.5f);
}

TEST(ConstraintDataThreads, NoTwoRecordsShareAnId) {
    constexpr int count = 2000;
    std::vector<int> ids[2];
    const auto make = [&ids](int thread) {
        // Each thread fills its own vector, so the id counter is the only thing they contend for.
        // The vectors are compared after the join.
        for (int i = 0; i < count; ++i)
            ids[thread].push_back(
                ConstraintData(ConstraintData::Angle, ConstraintData::AngleValue).id);
    };
    std::thread other(make, 1);
    make(0);
    other.join();
    std::set<int> all(ids[0].begin(), ids[0].end());
    all.insert(ids[1].begin(), ids[1].end());
    // A set drops duplicates, so one id handed out twice would leave fewer than 4000 entries.
    EXPECT_EQ(all.size(), 2u * count);
}
