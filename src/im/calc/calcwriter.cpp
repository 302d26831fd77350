/*
 * Decides where a fraction written in one line needs brackets. writeSide notes in data.groupNeeded
 * whether a side has more than one part, rows and nested fractions ask for it through needsGroup,
 * and writeFenced silences it inside existing brackets. The flags are in the shared data because
 * nested nodes are written by other writers.
 */
#include "im/calc/calcwriter.h"

#include <utility>

namespace kx {

void CalcLineWriter::writeRow(const CalcNode& row, const std::function<void()>& writeMembers) {
    const bool isGroup = needsGroup() && row.partCount() > 1;
    if (isGroup)
        write(opening);
    writeMembers();
    if (isGroup)
        write(closing);
}

void CalcLineWriter::writeFraction(const CalcNode& fraction) {
    const bool isGroup = needsGroup();
    const bool groupWasNeeded = data.groupNeeded;
    // A fence around the fraction does not bracket its sides: (1+2 over 3) still needs ((1+2)/3).
    // So the flag is cleared here, after isGroup was read, and put back at the end.
    const bool wasInFence = std::exchange(data.inFence, false);
    if (isGroup)
        write(opening);
    writeSide(fraction.numerator());
    write("/");
    writeSide(fraction.denominator());
    if (isGroup)
        write(closing);
    data.inFence = wasInFence;
    data.groupNeeded = groupWasNeeded;
}

void CalcLineWriter::writeFenced(const std::function<void()>& writeContent) {
    const bool wasInFence = std::exchange(data.inFence, true);
    writeContent();
    data.inFence = wasInFence;
}

void CalcLineWriter::writeSide(const CalcNode& side) {
    data.groupNeeded = side.content().partCount() > 1;
    write(side);
}

}  // namespace kx
