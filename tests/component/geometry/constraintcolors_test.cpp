/*
 * Checks which colour of the list a constraint mark gets. Marks whose measures look alike share a
 * colour, others take the next free one, and beginWrite starts the round after which unused
 * colours return. The fixture keeps one ConstraintColors across the calls of a test, so their
 * order matters.
 */
#include "component/geometry/constraintcolors.h"

#include <gtest/gtest.h>

using geometry::GeometryKeys;
using geometry::GeometryParameters;
using kx::ConstraintData;
using nivu::Color;
using nivu::geom::halfPI;
using nivu::geom::PI;

namespace {

class ConstraintColors : public testing::Test {
protected:
    /// The place of the mark's colour in the list.
    long colorOf(ConstraintData::TangibleType type, float measure, bool partial = false) {
        // A colour that is not in the list gives the length of the list, which none of the
        // expected places equals.
        const nivu::List<Color> list = parameters.constraintColorList();
        const auto brush = colors.computeConstraintBrush(parameters, type, true, partial, measure);
        return std::ranges::find(list, brush.color()) - list.begin();
    }
    long length(float measure) { return colorOf(ConstraintData::LengthEquality, measure); }

    GeometryParameters parameters;
    geometry::ConstraintColors colors;
};

// Directions are compared modulo PI: 0.80 - PI is 0.02 from 0.78 and shares, and the two values
// beside plus and minus halfPI are 0.01 apart. The same 0.02 parts two angle values.
TEST_F(ConstraintColors, MeasuresThatLookAlikeShareOne) {
    const struct {
        ConstraintData::TangibleType type;
        float first, second;
        bool share;
    } cases[] = {
        {ConstraintData::LengthValue, 100, 100.05f, true},
        {ConstraintData::LengthValue, 100, 100.25f, false},
        {ConstraintData::Parallelism, 0.78f, 0.80f - PI, true},
        {ConstraintData::Parallelism, halfPI - 0.005f, -halfPI + 0.005f, true},
        {ConstraintData::Parallelism, halfPI - 0.05f, -halfPI + 0.005f, false},
        {ConstraintData::AngleValue, 0.78f, 0.80f, false},
        {ConstraintData::AngleEquality, 0.78f, 0.785f + PI, true},
    };
    for (const auto& c : cases) {
        colors = {};
        EXPECT_EQ(colorOf(c.type, c.first), 0);
        EXPECT_EQ(colorOf(c.type, c.second), c.share ? 0 : 1) << c.first << " " << c.second;
    }
}

TEST_F(ConstraintColors, LengthsDirectionsAndAnglesCountApartAndFirstMarksTakeNone) {
    // The partial mark shows the first colour without taking it, so length 1 still gets place 0.
    EXPECT_EQ(colorOf(ConstraintData::LengthEquality, 7, true), 0);
    EXPECT_EQ(length(1), 0);
    EXPECT_EQ(colorOf(ConstraintData::Parallelism, 0.5f), 0);
    EXPECT_EQ(colorOf(ConstraintData::AngleValue, 0.2f), 0);
}

TEST_F(ConstraintColors, AColorIsFreeAfterAWriteWithoutItsMeasure) {
    length(10);
    length(20);
    colors.beginWrite();
    // Lengths 10 and 20 hold places 0 and 1 from the write before, so 30 gets 2. That write ends
    // without 10, which is why 40 gets place 0 in the next.
    EXPECT_EQ(length(30), 2);
    EXPECT_EQ(length(20), 1);
    colors.beginWrite();
    EXPECT_EQ(length(40), 0);
    EXPECT_EQ(length(20), 1);
}

TEST_F(ConstraintColors, WhenAllAreTakenTheyComeInTurnAlsoFromAShorterList) {
    // With nine colours the lengths 9, 10 and 11 come round to places 0, 1 and 2.
    for (int i = 0; i < 12; ++i)
        EXPECT_EQ(length(static_cast<float>(i)), i % 9);
    parameters.setConstraintColorList(parameters.constraintColorList().mid(4, 2));
    EXPECT_EQ(length(50), 0);
}

// Both signs of a right angle count. The flag before the partial one chooses between the
// perpendicular brush and the common one.
TEST_F(ConstraintColors, RightAnglesHaveTheColorOfTheirBrush) {
    for (const auto type : {ConstraintData::Perpendicularity, ConstraintData::AngleValue}) {
        EXPECT_EQ(colors.computeConstraintBrush(parameters, type, true, false, -halfPI),
                  parameters.value(GeometryKeys::PerpendicularBrush));
        EXPECT_EQ(colors.computeConstraintBrush(parameters, type, false, false, halfPI),
                  parameters.value(GeometryKeys::ConstraintBrush));
    }
}

}  // namespace
