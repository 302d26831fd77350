/*
 * Forwards the application's calls to the driver, which holds the drawing, the page and the tools.
 * Calls on the page, the tools and the selector are lambdas that the driver runs through withPage,
 * withTools and withSelector. Settings are edited through changeParameters and read from
 * parameters(), while items and history are methods of the driver itself. The facade has no state
 * of its own, so a new method belongs on whichever of these paths owns what it touches.
 */
#include "component/geometry/geometrycomponent.h"

#include "component/geometry/geometrycomponentprivate.h"
#include "document/metadataholder.h"
#include "render/pagerenderer.h"
#include "utils/archive.h"

namespace geometry {

namespace {

using Tools = nivu::PageInputDispatcher;

constexpr const char* logPrefix = "GeometryComponent :";
// A pen of width 0.5 gives an eraser of width 20.
constexpr float eraserWidthPerPenWidth = 40;

// The component is used only for its address, by which the line of its construction can be matched
// with that of its destruction. Its driver is not touched, so this may also run early in the
// constructor or late in the destructor.
void logLife(const GeometryComponent& component, const char* event) {
    nivu::Log(nivu::Log::Setup) << logPrefix << event << &component;
    nivu::logEngineObjects(logPrefix);
}

}  // namespace

// The driver is created before the base class is constructed, so its constructor may store the
// facade's pointer but must not call the facade through it.
GeometryComponent::GeometryComponent() : Component(new GeometryComponentPrivate(this)) {
    logLife(*this, "constructor : ");
}

GeometryComponent::~GeometryComponent() {
    logLife(*this, "destructor : ");
    // The threads have to end here, while the facade is still whole. After this body the object is
    // no more than a Component, and then its driver goes too, so a thread still running would work
    // on objects that are being destroyed.
    getPriv()->endThreads();
}

void GeometryComponent::setPage(nivu::Page* page) {
    getPriv()->setPage(page);
}

void GeometryComponent::initialize() {
    getPriv()->withTools([](Tools& tools) { tools.renderer()->notifyCanInitalize(); });
}

void GeometryComponent::drawFrame() {
    getPriv()->renderer()->notifyDrawRequest();
}

void GeometryComponent::setConfig(const kx::InputMethodConfig& config) {
    getPriv()->setConfig(config);
}

kx::InputMethodConfig GeometryComponent::sketchConfig() const {
    return getPriv()->sketchConfig();
}

bool GeometryComponent::isBusy() const {
    return getPriv()->isBusy();
}

void GeometryComponent::penUp(float x, float y) {
    getPriv()->penUp(x, y);
}

void GeometryComponent::penUpWithUserParams(float x, float y,
                                            nivu::SharedPtr<kx::InkItemUserParams> userParams,
                                            kx::InkItemUserParamsListener* listener) {
    // The parameters are shared and handed on by move, whereas the listener stays a bare pointer
    // whose lifetime is up to the caller.
    getPriv()->penUp(x, y, std::move(userParams), listener);
}

// The page

bool GeometryComponent::setBackgroundColor(const nivu::Color& color) {
    // The lambda gets a reference, so it needs no check for a missing page: withPage does not run
    // it then, and the result is false. The same goes for the other methods here that use
    // withPage.
    return getPriv()->withPage([&](nivu::Page& page) { return page.setBackgroundColor(color); });
}

bool GeometryComponent::setBackgroundImage(int width, int height, void* image) {
    return getPriv()->withPage(
        [&](nivu::Page& page) { return page.setBackgroundImage(width, height, image); });
}

void GeometryComponent::clearPage() {
    // Goes to the driver and not through withPage, because the page only shows the drawing.
    // Strokes wiped from the page alone would come back with the next rewrite.
    getPriv()->clearPage(true);
}

bool GeometryComponent::saveCardToTemp() {
    return getPriv()->withPage([](nivu::Page& page) { return page.saveToTemp(); });
}

bool GeometryComponent::closePage() {
    return getPriv()->withPage([](nivu::Page& page) { return page.close(); });
}

// The view

void GeometryComponent::setFrame(float x, float y, float width, float height) {
    // The arguments are captured by reference here and in the lambdas below, so they must be run
    // before the call returns. A version of withTools that queued them for another thread would
    // read dead variables.
    getPriv()->withTools([&](Tools& tools) { tools.zoom()->setFrame(x, y, width, height); });
}

void GeometryComponent::setMMToPointValue(float value) {
    getPriv()->withTools([&](Tools& tools) { tools.zoom()->setMMToPointValue(value); });
}

float GeometryComponent::getMMToPointValue() const {
    // The lambda's result becomes that of withTools. Getters return plain values this way, so
    // nothing that belongs to the tools is kept after the access has ended.
    return getPriv()->withTools([](Tools& tools) { return tools.zoom()->getMMToPointValue(); });
}

void GeometryComponent::setFitToWidth() {
    getPriv()->withTools([](Tools& tools) { tools.zoom()->setFitToWidth(); });
}

void GeometryComponent::setFitToHeight() {
    getPriv()->withTools([](Tools& tools) { tools.zoom()->setFitToHeight(); });
}

void GeometryComponent::setBestFit() {
    getPriv()->withTools([](Tools& tools) { tools.zoom()->setBestFit(); });
}

void GeometryComponent::zoomAt(float x, float y, float factor) {
    getPriv()->withTools([&](Tools& tools) { tools.zoom()->zoomAt(x, y, factor); });
}

void GeometryComponent::setZoom(float zoom) {
    getPriv()->withTools([&](Tools& tools) { tools.zoom()->setZoom(zoom); });
}

float GeometryComponent::zoom() const {
    return getPriv()->withTools([](Tools& tools) { return tools.zoom()->getZoom(); });
}

void GeometryComponent::setContentOffset(float x, float y) {
    getPriv()->withTools([&](Tools& tools) { tools.zoom()->setContentOffset(x, y); });
}

void GeometryComponent::zoomToRect(float x, float y, float width, float height) {
    getPriv()->withTools([&](Tools& tools) { tools.zoom()->zoomToRect(x, y, width, height); });
}

float GeometryComponent::getVisibleRectX() const {
    return getPriv()->withTools([](Tools& tools) { return tools.zoom()->getVisibleRectX(); });
}

float GeometryComponent::getVisibleRectY() const {
    return getPriv()->withTools([](Tools& tools) { return tools.zoom()->getVisibleRectY(); });
}

float GeometryComponent::getVisibleRectWidth() const {
    return getPriv()->withTools([](Tools& tools) { return tools.zoom()->getVisibleRectWidth(); });
}

float GeometryComponent::getVisibleRectHeight() const {
    return getPriv()->withTools([](Tools& tools) { return tools.zoom()->getVisibleRectHeight(); });
}

// Tools and brushes

void GeometryComponent::setCurrentTool(nivu::NIVUTool tool) {
    getPriv()->withTools([&](Tools& tools) { tools.setCurrentTool(tool); });
}

nivu::NIVUTool GeometryComponent::getCurrentTool() const {
    return getPriv()->withTools([](Tools& tools) { return tools.getCurrentTool(); });
}

void GeometryComponent::setCurrentSelectionTool(NIVU_SELECTION_TOOL tool) {
    // The selector is reached through withSelector instead of withTools, although the tool and the
    // selection tool are set side by side by the application.
    getPriv()->withSelector(
        [&](nivu::Selector& selector) { selector.setCurrentSelectionTool(tool); });
}

void GeometryComponent::setCurrentSelectionMode(NIVU_SELECTION_MODE mode) {
    getPriv()->withSelector(
        [&](nivu::Selector& selector) { selector.setCurrentSelectionMode(mode); });
}

void GeometryComponent::setBrushWidth(float width) {
    getPriv()->withTools([&](Tools& tools) {
        tools.pen()->setWidth(width);
        // The eraser has no setter of its own in this class, so each change of the pen's width
        // also resets the eraser's.
        tools.eraser()->setWidth(eraserWidthPerPenWidth * width);
    });
    // A second access that starts after the first has ended, so the two are not nested. The pen
    // and eraser therefore change a moment before the selector does.
    getPriv()->withSelector([&](nivu::Selector& selector) { selector.setWidth(width); });
}

void GeometryComponent::setBrushColor(const nivu::Color& color) {
    getPriv()->withTools([&](Tools& tools) { tools.pen()->setColor(color); });
}

void GeometryComponent::setBrushDashed(bool dashed) {
    getPriv()->withTools([&](Tools& tools) {
        // Works on a copy of the current brush, so that width and colour stay as they are and only
        // the style differs. Reading and setting back happen in one withTools call; with two
        // calls, a change made in between could be overwritten by the older copy.
        nivu::Brush brush = tools.pen()->currentBrush().brush();
        brush.setStyle(dashed ? nivu::Brush::Style::Dashed : nivu::Brush::Style::Plain);
        tools.pen()->setCurrentBrush(brush);
    });
}

void GeometryComponent::setSmoothingType(nivu::ParameterizedBrush::Smoothing smoothing) {
    getPriv()->withTools([&](Tools& tools) { tools.pen()->setSmoothingType(smoothing); });
}

void GeometryComponent::setCurrentBrush(int index) {
    // The index is passed on unchecked; it counts in the list that getBrushes gives.
    getPriv()->withTools([&](Tools& tools) { tools.pen()->setCurrentBrush(index); });
}

void GeometryComponent::setCurrentBrush(const nivu::Brush& brush) {
    getPriv()->withTools([&](Tools& tools) { tools.pen()->setCurrentBrush(brush); });
}

void GeometryComponent::addBrush(const nivu::Brush& brush) {
    getPriv()->withTools([&](Tools& tools) { tools.pen()->addBrush(brush); });
}

nivu::List<nivu::Brush> GeometryComponent::getBrushes() const {
    // The list is copied out inside the lambda, so the caller may go through it later, and
    // changing it does not change the pen's brushes.
    return getPriv()->withTools([](Tools& tools) { return tools.pen()->brushes().getBrushes(); });
}

// Items

bool GeometryComponent::select(long itemID) {
    return getPriv()->select(itemID);
}

void GeometryComponent::deselect() {
    getPriv()->deselect();
}

bool GeometryComponent::isSelected(long itemID) {
    return getPriv()->isSelected(itemID);
}

bool GeometryComponent::selectAll() {
    return getPriv()->selectAll();
}

bool GeometryComponent::setItemLength(long itemID, const ItemLength& length) {
    // Only the bare number goes to the driver. Whether it is a length or degrees depends on the
    // item that the id names, so the same 90 can mean either.
    return getPriv()->setItemLength(itemID, length.getValue());
}

ItemLength GeometryComponent::getItemLength(long itemID) {
    return getPriv()->getItemLength(itemID);
}

bool GeometryComponent::setItemInfo(long itemID, const ItemInfo& info) {
    // The label and the display value are taken from the info and passed apart; getItemInfo gives
    // them back as one object.
    return getPriv()->setItemInfo(itemID, info.getLabel(), info.getDisplayValue());
}

ItemInfo GeometryComponent::getItemInfo(long itemID) {
    return getPriv()->getItemInfo(itemID);
}

nivu::Rect GeometryComponent::getRectForInfoDisplay(long itemID, float width, float height) {
    return getPriv()->getRectForInfoDisplay(itemID, width, height);
}

// History

bool GeometryComponent::canUndo() const {
    return getPriv()->canUndo();
}

bool GeometryComponent::canRedo() const {
    return getPriv()->canRedo();
}

bool GeometryComponent::undo() {
    return getPriv()->undo();
}

bool GeometryComponent::redo() const {
    // Can be const although it changes the drawing, because constness covers the facade's pointer
    // to the driver and not the driver itself. A const component is therefore not a read-only one.
    return getPriv()->redo();
}

void GeometryComponent::clearUndoRedo() {
    getPriv()->clearUndoRedo();
}

kx::Archive GeometryComponent::currentState() {
    // Not const, since waiting strokes settle first: asking for the state can change the drawing,
    // and the history along with it.
    return getPriv()->currentState();
}

void GeometryComponent::setState(kx::Archive archive, kx::InkItemUserParamsListener* listener) {
    getPriv()->setState(archive, listener);
}

void GeometryComponent::saveStrokeAsITF(const nivu::String& path) const {
    getPriv()->saveStrokeAsITF(path);
}

// Settings

void GeometryComponent::enableImplicitDetection(ConstraintNames names) {
    // Each setter of this section hands its edit to changeParameters, so the driver learns of the
    // change and can write the page anew where that is needed. Settings altered by another way
    // would leave the page showing the old ones.
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.enableImplicitDetection(names); });
}

void GeometryComponent::disableImplicitDetection(ConstraintNames names) {
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.disableImplicitDetection(names); });
}

void GeometryComponent::enableExplicitDetection(ConstraintNames names) {
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.enableExplicitDetection(names); });
}

void GeometryComponent::disableExplicitDetection(ConstraintNames names) {
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.disableExplicitDetection(names); });
}

void GeometryComponent::enableImplicitDisplay(ConstraintNames names) {
    // Display is set apart from detection: a constraint can be found and hold between items
    // without a mark, so switching its display off does not switch off its detection.
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.enableImplicitDisplay(names); });
}

void GeometryComponent::disableImplicitDisplay(ConstraintNames names) {
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.disableImplicitDisplay(names); });
}

void GeometryComponent::enableExplicitDisplay(ConstraintNames names) {
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.enableExplicitDisplay(names); });
}

void GeometryComponent::disableExplicitDisplay(ConstraintNames names) {
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.disableExplicitDisplay(names); });
}

GeometryComponent::ConstraintNames GeometryComponent::implicitDetected() const {
    // Reads the settings as they are now; no edit is run, so asking never causes a rewrite.
    return getPriv()->parameters().implicitDetected();
}

GeometryComponent::ConstraintNames GeometryComponent::explicitDetected() const {
    return getPriv()->parameters().explicitDetected();
}

GeometryComponent::ConstraintNames GeometryComponent::implicitDisplayed() const {
    return getPriv()->parameters().implicitDisplayed();
}

GeometryComponent::ConstraintNames GeometryComponent::explicitDisplayed() const {
    return getPriv()->parameters().explicitDisplayed();
}

void GeometryComponent::setBooleanValue(BooleanParameter key, bool value) {
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.setValue(key, value); });
}

bool GeometryComponent::booleanValue(BooleanParameter key) const {
    return getPriv()->parameters().value(key);
}

bool GeometryComponent::setFloatValue(FloatParameter key, float value) {
    // The lambda reports through this variable, as changeParameters has no result used here. It is
    // read only after that call has returned, and starts as false so that an edit that was not run
    // does not count as accepted.
    bool isInRange = false;
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { isInRange = settings.setValue(key, value); });
    return isInRange;
}

float GeometryComponent::floatValue(FloatParameter key) const {
    return getPriv()->parameters().value(key);
}

void GeometryComponent::valueRange(FloatParameter key, float& min, float& max) const {
    // Both bounds are written by the settings into the caller's variables. With them a value can
    // be checked beforehand, instead of learning from the result of setFloatValue that it is out
    // of range.
    getPriv()->parameters().valueRange(key, min, max);
}

void GeometryComponent::setBrushValue(BrushParameter key, const nivu::ParameterizedBrush& brush) {
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.setValue(key, brush); });
}

nivu::ParameterizedBrush GeometryComponent::brushValue(BrushParameter key) const {
    return getPriv()->parameters().value(key);
}

void GeometryComponent::setConstraintColorList(const nivu::List<nivu::Color>& colors) {
    // Marks get colours from the new list only as they ask for new ones: a measure that already
    // has a colour keeps it while each write meets it again.
    getPriv()->changeParameters(
        [&](GeometryParameters& settings) { settings.setConstraintColorList(colors); });
}

nivu::List<nivu::Color> GeometryComponent::constraintColorList() const {
    return getPriv()->parameters().constraintColorList();
}

GeometryComponentPrivate* GeometryComponent::getPriv() const {
    // The cast is unchecked and relies on the constructor, which gives the base a
    // GeometryComponentPrivate. It would be undefined behaviour with a driver of another class.
    // The pointer is not const, which lets const methods use the driver's changing calls; the
    // driver remains owned by the base, so callers must not delete it.
    return static_cast<GeometryComponentPrivate*>(d.get());
}

nivu::Log operator<<(nivu::Log log, const GeometryComponent&) {
    // Writes the fixed prefix without the address that logLife adds, so two components look alike
    // in such lines.
    return (log.nospace() << logPrefix).space();
}

}  // namespace geometry
