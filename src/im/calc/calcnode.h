#pragma once

#include "ink/tree/segment.h"

namespace kx {

/// A segment of a calculation, read as what its selected candidate makes of it.
class CalcNode {
public:
    CalcNode(const Segment& segment) : whole(segment), reading(segment.selectedCandidate()) {}

    const Segment& segment() const { return whole; }
    Candidate::Type type() const { return reading.type(); }
    nivu::String label() const { return reading.label(); }
    const nivu::List<Segment>& parts() const { return reading.segments(); }
    int partCount() const { return parts().size(); }
    /// A part that is missing is an empty node, which no walk makes anything of.
    CalcNode part(int index) const;
    CalcNode lastPart() const { return part(partCount() - 1); }
    /// What stands alone in a row, or else this node.
    CalcNode content() const;

    bool isSymbol(const char* text) const {
        return type() == Candidate::Terminal && label() == text;
    }
    bool isDecimalSeparator() const { return isSymbol(".") || isSymbol(","); }
    /// Also with one side only.
    bool isFraction() const {
        return type() >= Candidate::Fraction && type() <= Candidate::BarOverscript;
    }
    /// Its part 0 is the root and its part 1 the index.
    bool isRootWithIndex() const {
        return type() == Candidate::Presuperscript && part(0).type() == Candidate::Sqrt;
    }
    /// Of a fraction; an empty node for a side that it lacks.
    CalcNode numerator() const;
    CalcNode denominator() const;

    void visit(BeautifyFunc callback, void* context) const {
        whole.beautified(0, callback, context);
    }

private:
    /// Whether the part at this end of a fraction is one of its sides, not its bar.
    bool isSide(int index) const { return partCount() == 3 || part(index).label() != "-"; }

    Segment whole;
    Candidate reading;
};

}  // namespace kx
