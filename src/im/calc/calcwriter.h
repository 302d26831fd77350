#pragma once

#include <functional>

#include "im/calc/calcnode.h"
#include "im/calc/calcoutput.h"

namespace kx {

/// What the writers of bracket text, spreadsheet formulas and LaTeX share.
class CalcWriter {
protected:
    CalcWriter(BeautifyFunc callback, void* context)
        : data(*static_cast<BeautifyData*>(context)), callback(callback) {}

    /// Appends texts as they are and nodes in the writer's notation.
    template <class... Piece>
    void write(const Piece&... pieces) {
        (writePiece(pieces), ...);
    }

    BeautifyData& data;

private:
    void writePiece(const nivu::String& text) { data.text += text; }
    void writePiece(const CalcNode& node) { node.visit(callback, &data); }

    const BeautifyFunc callback;
};

/// For the notations that write a fraction in one line, and so must bracket its sides.
class CalcLineWriter : public CalcWriter {
protected:
    CalcLineWriter(BeautifyFunc callback, void* context, const char* opening, const char* closing)
        : CalcWriter(callback, context), opening(opening), closing(closing) {}

    /// The members of the row, in brackets where it is in a side of a fraction.
    void writeRow(const CalcNode& row, const std::function<void()>& writeMembers);
    void writeFraction(const CalcNode& fraction);
    /// What stands in brackets already, and so needs none of its own.
    void writeFenced(const std::function<void()>& writeContent);

private:
    bool needsGroup() const { return !data.inFence && data.groupNeeded; }
    void writeSide(const CalcNode& side);

    const char* const opening;
    const char* const closing;
};

}  // namespace kx
