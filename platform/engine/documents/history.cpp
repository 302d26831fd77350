/*
 * Applies edits to the content of a page and keeps them as steps for undo and redo. Outside a
 * change set, edits become a step at once if one of them is of ink; inside, they gather in
 * setEdits until the outermost set ends. Undo moves the last step from done to undone and applies
 * its inverse, and redo moves it back and applies it again. A new step discards what could be
 * redone.
 */
#include "documents/history.h"

namespace kelantor {

namespace {

constexpr size_t keptSteps = 100;

bool isOfInk(const Edit& edit) {
    return std::holds_alternative<InkEdit>(edit);
}

// Null for an edit that is neither of layout nor of metadata.
const Tag* tagOf(const Edit& edit) {
    if (const auto* layout = std::get_if<LayoutEdit>(&edit))
        return layout->tag.get();
    const auto* metadata = std::get_if<MetadataEdit>(&edit);
    return metadata ? metadata->tag.get() : nullptr;
}

/// A tag may go and come back within one step.
Effects lasting(Effects effects) {
    std::erase_if(effects.deletedTags, [](const TagPointer& tag) { return tag->isOnPage; });
    return effects;
}

}  // namespace

Effects History::perform(std::vector<Edit> edits) {
    // Applied before it is kept, so edits that throw leave no step behind.
    Effects effects = apply(edits);
    if (openSets > 0)
        std::move(edits.begin(), edits.end(), std::back_inserter(setEdits));
    else if (std::any_of(edits.begin(), edits.end(), isOfInk))
        record(std::move(edits));
    return effects;
}

int64_t History::addTag(std::string name, TagMetadata metadata) {
    const TagPointer& tag = content.addTag(std::move(name), std::move(metadata));
    if (openSets > 0)
        setTags.push_back(tag);
    return tag->id;
}

bool History::startChangeSet() {
    if (openSets++ > 0)
        return false;
    // Only the thread that opens the outermost set is noted; settledImage() compares against it.
    setOwner = std::this_thread::get_id();
    return true;
}

bool History::endChangeSet(Effects& effects) {
    if (openSets == 0)
        throw Failure{error::invalidState};
    if (--openSets > 0)
        return false;
    // A tag made in the set and still without items is removed, and the edits that concern it are
    // dropped from the step. Otherwise undoing would work on a tag that is no longer on the page.
    std::set<const Tag*> unused;
    for (const TagPointer& tag : std::exchange(setTags, {})) {
        if (tag->isOnPage && tag->items.empty()) {
            content.removeTag(tag, effects);
            unused.insert(tag.get());
        }
    }
    std::erase_if(setEdits, [&](const Edit& edit) { return unused.contains(tagOf(edit)); });
    // A set without edits makes no step, and so keeps what can be redone.
    if (!setEdits.empty())
        record(std::exchange(setEdits, {}));
    return true;
}

Effects History::undo() {
    if (!canUndo())
        throw Failure{error::invalidState};
    undone.push_back(std::move(done.back()));
    done.pop_back();
    return revert(undone.back());
}

Effects History::redo() {
    if (!canRedo())
        throw Failure{error::invalidState};
    done.push_back(std::move(undone.back()));
    undone.pop_back();
    return apply(done.back());
}

std::shared_ptr<const PageImage> History::settledImage() {
    if (openSets == 0 || setOwner == std::this_thread::get_id())
        return content.image();
    // Nobody sees the page in between: the caller holds the document's lock.
    revert(setEdits);
    std::shared_ptr<const PageImage> reverted;
    // The open edits must go back on even when making the image throws, or the set would lose
    // them.
    try {
        reverted = content.image();
    } catch (...) {
        apply(setEdits);
        throw;
    }
    apply(setEdits);

    auto image = std::make_shared<PageImage>(*reverted);
    // New tags are not among the edits, so reverting leaves them in. Ids ascend: if the set's
    // first tag has id 7, the tags from 7 on are dropped. This happens on a copy, as the image
    // itself is const and shared.
    if (!setTags.empty())
        std::erase_if(image->tags,
                      [&](const auto& kept) { return kept.tag->id >= setTags.front()->id; });
    return image;
}

void History::record(Step step) {
    undone.clear();
    done.push_back(std::move(step));
    // The 101st step pushes out the oldest.
    if (done.size() > keptSteps)
        done.pop_front();
}

Effects History::apply(const Step& step) {
    Effects effects;
    for (const Edit& edit : step)
        content.apply(edit, effects);
    return lasting(std::move(effects));
}

Effects History::revert(const Step& step) {
    Effects effects;
    // Backwards, because a later edit may build on an earlier one.
    for (auto edit = step.rbegin(); edit != step.rend(); ++edit)
        content.apply(inverseOf(*edit), effects);
    return lasting(std::move(effects));
}

}  // namespace kelantor
