// The records of shapes, primitives and constraints that items and candidates carry. The class of
// a record is not stored: the reader makes the one that belongs to its owner's type.

#include <cstdint>

#include "core/portable.h"
#include "ink/constraintdata.h"
#include "ink/shapedata.h"
#include "utils/archive.h"
#include "utils/archivestream.h"
#include "utils/archivetrace.h"

namespace kx {

namespace {

// Stores the type parameters of an item or candidate as a flag and, if it is set, a record whose
// class both sides work out from the owner's type. The owner's type must therefore be known before
// its parameters are transferred. When writing, `isStorable` checks that the record has the
// expected class; when reading, `newRecord` makes a fresh one of it. Either then goes through
// `operator&` for `nivu::Data`, which transfers the fields by the actual class, with a label and a
// display flag in front for primitives from version 1 on.
constexpr const char* sourceName = "src/utils/archive";

// `Plain` is a record without fields of its own, `Unknown` one that can be neither stored nor
// made. These values don't go into the archive, so their order is free.
enum class RecordClass { Unknown, Plain, Constraint, Dot, Line, Arc, Shape };

template <class Record>
bool isA(const nivu::Data& record) {
    return dynamic_cast<const Record*>(&record) != nullptr;
}

// `isA` also accepts derived classes, so a class derived from another one listed here would have
// to be tested before it. A primitive of some other class is `Unknown` and gets refused, while
// other data counts as `Plain` and is stored without fields.
RecordClass classOf(const nivu::Data& record) {
    if (isA<ConstraintData>(record))
        return RecordClass::Constraint;
    if (isA<DotData>(record))
        return RecordClass::Dot;
    if (isA<LineData>(record))
        return RecordClass::Line;
    if (isA<ArcData>(record))
        return RecordClass::Arc;
    if (isA<ShapeData>(record))
        return RecordClass::Shape;
    return isA<nivu::PrimitiveData>(record) ? RecordClass::Unknown : RecordClass::Plain;
}

// The mark wins over the type: a constraint item whose parameters are an arc gets `Arc` instead of
// `Constraint`.
RecordClass classFor(InkItem::Type owner, bool isArcOfMark) {
    if (isArcOfMark)
        return RecordClass::Arc;
    switch (owner) {
        case InkItem::FlowMarker:
        case InkItem::GuideBox:
        case InkItem::CharBox:
        case InkItem::StringHolder:
        case InkItem::Stroke:
            return RecordClass::Plain;
        case InkItem::Dot:
            return RecordClass::Dot;
        case InkItem::Line:
            return RecordClass::Line;
        case InkItem::Arc:
            return RecordClass::Arc;
        case InkItem::Constraint:
            return RecordClass::Constraint;
    }
    // Reached when the owner's type, perhaps read from damaged bytes, matches none of the cases.
    return RecordClass::Unknown;
}

RecordClass classFor(Candidate::Type owner) {
    switch (owner) {
        case Candidate::Shape:
            return RecordClass::Shape;
        case Candidate::Dot:
            return RecordClass::Dot;
        case Candidate::Line:
            return RecordClass::Line;
        case Candidate::Arc:
            return RecordClass::Arc;
        case Candidate::Constraint:
            return RecordClass::Constraint;
        // Words, characters and the like carry no record. A writer leaves one out, and a reader
        // that finds the flag set fails the stream in `transferRecord`.
        default:
            return RecordClass::Unknown;
    }
}

nivu::SharedPtr<nivu::Data> newRecord(RecordClass recordClass) {
    switch (recordClass) {
        case RecordClass::Plain:
            return std::make_shared<nivu::Data>();
        // Both arguments are placeholders, which the transferred fields replace.
        case RecordClass::Constraint:
            return std::make_shared<ConstraintData>(ConstraintData::UnsetAtomicType,
                                                    ConstraintData::NoTangibleType);
        case RecordClass::Dot:
            return std::make_shared<DotData>();
        case RecordClass::Line:
            return std::make_shared<LineData>();
        case RecordClass::Arc:
            return std::make_shared<ArcData>();
        case RecordClass::Shape:
            return std::make_shared<ShapeData>();
        case RecordClass::Unknown:
            break;
    }
    return nullptr;
}

/// A record that a reader would take for another class would put it out of step: it is left out.
bool isStorable(const nivu::SharedPtr<nivu::Data>& record, RecordClass expected) {
    // Having no parameters is normal and isn't reported, unlike a record of the wrong class.
    if (!record)
        return false;
    // `Unknown` is ruled out first, because `classOf` gives it too for a primitive that isn't
    // listed, and the two would match.
    const bool fits = expected != RecordClass::Unknown && classOf(*record) == expected;
    if (!fits)
        nivu::reportAssertion(sourceName, 1);
    return fits;
}

/// Writes the record, or reads a new one of the class.
void transferRecord(Archive& archive, ArchiveStream& stream, nivu::SharedPtr<nivu::Data>& record,
                    RecordClass recordClass) {
    if (archive.failed())
        return;
    // The class comes from the owner alone, so whatever the pointer held before is replaced.
    if (archive.isReading())
        record = newRecord(recordClass);
    // Only a reader gets here without a record, when the flag is set for a type that has none; a
    // writer's record has passed `isStorable`. The transfer below then does nothing, as the
    // pointer is empty.
    if (!record) {
        nivu::reportAssertion(sourceName, 2);
        stream.fail("type parameters on a type that has none");
    }
    archive.transfer(record);
}

// Transfers straight into the members. That is harmless after a failure halfway, because the
// argument is the copy made in `transferFieldsOf`.
void transferFields(Archive& archive, ConstraintData& constraint) {
    const TracedRecord traced(2, "ConstraintData");
    archive.transfer(constraint.atomicType, constraint.tangibleType, constraint.category,
                     constraint.score, constraint.tolerance, constraint.partial, constraint.isNew,
                     constraint.applicationState, constraint.timeStamp, constraint.value,
                     constraint.measuredValue);
}

// The setters run in both directions; when writing they put back the values that were just taken
// out. The same holds for the lines, arcs and shapes below.
void transferFields(Archive& archive, DotData& dot) {
    const TracedRecord traced(2, "dotData");
    DotData::Type type = dot.type();
    nivu::Point position = dot.position();
    archive.transfer(type, position);
    dot.setType(type);
    dot.setPosition(position);
}

// Takes 18 bytes: two points of 8 bytes and one byte for each arrowhead.
void transferFields(Archive& archive, LineData& line) {
    const TracedRecord traced(2, "LineData");
    nivu::Point p1 = line.p1(), p2 = line.p2();
    bool headAtP1 = line.p1HasArrowHead(), headAtP2 = line.p2HasArrowHead();
    archive.transfer(p1, p2, headAtP1, headAtP2);
    line.setP1(p1);
    line.setP2(p2);
    line.setP1ArrowHead(headAtP1);
    line.setP2ArrowHead(headAtP2);
}

// Takes 30 bytes: 8 for the center, 20 for the five floats and one for each arrowhead. The reader
// has no length to check this against, so adding or reordering a part makes older archives
// unreadable unless the version tells them apart.
void transferFields(Archive& archive, ArcData& arc) {
    const TracedRecord traced(2, "ArcData");
    nivu::Point center = arc.center();
    float maxRadius = arc.maxRadius(), minRadius = arc.minRadius();
    float orientation = arc.orientation(), start = arc.startAngle(), sweep = arc.sweepAngle();
    bool headAtFirst = arc.firstHasArrowHead(), headAtLast = arc.lastHasArrowHead();
    archive.transfer(center, maxRadius, minRadius, orientation, start, sweep, headAtFirst,
                     headAtLast);
    arc.setCenter(center);
    arc.setMaxRadius(maxRadius);
    arc.setMinRadius(minRadius);
    arc.setOrientation(orientation);
    arc.setStartAngle(start);
    arc.setSweepAngle(sweep);
    arc.setFirstArrowHead(headAtFirst);
    arc.setLastArrowHead(headAtLast);
}

void transferFields(Archive& archive, ShapeData& record) {
    const TracedRecord traced(2, "ShapeData");
    ShapeData::Shapes shape = record.getShape();
    archive.transfer(shape);
    record.setShape(shape);
}

/// On a copy: other threads may read a record while it is written.
template <class Record>
void transferFieldsOf(Archive& archive, nivu::Data& record) {
    // The cast isn't checked at run time. It holds because `transferFieldsByClass` picks `Record`
    // by what `classOf` found.
    Record copy = static_cast<Record&>(record);
    transferFields(archive, copy);
    // The copy goes back only after a whole read, so writing never changes a record that others
    // may share.
    if (archive.isReading() && !archive.failed())
        static_cast<Record&>(record) = copy;
}

void transferFieldsByClass(Archive& archive, nivu::Data& record) {
    switch (classOf(record)) {
        case RecordClass::Constraint:
            return transferFieldsOf<ConstraintData>(archive, record);
        case RecordClass::Dot:
            return transferFieldsOf<DotData>(archive, record);
        case RecordClass::Line:
            return transferFieldsOf<LineData>(archive, record);
        case RecordClass::Arc:
            return transferFieldsOf<ArcData>(archive, record);
        case RecordClass::Shape:
            return transferFieldsOf<ShapeData>(archive, record);
        // Nothing is transferred for these, in either direction, so the two sides stay in step.
        case RecordClass::Plain:
        case RecordClass::Unknown:
            return;
    }
}

}  // namespace

Archive& Archive::operator&(nivu::Data& record) {
    auto* const primitive = dynamic_cast<nivu::PrimitiveData*>(&record);
    // Data that isn't a primitive, or an archive below the current version, has the fields alone,
    // with neither label nor display flag in front.
    if (!primitive || version < currentVersion) {
        transferFieldsByClass(*this, record);
        return *this;
    }
    nivu::String label = primitive->label;
    transfer(label);
    const bool displayValue = transferFlag(primitive->displayValue);
    transferFieldsByClass(*this, record);
    // Delivered after the fields, when nothing of this record is left to fail: a primitive takes
    // label, flag and fields together or keeps its old ones.
    deliver(primitive->label, label);
    deliver(primitive->displayValue, displayValue);
    // Not stored, but set on a primitive that was read whole.
    deliver(primitive->valid, true);
    return *this;
}

Archive& Archive::operator&(const nivu::SharedPtr<nivu::Data>& record) {
    return record ? operator&(*record) : *this;
}

// Differs from `transferFlag` in that another value than 0 or 1 is reported, yet still counts as
// set: 2 gives a report and true. A failure isn't looked at here, but before the record is
// transferred.
bool Archive::transferTypeParamsFlag(bool isSet) {
    std::uint32_t flag = isSet;
    transfer(flag);
    if (flag > 1)
        nivu::reportAssertion(sourceName, 3);
    return flag != 0;
}

void Archive::transferTypeParams(nivu::SharedPtr<nivu::Data>& params, InkItem::Type owner) {
    // Only the writer can tell this from the record; the reader learns it from the second flag.
    bool isArcOfMark = owner == InkItem::Constraint && params && isA<ArcData>(*params);
    if (!transferTypeParamsFlag(isStorable(params, classFor(owner, isArcOfMark))))
        return;
    // Stored because the owner's type alone would make the reader expect the fields of a
    // constraint where those of an arc follow. It is there for items of other types too, then as
    // 0.
    isArcOfMark = transferFlag(isArcOfMark);
    transferRecord(*this, *stream, params, classFor(owner, isArcOfMark));
}

// Candidates have no second flag: the record follows the first one directly, so the two overloads
// can't read each other's output.
void Archive::transferTypeParams(nivu::SharedPtr<nivu::Data>& params, Candidate::Type owner) {
    if (transferTypeParamsFlag(isStorable(params, classFor(owner))))
        transferRecord(*this, *stream, params, classFor(owner));
}

}  // namespace kx
