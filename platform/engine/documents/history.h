#pragma once

#include <deque>
#include <thread>

#include "documents/pagecontent.h"

namespace kelantor {

/// Makes the edits of a page, and keeps the last steps for undoing. A step is a change set; outside
/// one, whatever adds or deletes ink.
class History {
public:
    explicit History(PageContent& content) : content(content) {}

    /// Edits that belong together.
    Effects perform(std::vector<Edit> edits);
    /// One that is made in a change set goes at its end, unless it has items by then.
    int64_t addTag(std::string name, TagMetadata metadata);

    /// Both are true for the outermost set.
    bool startChangeSet();
    bool endChangeSet(Effects& effects);

    bool canUndo() const { return openSets == 0 && !done.empty(); }
    bool canRedo() const { return openSets == 0 && !undone.empty(); }
    Effects undo();
    Effects redo();

    /// The content, without the edits and tags of a change set that another thread has open.
    std::shared_ptr<const PageImage> settledImage();

private:
    using Step = std::vector<Edit>;

    void record(Step step);
    Effects apply(const Step& step);
    Effects revert(const Step& step);

    PageContent& content;
    std::deque<Step> done;
    std::vector<Step> undone;

    int openSets = 0;
    std::thread::id setOwner;
    Step setEdits;
    std::vector<TagPointer> setTags;
};

}  // namespace kelantor
