#pragma once

namespace geometry {

/// The names by which the settings of geometric sketching are set and read.
struct GeometryKeys {
    /// Bit n stands for the tangible type n of `kx::ConstraintData`.
    enum ConstraintName : int {
        PointJunction = 1 << 0,
        Connection = 1 << 1,
        CenterJunction = 1 << 2,
        Horizontal = 1 << 3,
        Vertical = 1 << 4,
        AngleAttraction = 1 << 5,
        Parallelism = 1 << 6,
        Perpendicularity = 1 << 7,
        LengthEquality = 1 << 8,
        LengthValue = 1 << 9,
        RadiusEquality = 1 << 10,
        AngleEquality = 1 << 11,
        AngleValue = 1 << 12,
        SubLengthEquality = 1 << 13,
        NoConstraint = 1 << 14
    };

    /// Sizes are in the unit of the ink.
    enum FloatParameter : int {
        SingleTapMaxDuration = 0,  ///< milliseconds
        DotWidth,
        AngleMarkRadius,
        AngleMarkSpacing,  ///< between the arcs at one vertex
        LengthMarkSize,
        LengthMarkAngle,  ///< degrees
        PerpendicularMarkSize,
        ParallelMarkSize,
        JunctionMarkRadius,
        MinStrokeSize,
        EllipseRatio,
        Spare11,  ///< kept for the host
        Spare12,  ///< kept for the host
        DrawingWidth,
        DrawingHeight
    };

    enum BooleanParameter : int {
        ShowAllAppliedConstraints = 0,  ///< else only those that were newly applied
        DotRecognition
    };

    enum BrushParameter : int {
        DefaultBrush = 0,  ///< kept for the host
        ConstraintBrush,
        PerpendicularBrush,
        AngleBrush,
        LengthBrush,
        ParallelBrush
    };
};

}  // namespace geometry
