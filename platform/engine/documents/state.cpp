#include "documents/state.h"

namespace kelantor {

namespace {

class LiveMetadata : public Json {
public:
    explicit LiveMetadata(PageView owner) : owner(std::move(owner)) {}

protected:
    Locked read() const override { return {owner.lockToRead(), value()}; }

    Locked change() override {
        Locked locked = {owner.page ? owner.lockToChange() : owner.document->lockToChange(),
                         value()};
        ++owner.document->changes;
        return locked;
    }

private:
    JsonValue& value() const {
        return owner.page ? owner.page->metadata : owner.document->metadata;
    }

    const PageView owner;
};

}  // namespace

DocumentState::Lock DocumentState::lockToChange() {
    Lock lock(mutex);
    if (isClosed)
        throw Failure{error::invalidState};
    return lock;
}

uint64_t DocumentState::revision() const {
    uint64_t sum = changes;
    for (const auto& page : pages)
        sum += page->content.revision();
    return sum;
}

DocumentImage DocumentState::image() {
    DocumentImage image = {metadata, objects, {}};
    for (const auto& page : pages)
        image.pages.push_back({page->metadata, page->history.settledImage()});
    return image;
}

DocumentState::Lock PageView::lockToChange() const {
    DocumentState::Lock lock = document->lockToChange();
    if (page->isRemoved)
        throw Failure{error::invalidState};
    return lock;
}

void PageView::expectSame(const PageView& other) const {
    if (page != other.page)
        throw Failure{error::invalidObject};
}

Ref<Object> metadataOf(PageView owner) {
    return make<LiveMetadata>(std::move(owner));
}

}  // namespace kelantor
