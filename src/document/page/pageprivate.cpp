/*
 * Ties a page to its engine objects, keeps what the engine delivers and passes its reports on to
 * the listeners. Binding requests metadata, ink, layout and content, which arrive in
 * pageCompletionCallback() and are stored under deliveredMutex. Whoever needs one of them goes
 * through acquireDelivered(), which loads the page if the object has not come. Saves start here
 * and end in the same callback, which finds the page through the receiver, so a completion may
 * come after the page is gone.
 */
#include "document/page/pageprivate.h"

#include "core/log.h"
#include "core/portable.h"
#include "document/documentprivate.h"

namespace nivu {

using namespace engineapi;

namespace {

constexpr const char* logPrefix = "PagePrivate :";

Reference acquire(Reference engine, const Object& object) {
    return object ? kxAcquireObject(engine, object.get()) : nullptr;
}

}  // namespace

PagePrivate::PagePrivate()
    : SizeAndDates(
          {"pageWidth", "pageHeight", "pageCreationDate", "pageModificationDate", "pageReadDate"},
          Getters::Ask) {
    Log(Log::Setup) << logPrefix << "constructor :" << this;
    if (engine)
        logEngineObjects(logPrefix);
}

SharedPtr<PagePrivate> PagePrivate::create(const Document& document, int index) {
    // The object must be owned by a shared pointer before bind() runs, because bind() calls
    // shared_from_this(), which throws when there is no owner yet.
    auto made = std::make_shared<PagePrivate>();
    if (made->engine)
        made->bind(document, index);
    return made;
}

void PagePrivate::bind(const Document& owner, int index) {
    const SharedPtr<DocumentPrivate> ownerPart = documentPrivate(owner);
    Object engineDocument(engine, ownerPart->acquireEngineDocument());
    page = Object(engine, call<&DocumentInterface::page>(engine, engineDocument.get(), index));
    // No other member is set before this test, so an index without a page leaves documentUse
    // empty, and save() refuses on that.
    if (!page)
        return;
    documentUse.emplace(ownerPart->documentUse());
    document = std::move(engineDocument);
    historyManager = Object(engine, call<&PageAccessInterface::historyManager>(engine, page.get()));

    // The receiver is set before the first request: a delivery for which find() gives no page is
    // dropped.
    receiver.standFor(shared_from_this());
    void* const user = receiver.userParameter();
    call<&PageInterface::requestMetadata>(engine, page.get(), pageCompletionCallback, user);
    call<&PageInterface::requestInk>(engine, page.get(), pageCompletionCallback, user);
    call<&PageInterface::requestLayout>(engine, page.get(), pageCompletionCallback, user);
    call<&PageInterface::requestContent>(engine, page.get(), pageCompletionCallback, user);
    Log(Log::Setup) << logPrefix << "successfully created.";
}

PagePrivate::~PagePrivate() {
    Log(Log::Setup) << logPrefix << "destructor :" << this;
    // The listener goes first, while the ink and the listener object are still held; a modified()
    // that is running on another thread then finds no owner and returns.
    if (ink)
        call<&InkInterface::removeListener>(engine, ink.get(), inkListenerObject.get());
    for (Object* object : {&historyManager, &document, &page, &metadata, &layout, &content, &ink,
                           &inkListenerObject})
        object->reset();
    logEngineObjects(logPrefix);
}

// Engine objects

Reference PagePrivate::acquireEnginePage() const {
    return acquire(engine, page);
}

Reference PagePrivate::acquireEngineHistoryManager() const {
    return acquire(engine, historyManager);
}

Reference PagePrivate::acquireEngineMetadata() const {
    return acquireDelivered(metadata);
}

Reference PagePrivate::acquireEngineLayout() const {
    Log(Log::Setup) << logPrefix << "acquireEngineLayout()";
    return acquireDelivered(layout);
}

Reference PagePrivate::acquireEngineInk() const {
    Log(Log::Setup) << logPrefix << "acquireEngineInk()";
    return acquireDelivered(ink);
}

Reference PagePrivate::acquireEngineContent() const {
    Log(Log::Setup) << logPrefix << "acquireEngineContent()";
    return acquireDelivered(content);
}

/// Has the engine load the page's objects when this one has not come yet.
Reference PagePrivate::acquireDelivered(const Object& field) const {
    // The mutex is let go during the load, because the delivery takes it in keepDelivered() or
    // setInk() and would otherwise hang. The field is read again afterwards and is still null when
    // the load brought nothing. The reference is taken under the mutex, so a newer delivery cannot
    // release the object between the read and the acquire.
    std::unique_lock lock(deliveredMutex);
    if (!field && page) {
        lock.unlock();
        call<&PageInterface::load>(engine, page.get());
        lock.lock();
    }
    return acquire(engine, field);
}

void PagePrivate::addListener(IPageListener* listener) {
    listeners.add(listener);
}

void PagePrivate::removeListener(IPageListener* listener) {
    if (!listeners.remove(listener))
        Log(Log::Setup)
            << logPrefix
            << "Could not unregister the specified listener object as it is not registered.";
}

// Strokes

int PagePrivate::strokeCount() const {
    const Object strokes(engine, acquireDelivered(ink));
    return std::max(0, call<&StrokeListInterface::count>(engine, strokes.get()));
}

Reference PagePrivate::strokeAt(int index) const {
    const Object strokes(engine, acquireDelivered(ink));
    return call<&StrokeListInterface::at>(engine, strokes.get(), index);
}

void PagePrivate::pointsForStroke(Reference stroke, int count, _kxPoint* out) const {
    // A request for 10 points of a stroke with 4 copies 4 and leaves the rest of out as it was; a
    // count below 1 copies nothing. The caller provides room for the smaller number.
    count = std::min(count, call<&StrokeInterface::pointCount>(engine, stroke));
    if (count < 1)
        return;
    if (!call<&StrokeInterface::isInPlace>(engine, stroke))
        call<&StrokeInterface::copyPoints>(engine, stroke, 0, count, out);
    else if (const _kxPoint* points = call<&StrokeInterface::points>(engine, stroke))
        std::copy_n(points, count, out);
}

// Saving and history

/// The user parameter of a save. It belongs to the completion, which may outlive the page.
struct PagePrivate::Saving {
    DocumentProxy::Save save;
    void* receiver;

    static void complete(Reference object, _kxDocumentAsyncCommand command, bool success,
                         _kxDocumentAsyncCommandResult result, void* user) {
        // The save is ended here and not in pageCompletionCallback(), which returns early once the
        // page is gone. The unique pointer frees the user parameter when this function is left.
        const std::unique_ptr<Saving> saving(static_cast<Saving*>(user));
        saving->save.end(success);
        pageCompletionCallback(object, command, success, result, saving->receiver);
    }
};

// Saving a page saves its document. The date is set first: else no file would have it, and the
// document would count as changed from then on.
bool PagePrivate::save() {
    if (!documentUse || !DocumentProxy::maySave(documentUse->path))
        return false;
    setModificationDate(jf_time_get_wall_time());
    const String& path = documentUse->path;
    std::unique_ptr<Saving> saving(
        new Saving{{DocumentProxy::getEntry(path), path}, receiver.userParameter()});
    const bool isAccepted =
        call<&PageInterface::save>(engine, page.get(), Saving::complete, saving.get());
    // Once the save is accepted, the completion owns the object and may already have deleted it on
    // another thread; release() lets go of the address without reading it. After a refusal the
    // object is deleted here.
    if (isAccepted)
        saving.release();
    return isAccepted;
}

// An unchanged document stays unchanged.
bool PagePrivate::saveToTemp() {
    if (call<&DocumentInterface::isModified>(engine, document.get()) == 1)
        setModificationDate(jf_time_get_wall_time());
    // The receiver goes in directly, without a Saving, since there is no DocumentProxy::Save to
    // end.
    const bool isAccepted = call<&PageInterface::saveToTemp>(
        engine, page.get(), pageCompletionCallback, receiver.userParameter());
    Log(Log::Setup) << logPrefix << "..... Save the changes to temp folder :" << isAccepted;
    return isAccepted;
}

bool PagePrivate::canUndo() const {
    return historyManager && call<&HistoryInterface::canUndo>(engine, historyManager.get()) == 1;
}

bool PagePrivate::canRedo() const {
    return historyManager && call<&HistoryInterface::canRedo>(engine, historyManager.get()) == 1;
}

bool PagePrivate::undo() {
    // False can also mean that the change was undone but the temporary save was refused.
    return canUndo() && call<&HistoryInterface::undo>(engine, historyManager.get()) && saveToTemp();
}

bool PagePrivate::redo() {
    return canRedo() && call<&HistoryInterface::redo>(engine, historyManager.get()) && saveToTemp();
}

// What the engine tells and delivers

void PagePrivate::pageCompletionCallback(Reference, _kxDocumentAsyncCommand command, bool success,
                                         _kxDocumentAsyncCommandResult result, void* user) {
    // The shared pointer keeps the page alive through the case below, even when a listener drops
    // the last handle.
    const SharedPtr<PagePrivate> self = Receiver<PagePrivate>::find(user);
    if (!self)
        return;
    switch (command) {
        case _kxDocumentAsyncCommand::save:
            return self->saveCallbackResult(success);
        case _kxDocumentAsyncCommand::saveAs:
            return self->saveAsCallbackResult(success);
        case _kxDocumentAsyncCommand::saveToTemp:
            return self->saveToTempCallbackResult(success);
        case _kxDocumentAsyncCommand::discardChanges:
            return self->discardChangesCallbackResult(success);
        case _kxDocumentAsyncCommand::metadata:
            return self->setMetadata(result);
        case _kxDocumentAsyncCommand::ink:
            return self->setInk(result);
        case _kxDocumentAsyncCommand::layout:
            return self->setLayout(result);
        case _kxDocumentAsyncCommand::content:
            return self->setContent(result);
        case _kxDocumentAsyncCommand::close:
            return;
    }
}

void PagePrivate::onDestroy(Reference, Reference) {
    Log(Log::Setup) << "OnDestroy of InkListener Page private.";
}

void PagePrivate::modified(const _kxExtent& extent, const std::vector<long>& ids) {
    // None while the destructor waits on another thread for this very call.
    SharedPtr<PagePrivate> self = weak_from_this().lock();
    if (!self)
        return;
    // The handle keeps this object, and with it the list being walked, alive until the listeners
    // have been told.
    Page handle(std::move(self));
    listeners.tell([&](IPageListener& listener) {
        // Each listener gets a copy, so one that assigns to its page does not change what the next
        // one sees.
        Page own = handle;
        listener.modified(&own, extent.xMin, extent.yMin, extent.xMax, extent.yMax, ids);
    });
}

void PagePrivate::tellAllModified() {
    // The changed area is the whole page; the id list is empty because no stroke is concerned.
    modified({0, 0, static_cast<float>(remembered(Width)), static_cast<float>(remembered(Height))},
             {});
}

void PagePrivate::saveCallbackResult(bool success) {
    tellOutcome(&IPageListener::saveCallbackResult, success);
}

void PagePrivate::saveAsCallbackResult(bool success) {
    tellOutcome(&IPageListener::saveAsCallbackResult, success);
}

void PagePrivate::saveToTempCallbackResult(bool success) {
    tellOutcome(&IPageListener::saveToTempCallbackResult, success);
}

void PagePrivate::discardChangesCallbackResult(bool success) {
    tellOutcome(&IPageListener::discardChangesCallbackResult, success);
}

void PagePrivate::tellOutcome(Outcome outcome, bool success) {
    // There is no null test as in modified(): pageCompletionCallback() holds the page while it
    // calls down to here.
    const Page handle(weak_from_this().lock());
    listeners.tell([&](IPageListener& listener) {
        Page own = handle;
        (listener.*outcome)(&own, success);
    });
}

void PagePrivate::setMetadata(Reference delivered) {
    keepDelivered(metadata, delivered);
}

void PagePrivate::setLayout(Reference delivered) {
    keepDelivered(layout, delivered);
}

void PagePrivate::setContent(Reference delivered) {
    keepDelivered(content, delivered);
}

void PagePrivate::keepDelivered(Object& field, Reference delivered) {
    // Declared before the lock, so it is destroyed after it: the object that was replaced is
    // released when the mutex is already free.
    Object other(engine, kxAcquireObject(engine, delivered));
    const std::lock_guard lock(deliveredMutex);
    std::swap(field, other);
}

void PagePrivate::setInk(Reference delivered) {
    Log(Log::Setup) << logPrefix << "setInk";
    const Object newListener(
        engine, InkListener::create(engine, {static_cast<InkListener*>(this), onDestroy}));
    Object otherInk(engine, kxAcquireObject(engine, delivered));
    // A second reference goes into the member, while newListener keeps one for the addListener()
    // call after the mutex is free.
    Object otherListener(engine, acquire(engine, newListener));
    {
        const std::lock_guard lock(deliveredMutex);
        std::swap(ink, otherInk);
        std::swap(inkListenerObject, otherListener);
    }
    // This stays outside the mutex, because the removal may wait for a modified() call whose
    // listener is itself asking for an engine object. On the first delivery there is no older ink
    // to leave.
    if (otherInk)
        call<&InkInterface::removeListener>(engine, otherInk.get(), otherListener.get());
    call<&InkInterface::addListener>(engine, delivered, newListener.get());
}

}  // namespace nivu
