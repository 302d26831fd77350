/*
 * Turns the dots, lines and arcs of an ink field into a numbered list of bridges, uniting pieces
 * that continue each other. `PieceChains` works on the sorted pieces and hands them out chain by
 * chain; `buildBridges` offers each to the bridge of the piece before it and opens a new bridge
 * when it is refused.
 */
#include "sketch/beautifier/stages.h"

namespace kx {
namespace {

using PrimitiveInfo = ItemBridge::PrimitiveInfo;

/// Hands out the pieces of a drawing so that each follows the one that it continues.
class PieceChains {
public:
    explicit PieceChains(const std::vector<PrimitiveInfo>& sorted)
        : followers(sorted.size()), leaders(sorted.size()), isUsed(sorted.size()) {
        for (size_t a = 0; a < sorted.size(); ++a) {
            for (size_t b = 0; b < sorted.size(); ++b) {
                if (a != b && ItemBridge::canMerge(sorted[a], sorted[b])) {
                    // `b` rises, so followers stand in merging order and `takeFollower` prefers
                    // the earliest.
                    followers[a].push_back(b);
                    ++leaders[b];
                }
            }
        }
    }

    /// One that no unused piece leads to or, in a ring, any. Nothing when all are used.
    std::optional<size_t> takeFirst() {
        while (firstUnused < isUsed.size() && isUsed[firstUnused])
            ++firstUnused;
        if (firstUnused == isUsed.size())
            return std::nullopt;
        // If 0 leads to 1 and 1 to 2, `leaders` is 0, 1, 1 and the chain is entered at 0. In a
        // ring of two both counts are 1, and the earlier piece opens it.
        for (size_t piece = firstUnused; piece < isUsed.size(); ++piece) {
            if (!isUsed[piece] && leaders[piece] == 0)
                return take(piece);
        }
        return take(firstUnused);
    }

    std::optional<size_t> takeFollower(size_t piece) {
        for (const size_t follower : followers[piece]) {
            if (!isUsed[follower])
                return take(follower);
        }
        return std::nullopt;
    }

private:
    size_t take(size_t piece) {
        isUsed[piece] = true;
        for (const size_t follower : followers[piece])
            --leaders[follower];
        return piece;
    }

    std::vector<std::vector<size_t>> followers;
    std::vector<int> leaders;  ///< how many unused pieces lead to each
    std::vector<bool> isUsed;
    size_t firstUnused = 0;
};

}  // namespace

BridgeList buildBridges(const InkField& field) {
    const nivu::List<Segment> segments =
        field.topLevelSegment().segmentsOfType(Candidate::Dot, Candidate::Line, Candidate::Arc);
    nivu::List<PrimitiveInfo> pieces;
    for (int i = 0; i < segments.size(); ++i) {
        // Segments without ink are left out. The index kept with each piece still finds its
        // segment after the sort.
        if (const nivu::List<InkItem> ink = segments[i].items(); !ink.isEmpty())
            pieces.append(ItemBridge::createPrimitiveInfo(ink.first(), i));
    }
    pieces = pieces.sort(ItemBridge::primitiveInfoMergingOrder);

    BridgeList bridges;
    PieceChains chains(pieces.vector());
    while (std::optional<size_t> piece = chains.takeFirst()) {
        // `bridge` is null at the start of each chain, so the first piece opens one. If 1 is
        // refused in the chain 0, 1, 2, it opens another bridge, and 2 is offered to that.
        for (BridgePtr bridge; piece; piece = chains.takeFollower(*piece)) {
            const int index = pieces.vector()[*piece].index;
            const InkItem item = segments[index].items().first();
            const nivu::SharedPtr<nivu::Data> data =
                segments[index].selectedCandidate().typeParams();
            if (bridge && bridge->addPrimitive(item, data, index))
                continue;
            bridge = ItemBridge::createItemBridge(item, data, index);
            // Without points it is no figure that could be drawn.
            if (!bridge->pointItems.isEmpty())
                bridges.append(bridge);
        }
    }

    bridges = bridges.sort(ItemBridge::wasDrawnBefore);
    for (int i = 0; i < bridges.size(); ++i)
        bridges[i]->drawId = i + 1;
    return bridges;
}

}  // namespace kx
