// Builds the explicit constraints that a field has stored anew, on the bridges of this run.

#include "sketch/beautifier/factories/explicitfactory.h"
#include "sketch/constraints/factories/helperitems.h"
#include "sketch/constraints/lengthratioconstraintimpl.h"
#include "sketch/constraints/measures.h"

namespace kx {
namespace {

/// An arm must be this much longer than the radius of its mark for the mark to be sure to meet it.
constexpr float armMargin = 1.1f;

/// An explicit constraint as the field holds it.
struct Stored {
    Segment segment;
    nivu::SharedPtr<const ConstraintData> record;
    BridgeList bridges;  ///< those that have ink in the segment; never none
};

struct DrawnLine {
    nivu::Point begin;
    nivu::Point end;

    explicit DrawnLine(const BridgePtr& line)
        : begin(beginPoint(line)->pointIn()), end(endPoint(line)->pointIn()) {}
    float distanceTo(const nivu::Point& point) const {
        return pointDistance(point, nearestPointOfLine(point, begin, end));
    }
};

/// From where to where a line lies, seen from the vertex towards where the mark meets it.
std::pair<float, float> armSpan(const DrawnLine& line, const nivu::Point& vertex,
                                const nivu::Path& mark) {
    const float direction = directionAngle(vertex, inter(mark, line.begin, line.end));
    return std::minmax({inTurnedFrame(line.begin - vertex, direction).x(),
                        inTurnedFrame(line.end - vertex, direction).x()});
}

/// The mark of an angle, scaled about the vertex when an arm ends before it or begins behind it.
nivu::Path fittedMark(const nivu::Path& mark, const BridgePtr& a, const BridgePtr& b) {
    if (mark.isEmpty() || !a->isLine() || !b->isLine())
        return mark;
    const DrawnLine first(a), second(b);
    const nivu::Point vertex = linesCrossing(first.begin, first.end, second.begin, second.end);
    if (vertex == nowhere)
        return mark;
    const float radius = std::max(pointDistance(vertex, mark.elementAt(0)),
                                  pointDistance(vertex, mark.lastElement()));
    const auto span1 = armSpan(first, vertex, mark), span2 = armSpan(second, vertex, mark);
    const float from = std::max({0.0f, span1.first, span2.first});
    const float to = std::min(span1.second, span2.second);
    const bool fits = armMargin * from < radius && armMargin * radius < to;
    if (fits || !(from < to && radius > 0))
        return mark;
    const float scale = (from + to) / 2 / radius;
    nivu::Path fitted;
    for (const nivu::Point& point : mark.points()) {
        const nivu::Point way = point - vertex;
        fitted.lineTo(vertex + nivu::Point(way.x() * scale, way.y() * scale));
    }
    return fitted;
}

/// How far the ends of an arc lie from being on the two lines.
float misfitOf(const nivu::Path& arc, const BridgePtr& a, const BridgePtr& b) {
    const DrawnLine first(a), second(b);
    const nivu::Point &start = arc.elementAt(0), &end = arc.lastElement();
    return std::min(first.distanceTo(start) + second.distanceTo(end),
                    first.distanceTo(end) + second.distanceTo(start));
}

/// What all rebuilt constraints of angles and lengths take from the record.
void carryOver(const ConstraintData& record, const Constraint& rebuilt) {
    rebuilt->timeStamp = record.timeStamp;
    rebuilt->setExplicit(true);
    rebuilt->gesturePoint = record.gesturePoint;
}

/// Besides, the path of the mark and the host's data on its arcs.
void carryOverToAngle(const Stored& stored, const Constraint& rebuilt) {
    carryOver(*stored.record, rebuilt);
    rebuilt.setGesturePath(stored.record->gesturePath);
    for (const InkItem& item : stored.segment.items()) {
        if (dynamic_cast<const ArcData*>(item.typeParams().get()) && item.userParams()) {
            rebuilt->userParams = item.userParams();
            rebuilt->userParamsListener = item.userParamsListener();
        }
    }
}

class Rebuilder {
public:
    explicit Rebuilder(const BridgeList& bridges) : bridges(bridges) {}

    void angleEquality(const Stored& stored);
    void angleValue(const Stored& stored);
    void lengthValue(const Stored& stored);
    void lengthEquality(const Stored& stored);
    void otherKind(const Stored& stored);

    ConstraintList result;

private:
    /// The one line that has the ink of the record's n-th item; else empty.
    BridgePtr armOf(const Stored& stored, size_t n) const;

    const BridgeList& bridges;
};

BridgePtr Rebuilder::armOf(const Stored& stored, size_t n) const {
    const BridgeList found =
        ExplicitFactory::findItemBridgeInkRange(bridges, stored.record->itemRanges[n]);
    return found.size() == 1 && found[0]->isLine() && contains(stored.bridges, found[0]) ? found[0]
                                                                                         : nullptr;
}

void Rebuilder::angleEquality(const Stored& stored) {
    const ConstraintData& record = *stored.record;
    const nivu::List<nivu::Path> arcs =
        stored.segment.inkRange().filtered(InkItem::Constraint).extractPaths();
    const BridgePtr arm1 = armOf(stored, 0), arm2 = armOf(stored, 1);
    if (stored.bridges.size() < 2 || !arm1 || !arm2 || arcs.isEmpty())
        return;
    const BridgePtr arm3 = armOf(stored, 2), arm4 = armOf(stored, 3);
    // Two angles at one crossing have only two lines between them.
    const bool isComplete = stored.bridges.size() > 2 || (!record.partial && arm3 && arm4);

    ConstraintList rebuilt;
    if (!isComplete) {
        const nivu::Path mark = fittedMark(arcs.first(), arm1, arm2);
        rebuilt = Constraint::createTangibleAngleEqualityConstraint(arm1, arm2, arm1, arm2, mark,
                                                                    mark, record.tolerance, false);
    } else if (arm3 && arm4 && arcs.size() > 1) {
        nivu::Path first = arcs.first(), second = arcs.last();
        if (misfitOf(second, arm1, arm2) < misfitOf(first, arm1, arm2))
            std::swap(first, second);
        rebuilt = Constraint::createTangibleAngleEqualityConstraint(
            arm1, arm2, arm3, arm4, fittedMark(first, arm1, arm2), fittedMark(second, arm3, arm4),
            record.tolerance, false);
    }
    for (const Constraint& equality : rebuilt) {
        carryOverToAngle(stored, equality);
        equality->partial = !isComplete;
        if (isComplete)
            equality->score = record.score;
    }
    result.extend(rebuilt);
}

void Rebuilder::angleValue(const Stored& stored) {
    const ConstraintData& record = *stored.record;
    const BridgePtr &first = stored.bridges.first(), &last = stored.bridges.last();
    const bool isAngle = record.value > 0 && record.value < nivu::geom::PI + Item::SlopePrecision;
    if (record.partial || first == last || !isAngle)
        return;
    for (const Constraint& angle : Constraint::createTangibleAngleValueOrPerpendicularity(
             first, last, record.gesturePoint, fittedMark(record.gesturePath, first, last),
             record.value, ExplicitFactory::anyAngle)) {
        carryOverToAngle(stored, angle);
        // The host asks for values alone; a right angle has been met before.
        angle->isNew = record.isNew && record.tangibleType == ConstraintData::AngleValue &&
                       record.applicationState != ConstraintData::Applied;
        angle->score = record.score;
        result.append(angle);
    }
}

void Rebuilder::lengthValue(const Stored& stored) {
    const ConstraintData& record = *stored.record;
    const BridgePtr& line = stored.bridges.first();
    nivu::Point from = record.referencePoints[1], to = record.referencePoints[3];
    // A request that no run has met yet knows only a place beside the part that it means.
    const bool isNew = record.isNew && from == ConstraintData::noPoint && to == from;
    if (isNew) {
        ItemPtr a, b;
        ExplicitFactory::findSurroundingBridgePoints(line, record.gesturePoint, a, b);
        if (!a)
            return;
        from = a->pointIn();
        to = b->pointIn();
    }
    if (!(record.value > 0 && std::isfinite(record.value)))
        return;
    const ItemPtr length = ExplicitFactory::buildLengthForPoints(line, from, to, record.value,
                                                                 record.timeStamp, result);
    if (!length)
        return;

    const Constraint value = Constraint::make<LengthRatioConstraintImpl>(
        fixedLength(line, 1), length, record.value, 1, 1, ConstraintData::LengthValue);
    carryOver(record, value);
    value->isNew = isNew;
    value->referencePoints[1] = record.referencePoints[1];
    value->referencePoints[3] = record.referencePoints[3];
    result.append(value);
}

void Rebuilder::lengthEquality(const Stored& stored) {
    const ConstraintData& record = *stored.record;
    const auto lengthOn = [&](const BridgePtr& line, size_t n) {
        const nivu::Point &from = record.referencePoints[n], &to = record.referencePoints[n + 2];
        return ExplicitFactory::buildLengthForPoints(line, from, to, pointDistance(from, to),
                                                     record.timeStamp, result);
    };
    ItemPtr first = lengthOn(stored.bridges.first(), 0);
    ItemPtr second = lengthOn(stored.bridges.last(), 1);
    if (!first || !second) {
        first = lengthOn(stored.bridges.last(), 0);
        second = lengthOn(stored.bridges.first(), 1);
    }
    if (!first || !second)
        return;
    const Constraint equality = Constraint::make<LengthRatioConstraintImpl>(
        first, second, 1, 1, 1, ConstraintData::LengthEquality);
    carryOver(record, equality);
    equality->partial = first == second;
    equality->referencePoints = record.referencePoints;
    result.append(equality);
}

void Rebuilder::otherKind(const Stored& stored) {
    for (const Constraint& rebuilt : Constraint::create(stored.segment, stored.bridges)) {
        // Of all the joints of the two bridges, only the one that was stored.
        if (rebuilt->atomicType == ConstraintData::Junction &&
            !isSamePoint(rebuilt->items().first()->pointIn(), stored.record->gesturePoint))
            continue;
        rebuilt->timeStamp = stored.record->timeStamp;
        // All that touched fresh ink was stored as new. But none of these is asked for again, which
        // would free the whole figure to meet it.
        rebuilt->isNew = false;
        result.append(rebuilt);
    }
}

}  // namespace

ConstraintList ExplicitFactory::createFromField(const nivu::List<Segment>& constraintSegments,
                                                const BridgeList& bridges) {
    std::vector<Stored> angleEqualities, angleValues, lengthValues, lengthEqualities, others;
    for (const Segment& segment : constraintSegments) {
        const auto record = std::dynamic_pointer_cast<const ConstraintData>(
            segment.selectedCandidate().typeParams());
        if (!record || record->category != ConstraintData::Explicit)
            continue;
        const Stored stored = {segment, record,
                               findItemBridgeInkRange(bridges, segment.inkRange())};
        if (stored.bridges.isEmpty())
            continue;
        switch (record->tangibleType) {
            case ConstraintData::AngleEquality:
                angleEqualities.push_back(stored);
                break;
            case ConstraintData::AngleValue:
            case ConstraintData::Perpendicularity:
                angleValues.push_back(stored);
                break;
            case ConstraintData::LengthValue:
                lengthValues.push_back(stored);
                break;
            case ConstraintData::LengthEquality:
                lengthEqualities.push_back(stored);
                break;
            default:
                others.push_back(stored);
        }
    }

    Rebuilder rebuilder(bridges);
    for (const Stored& stored : angleEqualities)
        rebuilder.angleEquality(stored);
    for (const Stored& stored : angleValues)
        rebuilder.angleValue(stored);
    for (const Stored& stored : lengthValues)
        rebuilder.lengthValue(stored);
    for (const Stored& stored : lengthEqualities)
        rebuilder.lengthEquality(stored);
    for (const Stored& stored : others)
        rebuilder.otherKind(stored);
    return rebuilder.result;
}

}  // namespace kx
