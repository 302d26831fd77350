#pragma once

#include "core/path.h"
#include "core/rect.h"

namespace nivu {

/// An affine mapping: x' = x·xScale + y·xShearing + xTranslation and
/// y' = y·yScale + x·yShearing + yTranslation.
class Transform {
public:
    constexpr Transform() = default;
    constexpr Transform(float xScale, float yScale, float xTranslation, float yTranslation,
                        float xShearing = 0, float yShearing = 0)
        : xScale(xScale),
          yScale(yScale),
          xTranslation(xTranslation),
          yTranslation(yTranslation),
          xShearing(xShearing),
          yShearing(yShearing) {}

    float getXScale() const { return xScale; }
    float getYScale() const { return yScale; }
    float getXTranslation() const { return xTranslation; }
    float getYTranslation() const { return yTranslation; }
    float getXShearing() const { return xShearing; }
    float getYShearing() const { return yShearing; }

    /// After the present mapping.
    void translate(float dx, float dy);
    /// Before the present linear part; the translation is scaled too.
    void scale(float kx, float ky);
    void shear(float horizontal, float vertical);
    void rotate(float angle);
    void setIdentity() { *this = Transform(); }

    bool isIdentity() const;
    bool isInvertible() const;
    /// xScale / yScale, or -1 when yScale is 0.
    float getScaleRatio() const;

    Point map(const Point& point) const;
    Path map(const Path& path) const;
    /// The bounding rectangle of the mapped corners.
    Rect map(const Rect& rect) const;
    /// The identity when not invertible.
    Transform inverted() const;
    /// This transform first, then the other.
    Transform applied(const Transform& other) const;

    friend constexpr bool operator==(const Transform& a, const Transform& b) = default;

private:
    float xScale = 1;
    float yScale = 1;
    float xTranslation = 0;
    float yTranslation = 0;
    float xShearing = 0;
    float yShearing = 0;
};

}  // namespace nivu
