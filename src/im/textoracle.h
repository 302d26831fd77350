#pragma once

#include "im/editoracle.h"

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
    bool shouldFreezeLine(int line, bool wholeLines) const;
};

}  // namespace kx
