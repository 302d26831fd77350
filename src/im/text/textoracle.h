#pragma once

#include "im/edit/editoracle.h"

namespace kx {

/// Which words of a text stay active while it is written, and which freeze.
class TextOracle : public EditOracle {
public:
    TextOracle(const InputMethodConfig* config, EditListener* listener);

protected:
    void updateFieldTags(int strokeCount) override;
    /// Whether the stroke, widened by the margin, meets the word.
    virtual bool strokeAndWordIntersects(const InkItem& stroke, const Segment& word,
                                         float margin) const = 0;

    // Walks over a word list, one word a step of +1 or -1, across at most `count` boundaries.
    int surroundingWordsFind(const nivu::String& text, const nivu::List<Segment>& words, int start,
                             int count, int step, bool stopAtLineBreak) const;
    InkRange surroundingWordsRange(const nivu::List<Segment>& words, int index, int count, int step,
                                   bool stopAtLineBreak, const nivu::String& directionName) const;
    InkRange surroundingEmailRange(const nivu::List<Segment>& words, int index,
                                   bool stopAtLineBreak) const;
    InkRange surroundingURLRange(const nivu::List<Segment>& words, int index,
                                 bool stopAtLineBreak) const;
    /// Whether no new stroke lies on the line; false unless whole lines may freeze at all.
    bool shouldFreezeLine(int line, bool wholeLines) const;

private:
    struct Text;
    struct NearestWord;
    using Marks = nivu::List<char>;  ///< yes or no for each word

    /// Freezes what is old enough. Says for each word whether its age keeps it active.
    Marks freezeByAge(const Text& text, const nivu::TimeStamp& now, bool wholeLines,
                      InkRange& frozen) const;
    nivu::List<InkRange> inkBesideRecentWords(const Text& text, const Marks& isRecent) const;
    nivu::List<InkRange> inkAroundNewStrokes(const Text& text, int strokeCount,
                                             bool stopAtLineBreak) const;
    NearestWord nearestWord(const Text& text, const InkItem& stroke, float line) const;
    /// The ink of words that is not frozen. Ink of no word counts as frozen.
    static InkRange takeActiveInk(const Text& text, InkRange& frozen, Marks& isFrozen);
    int retagDelay(const InkRange& active, const nivu::TimeStamp& now) const;
    float distance(const InkItem& stroke, const Segment& word, bool isOnItsLine) const;
    /// The ink of a word that stays active.
    InkRange keptActive(const Segment& word, const nivu::String& reason) const;
    /// What is frozen and not beside an active word.
    static InkRange outOfContext(const Text& text, const InkRange& frozen, const Marks& isFrozen,
                                 bool wholeLines);
};

}  // namespace kx
