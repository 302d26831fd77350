// Points, rectangles, transforms and colours.

%{
#include "core/color.h"
#include "core/transform.h"
#include "jni/valuenatives.h"
%}

%opaque(jni::ColorComponent)
%nullValueText(jni::ColorComponent, "Attempt to dereference null byte")

namespace jni {
class ColorComponent {};
}

namespace nivu {

/// A point; y grows downwards.
class Point {
public:
    Point();
    Point(float x, float y);
    Point(const Point &other);
    static Point middle(const Point &a, const Point &b);

    float x() const;
    float y() const;
    void setX(float x);
    void setY(float y);
    void clear();
    bool isNull() const;
    float norm() const;
    float angle() const;
    Point rotated(float angle) const;
    %extend {
        nivu::Point &addAffect(const nivu::Point &other) { return *$self += other; }
        nivu::Point &minusAffect(const nivu::Point &other) { return *$self -= other; }
    }

    bool almostEquals(const Point &other, float tolerance = preset) const;
    int hashCode() const;
    %equality(nivu::Point)
};

class Rect {
public:
    Rect();
    Rect(float x, float y, float width, float height);
    Rect(const Rect &other);

    float getX() const;
    float getY() const;
    float getWidth() const;
    float getHeight() const;
    float getLeft() const;
    float getTop() const;
    float getRight() const;
    float getBottom() const;
    bool isNull() const;

    void clear();
    void setX(float x);
    void setY(float y);
    void setWidth(float width);
    void setHeight(float height);
    void moveLeft(float edge);
    void moveTop(float edge);
    void moveRight(float edge);
    void moveBottom(float edge);
    void moveTo(float x, float y);
    void translate(float dx, float dy);

    Rect united(const Rect &other) const;
    Rect intersected(const Rect &other) const;
    Rect adjusted(float dx1, float dy1, float dx2, float dy2) const;
    bool intersects(const Rect &other) const;
    bool contains(const Rect &other) const;

    int hashCode() const;
    %equality(nivu::Rect)
};

class Transform {
public:
    Transform();
    Transform(float xScale, float yScale, float xTranslation, float yTranslation);
    Transform(float xScale, float yScale, float xTranslation, float yTranslation, float xShearing,
              float yShearing);
    Transform(const Transform &other);

    float getXScale() const;
    float getYScale() const;
    float getXTranslation() const;
    float getYTranslation() const;
    float getXShearing() const;
    float getYShearing() const;
    float getScaleRatio() const;
    bool isIdentity() const;
    bool isInvertible() const;

    void translate(float dx, float dy);
    void scale(float kx, float ky);
    void shear(float horizontal, float vertical);
    void rotate(float angle);
    void setIdentity();

    Rect map(const Rect &rect) const;
    Transform inverted() const;
    Transform applied(const Transform &other) const;
};

struct pt3 {
    pt3();
    pt3(const pt3 &other);
    float x, y, w;
};

%define %component(NAME)
%extend {
    const jni::ColorComponent *NAME() const { return jni::ColorComponent::of($self->NAME()); }
}
%enddef

class Color {
public:
    Color();
    %extend {
        Color(jni::ColorComponent red, jni::ColorComponent green, jni::ColorComponent blue,
              jni::ColorComponent alpha) {
            return new nivu::Color(red.value, green.value, blue.value, alpha.value);
        }
    }
    /// From 0xRRGGBBAA; on Android the opacity comes first.
    Color(unsigned int packed);
    Color(const Color &other);

    unsigned int packed() const;
    float red() const;
    float green() const;
    float blue() const;
    float alpha() const;
    %component(redComponent)
    %component(greenComponent)
    %component(blueComponent)
    %component(alphaComponent)

    %equals(nivu::Color)
    %javaHashCode((int) packed())

    static const Color Red, Green, Blue, Yellow, Orange, Purple, Pink, Black, White,
        TransparentBlack;
};

}  // namespace nivu

%inline %{
static nivu::Point add(const nivu::Point &a, const nivu::Point &b) { return a + b; }
static nivu::Point minus(const nivu::Point &a, const nivu::Point &b) { return a - b; }
%}
