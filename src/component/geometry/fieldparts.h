#pragma once

// What the component reads from the segments and items of a sketch's field.

#include <array>

#include "ink/constraintdata.h"
#include "ink/field/inkfield.h"
#include "ink/shapedata.h"
#include "sketch/parameters/geometryuserparams.h"

namespace geometry {

/// The record of the selected candidate; null when it has none of that class.
template <class Record>
nivu::SharedPtr<Record> recordOf(const kx::Segment& segment) {
    return std::dynamic_pointer_cast<Record>(segment.selectedCandidate().typeParams());
}

/// The dots, lines and arcs.
inline nivu::List<kx::Segment> primitivesOf(const kx::InkField& field) {
    return field.topLevelSegment().segmentsOfType(kx::Candidate::Arc, kx::Candidate::Line,
                                                  kx::Candidate::Dot);
}

/// Those that have points. A constraint's segment has its marks, and the primitives it is about.
inline nivu::List<kx::InkItem> itemsOf(const kx::Segment& segment, kx::InkItem::Type type) {
    nivu::List<kx::InkItem> items;
    for (const kx::InkItem& item : segment.items()) {
        if (item.is(type) && !item.isEmpty())
            items.append(item);
    }
    return items;
}

/// Null for an item without data, or with data of another class.
inline nivu::SharedPtr<GeometryUserParams> userDataOf(const kx::InkItem& item) {
    return std::dynamic_pointer_cast<GeometryUserParams>(item.userParams());
}

/// The segment's item that was last written to a page under this id; nothing for the id -1.
inline std::optional<kx::InkItem> itemWithID(const kx::Segment& segment, long itemID) {
    for (const kx::InkItem& item : segment.items()) {
        const auto data = userDataOf(item);
        if (data && itemID != GeometryUserParams::noItemID && data->getItemID() == itemID)
            return item;
    }
    return std::nullopt;
}

std::array<nivu::Point, 2> endsOf(const kx::InkItem& line);
/// Of the lines, of which there must be one, those that lead from the vertex to the two ends of an
/// angle's arc.
std::array<kx::InkItem, 2> armsOf(const kx::InkItem& arc, const nivu::Point& vertex,
                                  const nivu::List<kx::InkItem>& lines);

}  // namespace geometry
