/*
 * Holds a page by a copy of its handle and gives out its engine objects as new references. The
 * four getters differ in the acquire method they pass to one helper, which returns an empty object
 * without a page.
 */
#include "render/heldpage.h"

#include "document/page/pageprivate.h"
#include "hwr/documentengine.h"

namespace nivu {

namespace {

engineapi::Object acquired(const PagePrivate* page, _kxReference* (PagePrivate::*acquire)() const) {
    if (!page)
        return {};
    return {EngineFactory::instance()->handle(), (page->*acquire)()};
}

}  // namespace

HeldPage::HeldPage(const Page* given) {
    // Dropping an empty handle here lets a null private part mean that there is no page.
    if (given && pagePrivate(*given))
        page = *given;
}

bool HeldPage::operator==(const HeldPage& other) const {
    // Comparing addresses makes two holders without a page equal, as both give null.
    return privatePart() == other.privatePart();
}

engineapi::Object HeldPage::enginePage() const {
    return acquired(privatePart(), &PagePrivate::acquireEnginePage);
}

engineapi::Object HeldPage::ink() const {
    return acquired(privatePart(), &PagePrivate::acquireEngineInk);
}

engineapi::Object HeldPage::layout() const {
    return acquired(privatePart(), &PagePrivate::acquireEngineLayout);
}

engineapi::Object HeldPage::historyManager() const {
    return acquired(privatePart(), &PagePrivate::acquireEngineHistoryManager);
}

PagePrivate* HeldPage::privatePart() const {
    return page ? pagePrivate(*page).get() : nullptr;
}

}  // namespace nivu
