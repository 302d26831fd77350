// Places in the ink: a position, and an interval of the points of an item.

%{
#include "ink/inklocation.h"
%}

namespace kx {

/// The numbers from begin to end, both included.
class IntegerRange {
public:
    IntegerRange();
    IntegerRange(int first, int last);
    IntegerRange(const IntegerRange &other);

    int begin() const;
    int end() const;
    bool isEmpty() const;
    int length() const;
    bool contains(int index) const;
    bool contains(const IntegerRange &other) const;
    bool intersects(const IntegerRange &other) const;

    nivu::List<kx::IntegerRange> unitedTo(const nivu::List<kx::IntegerRange> &list) const;
    nivu::List<kx::IntegerRange> substractedFrom(const nivu::List<kx::IntegerRange> &list) const;
    nivu::List<kx::IntegerRange> intersectedWith(const nivu::List<kx::IntegerRange> &list) const;

    int hashCode() const;
    %equality(kx::IntegerRange)
};

/// A place in the ink: at the beginning of an item, at its end, or inside a stroke.
class InkLocation {
public:
    InkLocation();
    InkLocation(const kx::InkItem &item);
    InkLocation(const InkLocation &other);

    void setAtBeginningOfStroke();
    void setAtEndOfStroke();
    bool setInsideStrokeAtPoint(int point);

    kx::InkItem item() const;
    int point() const;
    nivu::Point location() const;
    bool isAtBeginningOfItem() const;
    bool isAtEndOfItem() const;
    bool isInsideStroke() const;
    bool isAt(const kx::InkItem &item, int point) const;
    bool isBefore(const InkLocation &other) const;

    %equality(kx::InkLocation)
    %javaHashCode(31 * item().hashCode() + point())
};

}  // namespace kx
