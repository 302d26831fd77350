#pragma once

// What building, merging and rewriting bridges share: the drawn primitives behind a bridge, their
// labels, and where each of them lies on the solved line.

#include <optional>
#include <vector>

#include "sketch/items/itembridge.h"

namespace kx::pieces {

using Record = nivu::SharedPtr<nivu::Data>;

/// The tolerance, in radians, within which a drawn arc is written as a whole circle.
inline constexpr float closingTolerance = 0.1f;

/// Whether the item is there and has an output.
inline bool isSolved(const ItemPtr& item) {
    return item && item->hasOutput();
}

/// An arc with its larger radius first and, when it is circular, without orientation. Nothing for
/// other records, negative radii and numbers that are not finite.
std::optional<ArcData> arcOf(const Record& record);
ArcData circularArc(const nivu::Point& center, float radius, float start, float sweep);
/// The sum over all ink items, with its sign.
float drawnSweep(const ItemBridge& bridge);
/// How far one has to turn, in the sense of the sweep, from one direction to another.
float turnBetween(float from, float to, float sweep);

/// The record that was given with an ink item, which has its label; empty outside the list.
Record givenRecord(const ItemBridge& bridge, int index);
bool hasLabel(const Record& record);
/// The chosen record, unless it has no label and one of the others has.
Record firstWithLabel(const Record& chosen, const std::vector<Record>& others);
void takeLabel(nivu::PrimitiveData& primitive, const Record& from);

struct LinePiece {
    InkItem item;
    Record record;
};

/// A solved point of a line.
struct LineStop {
    ItemPtr point;
    nivu::Point at;
    float position = 0;       ///< along the line
    int piece = 0;            ///< the drawn piece that goes on from here, or the last one
    bool isJoint = false;     ///< a drawn piece ends here
    bool headBefore = false;  ///< what arrives here has an arrow head here
    bool headAfter = false;   ///< what leaves here has one
};

/// Pieces and solved points of a line, both in the order of one direction.
struct LineWalk {
    std::vector<LinePiece> pieces;  ///< at least one
    std::vector<LineStop> stops;    ///< at least two
};

/// Nothing when the line lacks ink or a solved end.
std::optional<LineWalk> walkAlong(const ItemBridge& line, float direction);

}  // namespace kx::pieces
