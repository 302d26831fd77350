/*
 * Builds and ends the driver, swaps its page and settings, and supplies the locking that the
 * driver's other methods build on. Parameter changes arrive as callbacks under the state mutex:
 * those about detection go straight to the sketch, while those about display also leave a flag
 * that is acted on once the mutex is free. A page change lets the strokes settle first, then
 * replaces the handle and the pointers made from it under both locks. Once a configuration
 * succeeds, the sketch gets its detection settings and then its field back.
 */
#include "component/geometry/geometrycomponentprivate.h"

#include "component/geometry/geometrylog.h"
#include "document/page/pageprivate.h"
#include "render/pagerenderer.h"

namespace geometry {

namespace {

using Gesture = kx::InputMethod::Gesture;
using Keys = GeometryKeys;

// With Parallelism alone detected the result is Erase and Parallel; with nothing detected Erase
// still stays on.
nivu::Flags<Gesture> gesturesFor(GeometryParameters::ConstraintNames detected) {
    constexpr struct {
        int constraints;
        Gesture gesture;
    } marks[] = {
        {Keys::PointJunction | Keys::Connection | Keys::CenterJunction, Gesture::Junction},
        {Keys::Perpendicularity, Gesture::Perpendicular},
        {Keys::Parallelism, Gesture::Parallel},
        {Keys::LengthEquality, Gesture::Length},
        {Keys::AngleEquality | Keys::AngleValue, Gesture::Angle},
    };
    nivu::Flags<Gesture> gestures = Gesture::Erase;
    for (const auto& mark : marks) {
        if (detected.has(mark.constraints))
            gestures.add(mark.gesture);
    }
    return gestures;
}

}  // namespace

GeometryComponentPrivate::GeometryComponentPrivate(GeometryComponent* component)
    : ComponentPrivate(component),
      mGeometryComponent(component),
      mWriter(selector()),
      mSketch(this) {
    driverLog("constructor :", this);
    nivu::logEngineObjects(driverLog.prefix);
    selector()->setColor(GeometryParameters::GeoBlue);
    selector()->restrictToLayer(contentLayer);
    mParameters.setListener(this);
}

GeometryComponentPrivate::~GeometryComponentPrivate() {
    endThreads();
    driverLog("destructor : released");
    nivu::logEngineObjects(driverLog.prefix);
}

void GeometryComponentPrivate::endThreads() {
    renderer()->endThread();
    mSketch.end();
}

void GeometryComponentPrivate::setPage(nivu::Page* page) {
    // Strokes under way settle while the old page is still set, so that they end up there and not
    // on the next one.
    mSketch.settle();
    deselect();
    const nivu::HeldPage next(page);
    std::optional<Selected> selectedMeanwhile;
    withBothLocks([&] {
        // Another thread may have selected something after deselect() and before the locks. That
        // item is taken out here, and the listener hears of it below, once both locks are free.
        selectedMeanwhile = std::exchange(mSelected, std::nullopt);
        mPath.reset();
        mPage = next;
        // The dispatcher and the writer get a pointer taken from mPage, which stays until the next
        // change of page, and not the caller's pointer.
        nivu::Page* const ownCopy = mPage ? &*mPage : nullptr;
        PageInputDispatcher::setPage(ownCopy);
        mWriter.setPage(ownCopy);
    });
    prepareLayers();
    tellDeselected(selectedMeanwhile);
}

void GeometryComponentPrivate::setConfig(const kx::InputMethodConfig& config) {
    // A copy, so that the state mutex is free while the sketch waits below: configured() takes it
    // before the field is given back.
    const GeometryParameters current = parameters();
    kx::SketchConfig sketchConfig(config);
    sketchConfig.ellipseRatio = current.value(Keys::EllipseRatio);
    sketchConfig.minStrokeSize = current.value(Keys::MinStrokeSize);
    sketchConfig.dotRecognition = current.value(Keys::DotRecognition);
    mSketch.setConfig(sketchConfig);
}

kx::InputMethodConfig GeometryComponentPrivate::sketchConfig() const {
    return mSketch.inputMethod().config();
}

GeometryParameters GeometryComponentPrivate::parameters() const {
    const StateLock state(mStateMutex);
    return mParameters;
}

void GeometryComponentPrivate::changeParameters(
    const std::function<void(GeometryParameters&)>& change) {
    {
        const StateLock state(mStateMutex);
        change(mParameters);
        if (!std::exchange(mDisplayChanged, false))
            return;
    }
    onSketchUpdate(Cause::DisplayChanged);
}

void GeometryComponentPrivate::withSelector(const std::function<void(nivu::Selector&)>& use) {
    withBothLocks([&] { use(*selector()); });
}

bool GeometryComponentPrivate::withPage(const std::function<bool(nivu::Page&)>& use) {
    LockedPage page(*this);
    return page && use(*page.handle);
}

GeometryComponentPrivate::LockedPage::LockedPage(const GeometryComponentPrivate& driver) {
    // The page's lock comes before the state mutex, so the handle has to be read first and checked
    // again afterwards. If A is read and another thread sets B before A is locked, the check sees
    // B, and the loop drops A and locks B.
    do {
        lock.reset();
        handle = driver.heldPage();
        if (!handle)
            return;
        lock.emplace(*handle);
    } while (handle != driver.heldPage());
    driverAssertion(lock->locked(), 1);
}

void GeometryComponentPrivate::withBothLocks(const std::function<void()>& use) {
    for (;;) {
        const LockedPage page(*this);
        const StateLock state(mStateMutex);
        // Else there was no page to lock, and another thread has set one since.
        if (page.handle == mPage)
            return use();
    }
}

/// It has no state, and lives for ever: so may the items that point to it.
GeometryUserParamsListener* GeometryComponentPrivate::ownUserParamsListener() {
    static auto* const listener = new GeometryUserParamsListener;
    return listener;
}

nivu::HeldPage GeometryComponentPrivate::heldPage() const {
    const StateLock state(mStateMutex);
    return mPage;
}

void GeometryComponentPrivate::prepareLayers() {
    const LockedPage page(*this);
    if (!page)
        return;
    _kxReference* const engine = nivu::EngineFactory::instance()->handle();
    const engineapi::Object layout = page.handle.layout();
    for (const char* name : {constraintsLayer, contentLayer})
        kxReleaseObject(engine, nivu::PagePrivate::getOrCreateLayer(engine, layout.get(), name));
}

void GeometryComponentPrivate::configured(kx::InputMethod* inputMethod,
                                          kx::InputMethod::Error error) {
    if (error == kx::InputMethod::Error::None) {
        {
            const StateLock state(mStateMutex);
            detectionParametersModified();
        }
        // Comes after the detection settings, so that strokes held until now are judged by them.
        // After a failure the field stays held and goes on collecting strokes.
        mSketch.resume();
    }
    notifyConfigured(error, inputMethod->name());
}

void GeometryComponentPrivate::detectionParametersModified() {
    kx::SketchInputMethod& sketch = mSketch.inputMethod();
    const nivu::Flags<Gesture> gestures = gesturesFor(mParameters.explicitDetected());
    // One that stays is never off in between: the worker may be judging a stroke.
    sketch.disableGestures(~gestures & Gesture::All);
    sketch.enableGestures(gestures);
    sketch.setGeometryParameters(mParameters);
}

void GeometryComponentPrivate::displayParametersModified() {
    mSketch.inputMethod().setGeometryParameters(mParameters);
    // The state mutex is held here, so the update has to wait: changeParameters() runs it after
    // letting go.
    mDisplayChanged = true;
}

}  // namespace geometry
