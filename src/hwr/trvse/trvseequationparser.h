#pragma once

#include <cstdint>

#include "hwr/engineapi.h"
#include "ink/tree/segment.h"

// From the engine's tree of a formula to segments.

namespace kx {

/// One item of the engine's math input.
struct InkItemExtended {
    InkItem item;
    nivu::List<InkItem> sources;  ///< the field's items that it stands for, when it is none of them
};

/// Turns the tree of a formula that the engine read into segments: one for each symbol, with the
/// symbol's ink, and one around each construct. Works out how each of them stands on its line.
class TRVSEEquationParser {
public:
    struct NodeInfo {
        float baseline = 0;
        float midlineShift = 0;
        float midlineWeight = 1;  ///< in the average of a pair
        float baselineWeight = 1;
        int characterType = 0;  ///< says which part of a pair the other follows
    };

    /// Fills a new segment. The engine numbers the items as they stand in the list. False when the
    /// tree makes no sense; what was converted by then stays in the segment.
    static bool parseEquationToSegment(_kxReference* engine, _kxReference* node, Segment& segment,
                                       const nivu::List<InkItemExtended>& items, NodeInfo& info);

private:
    struct Source;
    class Construct;

    static bool parseNonTerminalNode(const Source& node, Segment& segment, NodeInfo& info);
    static bool parseRuleNode(const Source& node, Segment& segment, NodeInfo& info);
    static bool parseTerminalNode(const Source& node, Segment& segment, NodeInfo& info);

    // One for each rule. A construct has as many parts as its rule wants.
    using ParseRule = bool(Construct& construct, NodeInfo& info);
    static ParseRule parseIdentityRule;
    static ParseRule parseHorizontalPairRule;
    static ParseRule parseFenceRule;
    static ParseRule parseFractionRule;
    static ParseRule parseSqrtRule;
    static ParseRule parseSuperscriptRule;
    static ParseRule parseSubscriptRule;
    static ParseRule parseSubSuperscriptRule;
    static ParseRule parseUnderscriptRule;
    static ParseRule parseOverscriptRule;
    static ParseRule parseUnderOverscriptRule;
    static ParseRule parsePresuperscriptRule;
};

}  // namespace kx
