#pragma once

#include <memory>

#include "ink/inkrange.h"
#include "ink/shapedata.h"
#include "sketch/items/length.h"
#include "sketch/items/sketchpoint.h"
#include "sketch/items/slope.h"

namespace kx {

class Constraint;
class Segment;

/// Ties a drawn dot, line, circle, ellipse or arc to the solver items that describe it.
///
///   1. `createItemBridge` for a primitive, `addPrimitive` for each that continues it.
///   2. Constraints add points to it and solve its items.
///   3. `correctExtremities`, then `updatePrimitives`: its ink is now the solved figure.
///
/// It owns its items, which refer back to it weakly. A bridge of something else, or of geometry
/// that is not finite, has no items and is of no kind; it keeps its ink.
class ItemBridge : public std::enable_shared_from_this<ItemBridge> {
public:
    /// What sorting and joining need to know of one drawn primitive.
    struct PrimitiveInfo {
        enum Type : int { Line = 0, Arc, Other };

        int index = 0;
        int type = Other;
        float start = 0;  ///< of a line its first point along it, of an arc the start angle
        float end = 0;
        float slope = 0;  ///< of an arc the sweep
        nivu::Point firstPoint;
        nivu::Point lastPoint;
        float offset = 0;  ///< of a line, across it
        float minRadius = 0;
        float maxRadius = 0;
        nivu::Point center;
        int arcCase = 0;  ///< 2 for a positive sweep, 1 for any other
        nivu::TimeStamp timeStamp{std::int64_t{0}};
    };

    /// The place of a point along a line or an arc.
    struct PointInfo {
        int index = 0;  ///< in the caller's list
        float position = 0;
    };

    /// Of one drawn piece of a line, as the bridge runs.
    struct ArrowHeads {
        bool atBegin = false;
        bool atEnd = false;
    };

    /// Takes the next id.
    ItemBridge();
    ItemBridge(const ItemBridge&) = delete;
    ItemBridge& operator=(const ItemBridge&) = delete;

    /// The figure is that of the item's own record or, for a stroke, that of `data`; the label is
    /// always that of `data`.
    static BridgePtr createItemBridge(const InkItem& item, nivu::SharedPtr<nivu::Data> data,
                                      int index);
    /// Continues a line with a line, or an open circular arc with one of the same sense. False,
    /// and nothing changes, for anything else.
    bool addPrimitive(const InkItem& item, nivu::SharedPtr<nivu::Data> data, int index);
    void addPoint(const ItemPtr& point) { pointItems.append(point); }
    void removePoint(const ItemPtr& point);

    bool isDot() const { return kind == Kind::Dot; }
    bool isLine() const { return kind == Kind::Line; }
    bool isCircle() const { return kind == Kind::Circle; }
    bool isEllipse() const { return kind == Kind::Ellipse; }
    /// Open, whether circular or elliptic.
    bool isArc() const { return kind == Kind::CircularArc || kind == Kind::EllipticArc; }
    bool isCircular() const { return kind == Kind::Circle || kind == Kind::CircularArc; }
    bool isElliptic() const { return kind == Kind::Ellipse || kind == Kind::EllipticArc; }

    /// The record that gives the figure of an ink item; empty outside the list.
    nivu::SharedPtr<nivu::Data> primitiveDataAt(int index) const;
    /// The paths of all ink items, joined.
    nivu::Path path() const;
    /// An ink item as a recognised primitive.
    Segment segmentAt(int index) const;

    ItemList points(SketchPoint::Positions mask) const;
    /// The n-th of them, from 0; empty when there are fewer.
    ItemPtr point(SketchPoint::Positions mask, int n) const;
    /// The first that was drawn there or, with `useOutput`, lies there now; else empty.
    ItemPtr point(const nivu::Point& position, bool useOutput) const;
    /// The points, then slope and length where there are any.
    ItemList items() const;

    /// Whether every item has one.
    bool hasOutput() const;
    /// For all items, unless all have an output.
    void setOutFromIn();
    /// Only when all items have an output.
    void setInFromOut();

    /// `farAway` beside the span of an arc; an estimate for ellipses.
    float distanceToInputBridge(const nivu::Point& point) const;
    /// `farAway` for all arcs.
    float distanceToOutputBridge(const nivu::Point& point) const;
    nivu::String drawIdStr(bool padded) const;

    // Joining and merging.

    static PrimitiveInfo createPrimitiveInfo(const InkItem& item, int index);
    /// Brings together what may continue each other. No strict order: for `List::sort` only.
    static bool primitiveInfoMergingOrder(const PrimitiveInfo& a, const PrimitiveInfo& b);
    /// Whether b continues a.
    static bool canMerge(const PrimitiveInfo& a, const PrimitiveInfo& b);
    static bool wasDrawnBefore(const BridgePtr& a, const BridgePtr& b);
    /// The union of two solved bridges on one line or one circle that touch or overlap: a new
    /// solved bridge, or the arc or circle that covers the other; else empty. Neither is changed.
    /// The tolerances, for the radii and the ends of arcs, play no part for lines.
    static BridgePtr createMergedItemBridge(const BridgePtr& a, const BridgePtr& b,
                                            float lengthTolerance, float angleTolerance);

    // Writing back.

    /// Gives the roles of begin and end to the points that were solved outermost; nothing moves.
    void correctExtremities();
    /// Replaces the ink by the solved figure, cut at its internal points. Drawn pieces of a line
    /// become one where their listener can merge their user parameters and no junction among the
    /// constraints holds the joint. A bridge that is not solved keeps its ink.
    void updatePrimitives(const nivu::List<Constraint>& constraints);
    /// Of a solved circular bridge, turning as it was drawn; 0 and 2 PI for one that was drawn
    /// closed within the tolerance.
    void computeStartSweepAngle(float& start, float& sweep, float tolerance) const;

    static PointInfo createLinePointInfo(const nivu::Point& point, float slope, int index);
    /// The fraction of the sweep at which a solved point lies: 0 for the begin, 1 for the end,
    /// -1 for a centre or a focus.
    static PointInfo createArcPointInfo(const ItemPtr& point, nivu::Point center, float startAngle,
                                        float sweepAngle, int index);
    /// The directions of solved points from `first` on, plus `shift`. With the arc case 3 none is
    /// below that of the first, with 4 none above.
    static nivu::List<PointInfo> createArcPointInfos(const ItemList& points,
                                                     const nivu::Point& center, int arcCase,
                                                     int first, float shift);
    static bool pointPosOrder(const PointInfo& a, const PointInfo& b) {
        return a.position < b.position;
    }
    static bool findJunctionOrConnectionAtPoint(const ItemPtr& point,
                                                const nivu::List<Constraint>& constraints);

    InkRange inkRange;
    nivu::List<InkItem> inkItems;
    /// What was given with each drawn ink item; `updatePrimitives` leaves it.
    nivu::List<nivu::SharedPtr<nivu::Data>> primitiveData;
    nivu::List<ArrowHeads> arrowHeads;  ///< of a line, for each ink item
    ItemList pointItems;
    ItemPtr slope;   ///< of a line, or of the major axis; else empty
    ItemPtr length;  ///< of a line, the radius, or the major axis; empty for a dot
    std::int32_t id;
    int drawId = 0;     ///< its number in traces
    int drawIndex = 0;  ///< the smallest index of its primitives

private:
    enum class Kind { None, Dot, Line, Circle, Ellipse, CircularArc, EllipticArc };

    void appendInk(const InkItem& item, nivu::SharedPtr<nivu::Data> data);
    void addNewPoint(SketchPoint::Position position, const nivu::Point& drawn, int extremityCount);
    /// A new slope and length, from the drawn begin and end.
    void measureLine();
    void buildItems();
    void buildArcItems(const ArcData& arc, const nivu::Path& drawn);
    bool continueLine(const nivu::Point& to);
    bool continueArc(const ArcData& arc, const nivu::Point& to);
    static BridgePtr mergeLines(const ItemBridge& a, const ItemBridge& b);
    static BridgePtr mergeArcs(const BridgePtr& a, const BridgePtr& b, float lengthTolerance,
                               float angleTolerance);

    Kind kind = Kind::None;
};

InkDebug operator<<(InkDebug debug, const BridgePtr& bridge);

}  // namespace kx

/// Goes on in a new line of the same record.
kx::InkDebug newDebugLine(kx::InkDebug debug);
