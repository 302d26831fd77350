#pragma once

#include <unordered_map>

#include "sketch/beautifier/solverlists.h"
#include "sketch/parameters/geometryparameters.h"

namespace kx {

/// Finds the constraints that a drawing suggests by itself: what nearly meets, is nearly level,
/// parallel or equal. Where fresh ink takes part, "nearly" is loose; elsewhere it is tight.
class ImplicitFactory {
public:
    struct Params {
        geometry::GeometryParameters::ConstraintNames settledNames;  ///< sought in settled ink
        geometry::GeometryParameters::ConstraintNames freshNames;    ///< with fresh ink
        bool secondPass = false;                                     ///< all tolerances are tight
        bool comparesWithSettled = true;  ///< fresh ink may take after settled ink
    };

    /// All four searches. Connections add points to the bridges.
    static ConstraintList createFromBridges(const BridgeList& bridges, const Params& params);
    // Each appends to the result, and reads the junctions and connections that are in it.
    static void addJunctionsAndCieFromBridges(ConstraintList& result, const BridgeList& bridges,
                                              const Params& params);
    static void addFromSingleBridges(ConstraintList& result, const BridgeList& bridges,
                                     const Params& params);
    static void addFromPairsOfBridges(ConstraintList& result, const BridgeList& bridges,
                                      const Params& params);
    static void addFromQuadrupletsOfBridges(ConstraintList& result, const BridgeList& bridges,
                                            const Params& params);

    /// How far points are drawn to each other.
    static float attractionTolerance(bool fresh, bool secondPass);
    static float lengthTolerance(bool fresh, bool secondPass);
    /// In degrees.
    static float angleTolerance(bool fresh, bool secondPass);
    static bool searchEnabled(geometry::GeometryKeys::ConstraintName name, const Params& params,
                              bool fresh);

    // Pruning: true means that these bridges have nothing to do with each other. A bridge that is
    // missing from a map has an empty entry.

    using BridgeMap = std::unordered_map<BridgePtr, BridgeSet>;
    using PolylineMap = std::unordered_map<BridgePtr, nivu::Path>;

    /// One is much shorter than the other.
    static bool bridgesPrunedByLength(const BridgePtr& a, const BridgePtr& b);
    /// They lie far apart for their size.
    static bool bridgesPrunedByDistance(const BridgePtr& a, const BridgePtr& b);
    static bool bridgesPrunedByCrossing(const BridgePtr& a, const BridgePtr& b,
                                        const PolylineMap& polylines);
    static bool bridgesPrunedByConnections(const BridgePtr& a, const BridgePtr& b,
                                           const BridgeMap& joined);
    /// For the angle of the first two and that of the last two: within one figure they are not
    /// adjacent, or else they belong to two closed figures.
    static bool anglesBridgesPrunedByConnections(const BridgePtr& b1, const BridgePtr& b2,
                                                 const BridgePtr& b3, const BridgePtr& b4,
                                                 const BridgeMap& joined, const BridgeMap& loops);
    static bool isOnLoop(const BridgePtr& bridge, const BridgeMap& loops);
    /// Whether it joins two bridges that the list makes perpendicular.
    static bool perpendicularityOnJunctionOrConnection(const Constraint& joint,
                                                       const ConstraintList& constraints);
};

}  // namespace kx
