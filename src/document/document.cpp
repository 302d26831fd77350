/*
 * Turns each call on a document handle into a call on the private part that copies of the handle
 * share. Simple getters and setters go straight through. Calls that may tell listeners first take
 * a second shared pointer, so the private part lasts until they return. Adding a page also gives
 * it the default size, background and dates through the public page interface.
 */
#include "document/document.h"

#include "core/log.h"
#include "core/portable.h"
#include "document/documentprivate.h"

// Operations that tell listeners work on a copy of `d`: a listener may drop the handle.
namespace nivu {

float Document::DefaultWidth = 210;
float Document::DefaultHeight = 297;

Document::Document() : Document(String()) {}

// The private part loads the file, or begins a new document, inside this constructor.
Document::Document(const String& path) : d(std::make_shared<DocumentPrivate>(path)) {}

Document::~Document() = default;

void Document::addListener(DocumentListener* listener) {
    d->addListener(listener);
}

void Document::removeListener(DocumentListener* listener) {
    d->removeListener(listener);
}

String Document::filePath() const {
    return d->filePath();
}

bool Document::setWidth(float width) {
    return d->setWidth(width);
}

float Document::width() const {
    return d->width();
}

bool Document::setHeight(float height) {
    return d->setHeight(height);
}

float Document::height() const {
    return d->height();
}

bool Document::setCreationDate(double date) {
    return d->setCreationDate(date);
}

double Document::creationDate() const {
    return d->creationDate();
}

bool Document::setModificationDate(double date) {
    return d->setModificationDate(date);
}

double Document::modificationDate() const {
    return d->modificationDate();
}

bool Document::setReadDate(double date) {
    return d->setReadDate(date);
}

double Document::readDate() const {
    return d->readDate();
}

bool Document::setMetadataValueForKey(const Metadata& value, const String& key) {
    return d->setMetadataValueForKey(value, key);
}

bool Document::getMetadataForKey(Metadata& out, const String& key) const {
    return d->getMetadataForKey(out, key);
}

bool Document::getAllMetadata(Map<String, Metadata*>& out) const {
    d->getAllMetadata(out);
    // The result tells whether the document has metadata at all, not whether an entry was put into
    // the map.
    return d->hasMetadata();
}

int Document::numberOfPages() const {
    return d->numberOfPages();
}

Page Document::page(int index) const {
    return Page(*this, index);
}

bool Document::addPageAt(int index) {
    Log(Log::Setup) << "Document :"
                    << "setup new page at index " << index;
    // A listener that hears of the new page may destroy this very handle, so from here on nothing
    // may touch a member except through `self`.
    Document self = *this;
    if (!self.d->addPageAt(index))
        return false;
    Page added = self.page(index);
    self.setDefaultPageSettings(added);
    return true;
}

bool Document::addPage() {
    // Asks the engine for the count, since another handle of the path may have added pages. With 3
    // pages the index is 3, which insertPage accepts as the end.
    return addPageAt(d->countPages());
}

bool Document::removePageAt(int index) {
    return SharedPtr<DocumentPrivate>(d)->removePageAt(index);
}

bool Document::removeFirstPage() {
    return removePageAt(0);
}

bool Document::removeLastPage() {
    // An empty document has a count of 0, so this asks for index -1.
    return removePageAt(d->countPages() - 1);
}

void Document::setDefaultPageSettings(Page& page) {
    // The clock is read once, so that the three dates of a new page are equal.
    const double now = jf_time_get_wall_time();
    page.initializeLayout(DefaultWidth, DefaultHeight, LinePattern(LinePattern::SmallSquares),
                          Color::White);
    page.setWidth(DefaultWidth);
    page.setHeight(DefaultHeight);
    page.setCreationDate(now);
    page.setModificationDate(now);
    page.setReadDate(now);
}

bool Document::isModified() const {
    return d->isModified();
}

bool Document::save(bool asynchronous) {
    return SharedPtr<DocumentPrivate>(d)->save(asynchronous);
}

bool Document::saveAs(const String& path, bool asynchronous) {
    return SharedPtr<DocumentPrivate>(d)->saveAs(path, asynchronous);
}

bool Document::saveToTemp(bool asynchronous) {
    return SharedPtr<DocumentPrivate>(d)->saveToTemp(asynchronous);
}

bool Document::move(const String& path) {
    return SharedPtr<DocumentPrivate>(d)->move(path);
}

void Document::closeDocument() {
    SharedPtr<DocumentPrivate>(d)->closeDocument();
}

bool Document::remove() {
    return SharedPtr<DocumentPrivate>(d)->remove();
}

void Document::flushProxy() {
    DocumentProxy::flush();
}

}  // namespace nivu
