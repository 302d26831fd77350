// The polyline of strokes and shapes.

%{
#include "core/path.h"
#include "jni/valuenatives.h"
%}

namespace nivu {

/// The points of a stroke or shape.
class Path {
public:
    Path();
    Path(const Path &other);

    void clear();
    void startAt(const nivu::Point &point);
    void startAt(float x, float y);
    void lineTo(const nivu::Point &point);
    void lineTo(float x, float y);
    void close();
    void addArrowHead(const nivu::Point &tip, const nivu::Point &directionPoint);
    void addSampledLine(const nivu::Point &from, const nivu::Point &to, float step);
    void addSampledLine(const nivu::Point &from, const nivu::Point &to, int count);
    void addSampledArc(const nivu::Point &center, float orientation, float radius1, float radius2,
                       float startAngle, float sweepAngle, float step);
    void addSampledArc(const nivu::Point &center, float orientation, float radius1, float radius2,
                       float startAngle, float sweepAngle, int count);

    int elementCount() const;
    bool isEmpty() const;
    %extend {
        const nivu::Point &elementAt(int index) const {
            jni::checkIndex(index, $self->elementCount());
            return $self->elementAt(index);
        }
        const nivu::Point &lastElement() const {
            jni::checkIndex(0, $self->elementCount());
            return $self->lastElement();
        }
        void elements(JNIEnv *env, int start, int count, jfloatArray xs, jfloatArray ys) const {
            jni::copyElements(env, *$self, start, count, xs, ys);
        }
    }

    bool isClosed() const;
    float length() const;
    float closingLength() const;
    nivu::Rect boundingRect() const;
    bool surrounds(const nivu::Point &point) const;
    bool intersects(const nivu::Rect &rect) const;
    float minDistance(const Path &other) const;
    nivu::List<nivu::Point> intersections(const Path &other) const;

    Path convexHull() const;
    Path stretch(float factor) const;
    Path getFastPolylineOptimal(float scale, float threshold) const;
    Path getCoarsePolyline(float scale, float threshold, float factor, int passes) const;
    nivu::List<nivu::Path> clipped(const nivu::Rect &rect) const;

    int hashCode() const;
    %equality(nivu::Path)
};

}  // namespace nivu
