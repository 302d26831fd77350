#include "document/page/pagemutex.h"

#include "document/page/pageprivate.h"
#include "hwr/documentengine.h"

namespace nivu {

using namespace engineapi;

PageMutex::PageMutex(const Page& page)
    : engine(EngineFactory::instance()->handle()),
      enginePage(engine, pagePrivate(page) ? pagePrivate(page)->acquireEnginePage() : nullptr),
      isLocked(enginePage && call<&PageAccessInterface::lock>(engine, enginePage.get())) {}

PageMutex::~PageMutex() {
    if (isLocked)
        call<&PageAccessInterface::unlock>(engine, enginePage.get());
}

}  // namespace nivu
