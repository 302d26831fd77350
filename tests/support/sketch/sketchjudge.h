#pragma once

// Reads a beautified field as its user would: by the primitives that are drawn.

#include <string>
#include <vector>

#include "ink/constraintdata.h"
#include "ink/field/inkfield.h"
#include "ink/shapedata.h"
#include "sketch/items/planegeometry.h"

namespace support::sketch {

/// How far what is reported may be from holding.
struct Margins {
    float length = 0.06f;
    float degrees = 0.5f;  ///< twice as many between two angles
};

/// A dot, or a line or curve with all the pieces into which it is cut.
struct Whole {
    explicit Whole(const kx::Segment& segment);

    float direction() const { return nivu::directionAngle(from, to); }
    float kink() const;
    /// From its points. Other figures are cut where something meets them; an ellipse is not.
    float distanceTo(nivu::Point place) const;

    kx::InkRange ink;
    std::vector<nivu::Point> points;
    const kx::ArcData* curve = nullptr;
    nivu::Point from, to;  ///< the points that are farthest apart
};

std::vector<Whole> wholesOf(const kx::InkField& field);

/// One line for each complete constraint that the field reports and its primitives do not
/// fulfil, for each line with a kink and for ink that is not finite; empty when all is well.
std::string brokenPromises(const kx::InkField& field, Margins margins = {});

/// The records of the constraints that a user can see.
std::vector<kx::ConstraintData> reported(const kx::InkField& field);
/// How many complete constraints of the type the field has.
int countOf(const kx::InkField& field, kx::ConstraintData::TangibleType type);
/// What the user asked for, in the order of the types, as "right angle, length, first parallel".
std::string requestsOf(const kx::InkField& field);

std::vector<kx::LineData> linesOf(const kx::InkField& field);
std::vector<kx::ArcData> arcsOf(const kx::InkField& field);
float lengthOf(const kx::LineData& line);
/// Of the angle at a vertex, from 0 to 180.
float degreesAt(nivu::Point vertex, nivu::Point towards1, nivu::Point towards2);
/// How far the point that moved most is from all points of the other field: ends, dots, centres.
float largestMove(const kx::InkField& before, const kx::InkField& after);

}  // namespace support::sketch
