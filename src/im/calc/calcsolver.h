#pragma once

#include "im/calc/calcinputmethod.h"
#include "solver/inputsymbol.h"
#include "solver/node.h"

namespace kx {

/// Solves a recognised calculation. A walk turns its tree into the solver's symbols
/// (calcsymbols.cpp); the solved expression is then laid out as a tree again, over the ink that was
/// written (calcresult.cpp). Nothing is given a place on the page here.
class CalcSolver {
public:
    /// Context of `interpretedStringFunc`.
    struct WalkData {
        solver::InputSequence sequence;
        nivu::List<InkItem> items;  ///< of the whole calculation; symbols name them by index
        InkRange transientRange;    ///< an earlier result, which is no part of the calculation
    };

    /// What the layout of one result reads and collects.
    struct BuildData {
        /// Takes the written symbols and the line from the field; the nodes' strokes are indexes
        /// into `items`.
        BuildData(const InkField& field, const nivu::List<InkItem>& items);

        nivu::List<Segment> segments;  ///< the written symbols
        nivu::List<int> symbolOfItem;  ///< an index into `segments`, or -1
        InkRange transientRange;       ///< of all that nobody wrote
        InkRange activeRange;          ///< of the value laid out last
        InkRange errorRange;
        int precision = 0;
        nivu::String decimalSeparator;
        float baseline;
        float midlineShift;
        CalcInputMethod::RoundingMode roundingMode = CalcInputMethod::Cut;
    };

    CalcSolver() = delete;

    /// See `CalcInputMethod::solve`.
    static InkField solve(const InkField& field, bool* usesAngleUnit, int precision,
                          const nivu::Char& decimalSeparator, CalcInputMethod::AngleUnit angleUnit,
                          CalcInputMethod::RoundingMode rounding);

    /// Appends the segment's symbols. Scripts, radicands and the sides of a fraction stand in
    /// square brackets that nobody wrote.
    static Segment interpretedStringFunc(int depth, const Segment& segment, void* context);
    /// Where each item stands among all, which are in order; -1 for one that is not there.
    static nivu::List<int> itemIndexes(const nivu::List<InkItem>& items,
                                       const nivu::List<InkItem>& allItems);

    /// The node, which must be solved, with all below it.
    static Segment buildSegment(const solver::Node* node, BuildData* data);

    // The pieces that `buildSegment` works with.

    /// The operands with the node's signs between them. With `forceLabel` a written sign shows the
    /// label too; that of a relation, the label of its own place in the chain.
    static Segment buildInfixOperatorGroup(const solver::Node* node, BuildData* data,
                                           const nivu::String& label, bool forceLabel,
                                           Candidate::Type type);
    /// The operands alone.
    static Segment buildTypedOperator(const solver::Node* node, BuildData* data,
                                      Candidate::Type type);
    /// The written symbol at `index` among the node's strokes, which moves on past it; for a node
    /// that nobody wrote, a transient symbol with the label.
    static Segment buildSymbolForNextNodeItem(const solver::Node* node, BuildData* data,
                                              const nivu::String& label, int& index);
    /// All that was written for the node as one symbol, as the letters of a name are.
    static Segment buildSymbolForAllNodeItems(const solver::Node* node, BuildData* data);
    /// A symbol that nobody wrote; its stand-in for ink is added to the range.
    static Segment buildTransientSymbolFromLabel(const nivu::String& label, InkRange& range);
    /// The written symbol that holds the item; an empty segment when there is none.
    static Segment findSymbol(int itemIndex, const BuildData& data);
};

}  // namespace kx
