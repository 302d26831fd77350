#pragma once

#include <initializer_list>

#include "sketch/constraints/constraint.h"
#include "support/sketch/figures.h"

namespace support {

/// Recognised pen strokes as bridges, with the constraints that shall hold between them: the
/// solver without the beautifier around it. Angles are in degrees; each stroke is a second younger
/// than the one before.
///
/// While it lives, the solver's tolerances are those of a page of the default size.
class BridgedDrawing {
public:
    static constexpr float lengthTolerance = 10;
    static constexpr float angleTolerance = 5;

    BridgedDrawing();
    ~BridgedDrawing();
    BridgedDrawing(const BridgedDrawing&) = delete;
    BridgedDrawing& operator=(const BridgedDrawing&) = delete;

    kx::BridgePtr dot(nivu::Point position);
    kx::BridgePtr line(nivu::Point from, nivu::Point to);
    kx::BridgePtr lineAt(nivu::Point from, float direction, float length = 100);
    kx::BridgePtr circle(nivu::Point center, float radius, float start = 0, float sweep = 360);
    kx::BridgePtr ellipse(nivu::Point center, float maxRadius, float minRadius, float orientation,
                          float start = 0, float sweep = 360);

    /// Keeps the constraints for solving, and hands them back.
    kx::ConstraintList add(const kx::ConstraintList& found);
    /// Likewise, as what the user has just asked for.
    kx::ConstraintList ask(const kx::ConstraintList& wanted);
    /// Adds what the factories of these types find on all bridges and pairs of them.
    kx::ConstraintList detect(std::initializer_list<kx::ConstraintData::TangibleType> types);
    kx::ConstraintList detectAll();
    kx::ConstraintList addInternalConstraints();
    /// Adds the internal constraints and solves; whether all constraints were applied.
    bool solve();

    kx::BridgeList bridges;
    kx::ConstraintList constraints;

private:
    template <class Data>
    kx::BridgePtr draw(const Data& data);

    figures::Precision precision;
    float toleranceBefore;
};

kx::ItemPtr beginOf(const kx::BridgePtr& bridge);
kx::ItemPtr endOf(const kx::BridgePtr& bridge);
kx::ItemPtr centerOf(const kx::BridgePtr& bridge);
/// Solves an item where it was drawn.
kx::ItemPtr held(const kx::ItemPtr& item);

}  // namespace support
