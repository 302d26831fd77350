/*
 * Hands calls on a page handle to the PagePrivate behind it, and answers by itself when there is
 * none. A handle is unbound in two ways: Page() leaves d null, while an index that leads to no
 * page gives a d whose engine page is null. The tests here catch the first way; PagePrivate has to
 * deal with the second. No lock is taken here, so what threads share is guarded further down.
 */
#include "document/page/page.h"

#include "core/log.h"
#include "document/page/pageprivate.h"

// Operations that tell listeners work on a copy of `d`: a listener may drop the handle.
namespace nivu {

namespace {

constexpr const char* logPrefix = "Page :";

}  // namespace

Page::Page() {
    Log(Log::Setup) << logPrefix << "constructor : without parameters";
}

Page::Page(const Document& document, int index) : d(PagePrivate::create(document, index)) {
    Log(Log::Setup) << logPrefix << "constructor : with page private" << this;
}

Page::~Page() {
    Log(Log::Setup) << logPrefix << "destructor : page released.";
}

void Page::addListener(IPageListener* listener) {
    if (d)
        d->addListener(listener);
}

void Page::removeListener(IPageListener* listener) {
    if (d)
        d->removeListener(listener);
}

bool Page::setMetadataValueForKey(const Metadata& value, const String& key) {
    return d && d->setMetadataValueForKey(value, key);
}

bool Page::getMetadataForKey(Metadata& out, const String& key) const {
    return d && d->getMetadataForKey(out, key);
}

void Page::getAllMetadata(Map<String, Metadata*>& out) const {
    if (d)
        d->getAllMetadata(out);
}

bool Page::setWidth(float width) {
    return d && d->setWidth(width);
}

float Page::width() const {
    return d ? d->width() : 0;
}

bool Page::setHeight(float height) {
    return d && d->setHeight(height);
}

float Page::height() const {
    return d ? d->height() : 0;
}

bool Page::setCreationDate(double date) {
    return d && d->setCreationDate(date);
}

double Page::creationDate() const {
    return d ? d->creationDate() : 0;
}

bool Page::setModificationDate(double date) {
    return d && d->setModificationDate(date);
}

double Page::modificationDate() const {
    return d ? d->modificationDate() : 0;
}

bool Page::setReadDate(double date) {
    return d && d->setReadDate(date);
}

double Page::readDate() const {
    return d ? d->readDate() : 0;
}

void Page::initializeLayout(float width, float height, LinePattern pattern,
                            const Color& background) {
    // The unnamed copy lives to the end of the statement, past the report to the listeners that
    // ends initializeLayout(), so a listener that drops the handle cannot delete the PagePrivate
    // under its own running method.
    if (d)
        SharedPtr<PagePrivate>(d)->initializeLayout(width, height, pattern, background);
}

bool Page::setBackgroundColor(const Color& color) {
    return d && SharedPtr<PagePrivate>(d)->setBackgroundColor(color);
}

bool Page::setBackgroundImage(int width, int height, void* image) {
    return d && d->setBackgroundImage(width, height, image);
}

String Page::addObject(const String& name, const String& text) {
    return d ? d->addObject(name, text) : String();
}

int Page::strokeCount() const {
    return d ? d->strokeCount() : 0;
}

bool Page::save() {
    return d && SharedPtr<PagePrivate>(d)->save();
}

bool Page::saveToTemp() {
    return d && d->saveToTemp();
}

bool Page::canUndo() const {
    return d && d->canUndo();
}

bool Page::canRedo() const {
    return d && d->canRedo();
}

bool Page::undo() {
    // A report of changed ink may arrive before PagePrivate::undo() goes on to saveToTemp(), which
    // still needs the members; the copy keeps them until then.
    return d && SharedPtr<PagePrivate>(d)->undo();
}

bool Page::redo() {
    return d && SharedPtr<PagePrivate>(d)->redo();
}

}  // namespace nivu
