/*
 * Runs a callback over a tree. `Segment::beautified` calls it on one segment, and the callback may
 * use one of the two recursions to send itself on through the candidates. When it returns,
 * `Segment::beautified` puts back alternatives it left out and restores the selection.
 */
#include "ink/tree/treewalk.h"

#include "ink/beautification/beautification.h"
#include "ink/tree/treedata.h"

namespace kx {
namespace {

/// These callbacks rebuild every alternative that shall remain.
bool isLeftUnrepaired(BeautifyFunc callback) {
    return callback == remapCircledCharactersFunc || callback == rebasedFunc ||
           callback == updateTypesetWordBaselineFunc;
}

}  // namespace

Segment recurseOnSelectedBranch(const Segment& segment, BeautifyFunc callback, void* context) {
    const Candidate rewritten = segment.selectedCandidate().beautified(callback, context);
    Segment result = segment.withoutCandidates();
    result.append(rewritten);
    result.selectLastCandidate();
    result.setInkRange(rewritten.inkRange());
    return result;
}

Segment recurseOnTree(const Segment& segment, BeautifyFunc callback, void* context) {
    Segment result = segment.withoutCandidates();
    for (const Candidate& candidate : segment.candidates())
        result.append(candidate.beautified(callback, context));
    result.select(segment.selectedIndex());
    // The selected candidate alone determines the ink, even if the other alternatives cover
    // different ink.
    result.setInkRange(result.selectedCandidate().inkRange());
    return result;
}

Segment Segment::beautified(int position, BeautifyFunc callback, void* context) const {
    Segment result = callback(position, *this, context);
    const bool inkChanged = result.inkRange() != inkRange();
    if ((result.candidates().size() == candidates().size() && !inkChanged) ||
        isLeftUnrepaired(callback))
        return result;

    // Going upwards puts each alternative back at its old index. From A, B, C with B selected and
    // rewritten, A goes in at 0 and C at 2.
    for (int i = 0; i < candidates().size(); ++i) {
        if (i == selectedIndex())
            continue;
        const Candidate& leftOut = candidates()[i];
        // Alternatives must cover the same ink as the new result, so they are rebased if it
        // changed.
        result.appendAt(i, inkChanged ? leftOut.beautified(result.inkRange()) : leftOut);
    }
    result.detach();
    result.data->selectedIndex = selectedIndex();  // also where the callback left no candidate
    return result;
}

}  // namespace kx
