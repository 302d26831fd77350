/*
 * Takes the engine's lock on a page through take() and gives it back through release(), with
 * lock() and unlock() as the engine's side; without an engine page neither is called.
 */
#include "document/page/pagemutex.h"

#include "document/page/pageprivate.h"
#include "hwr/documentengine.h"

namespace nivu {

using namespace engineapi;

PageMutex::PageMutex(const Page& page)
    : engine(EngineFactory::instance()->handle()),
      enginePage(engine, pagePrivate(page) ? pagePrivate(page)->acquireEnginePage() : nullptr) {
    if (enginePage)
        take();
}

PageMutex::~PageMutex() {
    if (isLocked)
        release();
}

bool PageMutex::lock() {
    return isLocked = call<&PageAccessInterface::lock>(engine, enginePage.get());
}

void PageMutex::unlock() {
    call<&PageAccessInterface::unlock>(engine, enginePage.get());
}

}  // namespace nivu
