// Lengths and angles: measured on the page, and set as a request to the beautifier.

#include <cmath>

#include "component/geometry/fieldparts.h"
#include "component/geometry/geometrycomponentprivate.h"
#include "component/geometry/geometrylog.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "sketch/beautifier/sketchformatter.h"
#include "sketch/beautifier/stages.h"

namespace geometry {

namespace {

using kx::ConstraintData;
using kx::InkField;
using kx::InkItem;
using kx::SketchFormatter;
using nivu::geom::PI;

constexpr const char* unitLabel = "mm";
constexpr float leastValue = 0.1f;  ///< itself too small
constexpr float mostDegrees = 180;
/// Of the drawing's diagonal: the beautifier makes no line shorter, and takes a length for met
/// when it is that near.
constexpr float lengthMargin = 1.0f / 1280;
constexpr const char* outOfRange = "Value out of range";
constexpr const char* cannotBeMet = "The drawing can not take this value";
constexpr const char* takesNoValue = "You can not set length on this stroke type";

bool refused(const char* reason) {
    driverLog.failure(reason);
    return false;
}

std::optional<InkField> ifMet(const InkField& solved, bool isMet) {
    if (isMet)
        return solved;
    refused(cannotBeMet);
    return std::nullopt;
}

ConstraintData requestFor(ConstraintData::AtomicType atomicType, ConstraintData::TangibleType type,
                          float value) {
    ConstraintData request(atomicType, type);
    request.value = value;
    request.setExplicit(true);
    request.isNew = true;
    request.score = 1;
    return request;
}

/// A request that is replaced goes first: what follows from it could stand in the new one's way.
InkField withRequest(const InkField& field, const ConstraintData& request, const kx::InkRange& ink,
                     const ConstraintData* replaced = nullptr) {
    kx::Candidate constraint;
    constraint.setType(kx::Candidate::Constraint);
    constraint.setTypeParams(request.shared());
    kx::Candidate drawing = field.topLevelSegment().selectedCandidate();
    nivu::List<kx::Segment> parts;
    for (const kx::Segment& part : drawing.segments()) {
        if (!replaced || recordOf<ConstraintData>(part).get() != replaced)
            parts.append(part);
    }
    parts.append(kx::segmentWith(constraint, ink));
    drawing.setSegments(parts);
    InkField result = InkField::fromCandidate(drawing);
    result.setInkLayout(field.inkLayout());
    return result;
}

/// From now on the line's length is to be displayed, beside the label that it has.
std::optional<InkField> withLength(const InkField& field, long itemID, float length) {
    for (const kx::Segment& segment : field.segments(kx::Candidate::Line)) {
        const std::optional<InkItem> line = itemWithID(segment, itemID);
        if (!line)
            continue;
        ConstraintData request =
            requestFor(ConstraintData::LengthRatio, ConstraintData::LengthValue, length);
        request.gesturePoint = request.anchorPoint = line->barycenter();
        InkField result = withRequest(field, request, *line);

        const auto record = recordOf<nivu::PrimitiveData>(segment);
        kx::ItemInfoContext info = {record && record->valid ? record->label : nivu::String(),
                                    itemID, true};
        result.setTopLevelSegment(
            kx::recurseOnTree(result.topLevelSegment(), kx::setItemInfoFunc, &info));
        return result;
    }
    return std::nullopt;
}

/// Not so when the beautifier gave the request up, or met it by running past a corner that stays.
bool hasLength(const InkField& field, long itemID, float length, float margin) {
    return std::ranges::any_of(field.segments(kx::Candidate::Line),
                               [&](const kx::Segment& segment) {
                                   const std::optional<InkItem> line = itemWithID(segment, itemID);
                                   if (!line)
                                       return false;
                                   const auto [from, to] = endsOf(*line);
                                   return std::abs(nivu::pointDistance(from, to) - length) < margin;
                               });
}

/// One mark of an angle value or an angle equality.
struct AngleMark {
    kx::Segment segment;
    nivu::SharedPtr<ConstraintData> constraint;
    InkItem item;
    nivu::SharedPtr<kx::ArcData> arc;  ///< its centre is the vertex; may be null
};

bool hasID(const InkItem& mark, long itemID) {
    const auto data = userDataOf(mark);
    return data &&
           (data->getItemID() == itemID || std::ranges::count(data->getAssociated(), itemID) > 0);
}

/// By the number of points and the two ends, either way round.
bool isSamePath(const nivu::Path& a, const nivu::Path& b) {
    if (a.isEmpty() || a.elementCount() != b.elementCount())
        return false;
    return (a.elementAt(0) == b.elementAt(0) && a.lastElement() == b.lastElement()) ||
           (a.elementAt(0) == b.lastElement() && a.lastElement() == b.elementAt(0));
}

template <class Test>
std::optional<AngleMark> findAngleMark(const InkField& field, Test isMeant) {
    for (const kx::Segment& segment : field.segments(kx::Candidate::Constraint)) {
        const auto constraint = recordOf<ConstraintData>(segment);
        if (!constraint || (constraint->tangibleType != ConstraintData::AngleEquality &&
                            constraint->tangibleType != ConstraintData::AngleValue))
            continue;
        for (const InkItem& mark : itemsOf(segment, InkItem::Constraint)) {
            if (isMeant(mark))
                return AngleMark{segment, constraint, mark,
                                 std::dynamic_pointer_cast<kx::ArcData>(mark.typeParams())};
        }
    }
    return std::nullopt;
}

/// The path comes first: the two arcs of an equality may share their user data, and restored ones
/// have none. The id still finds a mark that has moved since the page was written.
std::optional<AngleMark> angleMarkOf(const InkField& field, const PageItem& stroke) {
    const auto byPath = findAngleMark(
        field, [&](const InkItem& mark) { return isSamePath(mark.path(), stroke.path); });
    if (byPath || !stroke.constraintID)
        return byPath;
    return findAngleMark(field, [&](const InkItem& mark) { return hasID(mark, stroke.id); });
}

/// The mark's own two of the lines of an angle equality, with the mark as a stroke. Others may meet
/// at its vertex too. Empty when there are no two.
kx::InkRange inkOfOneAngle(const AngleMark& mark) {
    const nivu::List<InkItem> lines = itemsOf(mark.segment, InkItem::Line);
    if (lines.isEmpty())
        return {};
    const std::array<InkItem, 2> arms = armsOf(mark.item, mark.arc->center(), lines);
    if (arms[0] == arms[1])
        return {};
    kx::InkRange ink = InkItem::createStroke(mark.item.path());
    for (const InkItem& arm : arms)
        ink.append(kx::ItemRange(arm));
    return ink;
}

std::optional<InkField> withAngle(const InkField& field, const AngleMark& mark, float degrees,
                                  const GeometryParameters& parameters) {
    const bool isEquality = mark.constraint->tangibleType == ConstraintData::AngleEquality;
    if (isEquality && mark.constraint->partial)
        return SketchFormatter::fontifyShapesField(
            SketchFormatter::setAngleValueConstraint(field, degrees), parameters);
    if (!mark.arc)
        return std::nullopt;
    const kx::InkRange ink = isEquality ? inkOfOneAngle(mark) : mark.segment.inkRange();
    if (ink.isEmpty())
        return std::nullopt;
    kx::InkDebug(nivu::Log::Setup) << ink;

    ConstraintData request =
        requestFor(ConstraintData::Angle, ConstraintData::AngleValue, degrees * PI / 180);
    request.gesturePoint = mark.arc->center();
    request.gesturePath = mark.item.path();
    request.anchorPoint = request.gesturePath.boundingRect().center();
    return withRequest(field, request, ink, isEquality ? nullptr : mark.constraint.get());
}

/// When the user last asked for an angle of these radians that the field still has.
std::optional<nivu::TimeStamp> lastRequestFor(const InkField& field, float angle) {
    std::optional<nivu::TimeStamp> last;
    for (const kx::Segment& segment : field.segments(kx::Candidate::Constraint)) {
        const auto record = recordOf<ConstraintData>(segment);
        if (record && record->atomicType == ConstraintData::Angle &&
            record->category == ConstraintData::Explicit && !record->partial &&
            std::abs(std::abs(record->value) - angle) < kx::Item::SlopePrecision)
            last = std::max(last, std::optional(record->timeStamp));
    }
    return last;
}

/// The beautifier keeps only the requests that hold. A straight angle leaves none: its arms are one
/// line.
bool hasGainedAngle(const InkField& before, const InkField& after, float angle) {
    if (lastRequestFor(after, angle) > lastRequestFor(before, angle))
        return true;
    return angle > PI - kx::Item::SlopePrecision &&
           after.segments(kx::Candidate::Line).size() < before.segments(kx::Candidate::Line).size();
}

ItemLength degreesOf(const AngleMark& mark) {
    if (mark.constraint->tangibleType == ConstraintData::AngleValue)
        return {mark.constraint->value / PI * 180, unitLabel};
    return mark.arc ? ItemLength(std::abs(mark.arc->sweepAngle()) / PI * 180, unitLabel)
                    : ItemLength();
}

}  // namespace

bool GeometryComponentPrivate::setItemLength(long itemID, float value) {
    driverLog("setItemLength");
    if (!(value > leastValue))
        return refused(outOfRange);
    const std::optional<PageItem> item = itemToEdit(itemID);
    if (!item)
        return false;
    if (item->shape == GeometryComponent::LineItem)
        return setLineLength(itemID, value);
    if (item->shape == GeometryComponent::StrokeItem)
        return setAngle(*item, value);
    return refused(takesNoValue);
}

ItemLength GeometryComponentPrivate::getItemLength(long itemID) {
    const LockedPage page(*this);
    const std::optional<PageItem> item = PageItems(page.handle).find(itemID);
    if (!item || item->shape == GeometryComponent::NoItem)
        return {};
    if (item->shape == GeometryComponent::GlyphItem) {
        driverLog.failure("Unhandled stroke type");
        return {};
    }
    // Not in the sketch's field, which may have moved on since the mark was written.
    if (const auto mark = item->shape == GeometryComponent::StrokeItem
                              ? angleMarkOf(mWriter.shownField(), *item)
                              : std::nullopt)
        return degreesOf(*mark);
    return {item->path.length(), unitLabel};
}

bool GeometryComponentPrivate::setLineLength(long itemID, float length) {
    const GeometryParameters current = parameters();
    if (!current.explicitDetected().has(GeometryKeys::LengthValue))
        return false;
    const float diagonal = std::hypot(current.value(GeometryKeys::DrawingWidth),
                                      current.value(GeometryKeys::DrawingHeight));
    driverLog("setItemLength : value = ", length, ", diagonal = ", diagonal);
    if (length > diagonal)
        return refused(outOfRange);
    return editDrawing([&](const InkField& field) -> std::optional<InkField> {
        const std::optional<InkField> asked = withLength(field, itemID, length);
        if (!asked)
            return std::nullopt;
        const InkField solved = SketchFormatter::fontifyShapesField(*asked, current);
        return ifMet(solved, hasLength(solved, itemID, length, lengthMargin * diagonal));
    });
}

bool GeometryComponentPrivate::setAngle(const PageItem& stroke, float degrees) {
    const GeometryParameters current = parameters();
    if (!current.explicitDetected().has(GeometryKeys::AngleValue))
        return false;
    if (degrees > mostDegrees)
        return refused(outOfRange);
    return editDrawing([&](const InkField& field) -> std::optional<InkField> {
        const std::optional<AngleMark> mark = angleMarkOf(field, stroke);
        const auto asked = mark ? withAngle(field, *mark, degrees, current) : std::nullopt;
        if (!asked) {
            refused(takesNoValue);
            return std::nullopt;
        }
        const InkField solved = SketchFormatter::fontifyShapesField(*asked, current);
        return ifMet(solved, hasGainedAngle(field, solved, degrees * PI / 180));
    });
}

}  // namespace geometry
