/*
 * Finds parts of a calculation node without failing: an index out of range or an absent side of a
 * fraction gives an empty node.
 */
#include "im/calc/calcnode.h"

namespace kx {

CalcNode CalcNode::part(int index) const {
    return index >= 0 && index < partCount() ? parts()[index] : Segment();
}

CalcNode CalcNode::content() const {
    CalcNode node = *this;
    while (node.type() == Candidate::HorizontalPair && node.partCount() == 1)
        node = node.part(0);
    return node;
}

CalcNode CalcNode::numerator() const {
    return isSide(0) ? part(0) : Segment();
}

CalcNode CalcNode::denominator() const {
    // With "-" and "2" as the two parts, the bar is at 0 and the denominator at 1; with three
    // parts they are at 1 and 2.
    const int bar = isSide(0) ? 1 : 0;
    return isSide(partCount() - 1) ? part(bar + 1) : Segment();
}

}  // namespace kx
