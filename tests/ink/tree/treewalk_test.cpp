/*
 * Covers the walkers that pass the segments of a tree to a callback and build a new tree from what
 * it returns. The callbacks here return their segment, record its position or substitute a
 * prepared one, with their state passed through an untyped context pointer. The tests then check
 * which readings, selection and ink the rebuilt tree has.
 */
#include "ink/tree/treewalk.h"

#include <gtest/gtest.h>

#include <vector>

#include "support/inkbuilders.h"

using kx::Candidate;
using kx::InkRange;
using kx::Segment;
using support::Pen;
using support::readings;

namespace {

Segment unchanged(int, const Segment& segment, void*) {
    return segment;
}

// The context must point to a vector of int, since the cast cannot check it.
Segment recordPosition(int position, const Segment& segment, void* context) {
    static_cast<std::vector<int>*>(context)->push_back(position);
    return segment;
}

/// A callback's result, whatever it is called on.
Segment given(int, const Segment&, void* context) {
    return *static_cast<Segment*>(context);
}

}  // namespace

TEST(TreeWalk, WalkersRewriteTheSelectedBranchOrAllOfIt) {
    Pen pen;
    Segment word = pen.word("abc");
    word.append(pen.word("xyz").selectedCandidate());
    word.append(Candidate());
    word.select(1);

    std::vector<int> positions;
    const Segment all = recurseOnTree(word, recordPosition, &positions);
    // Positions count within a reading and start again at 0 for the next: two readings of three
    // characters, while the empty third one adds no calls.
    EXPECT_EQ(positions, std::vector({0, 1, 2, 0, 1, 2}));
    EXPECT_EQ(all.candidates(), word.candidates());
    EXPECT_EQ(all.selectedIndex(), 1);
    EXPECT_EQ(all.baseline(), word.baseline());
    // The two words have different ink, and the rebuilt segment takes that of the selected
    // reading.
    EXPECT_EQ(all.inkRange(), word.selectedCandidate().inkRange());

    positions.clear();
    const Segment branch = recurseOnSelectedBranch(word, recordPosition, &positions);
    EXPECT_EQ(positions, std::vector({0, 1, 2}));
    EXPECT_EQ(readings(branch), nivu::List<nivu::String>({"xyz"}));
    EXPECT_EQ(branch.selectedIndex(), 0);

    word.select(-1);
    EXPECT_EQ(recurseOnTree(word, unchanged, nullptr).selectedIndex(), -1);
    // With nothing selected the branch consists of one empty reading, not of an empty list.
    EXPECT_EQ(recurseOnSelectedBranch(word, unchanged, nullptr).candidates(),
              nivu::List<Candidate>({Candidate()}));
}

TEST(TreeWalk, RewritePutsBackWhatTheCallbackLeftOut) {
    const Segment source = support::withReadings(Pen().character("a"), {"b", "c"});
    // The second variable is copied before the next line adds "X", so it keeps the ink but has no
    // readings.
    Segment one = source.withoutCandidates(), none = one;
    one.append(Segment::fromLabel("X").selectedCandidate());
    // The callback's reading takes the place of the selected one, and the others return around it
    // in their old order. With no selection it goes to the end; if nothing is returned, the
    // selected reading disappears; if everything is returned, nothing is added twice.
    const struct {
        const char* name;
        int selected;
        Segment result;
        nivu::List<nivu::String> readings;
    } cases[] = {
        {"middle one rewritten", 1, one, {"a", "X", "c"}},
        {"nothing selected", -1, one, {"a", "b", "c", "X"}},
        {"nothing returned", 0, none, {"b", "c"}},
        {"everything returned", 1, source, {"a", "b", "c"}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Segment segment = source, result = c.result;
        segment.select(c.selected);
        // The full result has to carry this case's selection, which the prepared copy lacks.
        if (c.result == source)
            result = segment;
        const Segment rewritten = segment.beautified(0, given, &result);
        EXPECT_EQ(readings(rewritten), c.readings);
        EXPECT_EQ(rewritten.selectedIndex(), c.selected);
        // Putting readings back must not alter the callback's own segment.
        EXPECT_EQ(result.candidates().size(), c.result.candidates().size());
    }
}

TEST(TreeWalk, AlternativesMoveOntoTheNewInk) {
    Pen pen;
    Segment word = pen.word("ab");
    word.append(pen.word("cd").selectedCandidate());
    Segment result = pen.word("xy");
    const Segment rewritten = word.beautified(0, given, &result);
    EXPECT_EQ(readings(rewritten), nivu::List<nivu::String>({"xy", "cd"}));
    // The alternative was written over the old ink and has to move along, or the readings of one
    // segment would cover different ink.
    EXPECT_EQ(rewritten.candidates()[1].inkRange(), result.inkRange());
}

TEST(TreeWalk, UnchangedTreeIsShared) {
    const Segment sentence = Pen().sentence("ab c");
    EXPECT_TRUE(sentence.beautified(0, unchanged, nullptr).sharesDataWith(sentence));
}
