#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <optional>

#include "ink/inkrange.h"

// The record that a constraint of a sketch travels in.

namespace kx {

/// The part of a constraint's record that `ConstraintData::backup` keeps.
struct ConstraintState {
    /// The solver's kind.
    enum AtomicType : int {
        BoundedValue = 0,
        Projection = 1,
        Slope = 2,
        Length = 3,
        Junction = 4,
        Angle = 5,
        AngleRatio = 6,
        LengthRatio = 8,
        LengthSum = 9,
        Existence = 11,
        UnsetAtomicType = 12  ///< until a reader has filled the record
    };
    /// The kind that the user sees.
    enum TangibleType : int {
        PointJunction = 0,
        Connection,
        CenterJunction,
        Horizontal,
        Vertical,
        AngleAttraction,
        Parallelism,
        Perpendicularity,
        LengthEquality,
        LengthValue,
        RadiusEquality,
        AngleEquality,
        AngleValue,
        SubLengthEquality,
        NoTangibleType
    };
    /// How the constraint came about.
    enum Category : int { Structural = 0, Explicit, Implied, Implicit };
    enum ApplicationState : int { NotSolved = 0, Applied, NotApplied };

    /// Stands for a point that is not set.
    static constexpr nivu::Point noPoint = nivu::Point(-1, -1);

    AtomicType atomicType = UnsetAtomicType;
    TangibleType tangibleType = NoTangibleType;
    Category category = Implicit;
    float score = 0;
    float tolerance = 0;  ///< with which the detector found the constraint
    float value = 0;      ///< imposed: a ratio, a length or an angle
    /// What the solved drawing has in its place.
    float measuredValue = std::numeric_limits<float>::max();
    bool isNew = false;    ///< made by the latest user action
    bool partial = false;  ///< asked for, but its value is still missing
    ApplicationState applicationState = NotSolved;
    nivu::Point gesturePoint = noPoint;
    nivu::Path gesturePath;
    nivu::Point anchorPoint = noPoint;  ///< on the constrained geometry
    nivu::TimeStamp timeStamp;
    std::array<nivu::Point, 4> referencePoints = {noPoint, noPoint, noPoint, noPoint};
    std::array<InkRange, 4> itemRanges;  ///< the ink behind the first four solver items
};

/// The record of one sketch constraint.
class ConstraintData : public nivu::Data, public ConstraintState {
public:
    /// The slope item of an angle (0, 1) or of an angle ratio (0 to 3).
    enum SlopeName { Slope0 = 0, Slope1, Slope2, Slope3, NoSlope };

    /// Takes the next id.
    ConstraintData(AtomicType atomicType, TangibleType tangibleType);

    bool setCategory(Category category);
    bool setExplicit(bool isExplicit) { return setCategory(isExplicit ? Explicit : Implicit); }
    bool setImplied(bool isImplied) { return setCategory(isImplied ? Implied : Implicit); }
    virtual void backup();
    /// Without effect before the first `backup`.
    virtual void restore();
    nivu::SharedPtr<nivu::Data> shared() const;

    std::int32_t id;
    nivu::SharedPtr<InkItemUserParams> userParams;            ///< of the constraint's mark item
    InkItemUserParamsListener* userParamsListener = nullptr;  ///< not owned
    float weight = 0;                                         ///< for sorting

private:
    std::optional<ConstraintState> saved;
};

}  // namespace kx
