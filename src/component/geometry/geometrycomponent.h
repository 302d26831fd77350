#pragma once

#include <cstdint>

#include "component/component.h"
#include "component/geometry/iteminfo.h"
#include "component/geometry/itemlength.h"
#include "core/log.h"
#include "render/tools/selector.h"
#include "sketch/parameters/geometrykeys.h"

namespace kx {
class Archive;
}

namespace geometry {

class GeometryComponentPrivate;

/// Geometric sketching on a page: what the pen draws becomes exact dots, lines and arcs, with marks
/// for what holds between them.
///
///   1. Give it a page, a frame, a listener and a `GeometryRendererDelegate`; call `initialize`.
///   2. Configure it with the shape resource. To go on with a drawing, restore its state: the page
///      is only a picture of the drawing, and each rewrite erases whatever else is on it.
///   3. Pass the pen's events on. A stroke is on the page at once. It has *settled* one freeze
///      time-out later: then the page is written anew and drawn, and the listener hears `update`.
///   4. Destroy it, not from a callback and not while holding the page's lock.
///
/// Three threads meet here: the application's, the worker that recognises and writes the page, and
/// the one that draws. The page's lock is taken first; the delegate is called under it. A lock of
/// the component's own comes second, and is never held for long: pen down, pen move and `canUndo`
/// wait for no draw and no beautification. No lock is held while the listener is called.
///
/// The listener may call anything but `setConfig` and the destructor; in `update` on the worker,
/// nothing waits for strokes to settle or for the page to follow. The delegate, the `modified` of a
/// listener of user parameters, and whoever holds a `PageMutex` may only call what changes nothing,
/// and not `currentState`.
///
/// Without a page, what needs one does nothing or gives false.
class GeometryComponent : public kx::Component, public GeometryKeys {
public:
    enum GeometryItemType : std::int32_t {
        LineItem = 0,
        ArcItem,
        PointItem,
        ConstraintItem,  ///< a mark
        StrokeItem,
        GlyphItem,
        NoItem
    };
    using ConstraintNames = nivu::Flags<ConstraintName>;

    GeometryComponent();
    ~GeometryComponent() override;

    // Setting up. `setPage` and `setConfig` let waiting strokes settle first, and keep the drawing.

    /// Keeps a copy of the handle; a null pointer and an empty handle are no page. The drawing
    /// comes onto the new page with the next rewrite.
    void setPage(nivu::Page* page);
    /// Starts drawing through the delegate that is set now.
    void initialize();
    void drawFrame();
    /// Until one has succeeded, strokes stay as they were drawn.
    void setConfig(const kx::InputMethodConfig& config);
    kx::InputMethodConfig sketchConfig() const;
    /// Never.
    bool isBusy() const;

    // The pen. A short, small stroke is a tap, and selects.

    void penUp(float x, float y);
    /// The stroke, and what becomes of it, carries the parameters, which should be
    /// `GeometryUserParams`. The listener must outlive the component. For null it takes its own.
    void penUpWithUserParams(float x, float y, nivu::SharedPtr<kx::InkItemUserParams> userParams,
                             kx::InkItemUserParamsListener* listener);

    // The page

    bool setBackgroundColor(const nivu::Color& color);
    bool setBackgroundImage(int width, int height, void* image);
    /// Can be undone.
    void clearPage();
    bool saveCardToTemp();
    bool closePage();

    // The view; see `nivu::Zoom`.

    void setFrame(float x, float y, float width, float height);
    void setMMToPointValue(float value);
    float getMMToPointValue() const;
    void setFitToWidth();
    void setFitToHeight();
    void setBestFit();
    void zoomAt(float x, float y, float factor);
    void setZoom(float zoom);
    float zoom() const;
    void setContentOffset(float x, float y);
    void zoomToRect(float x, float y, float width, float height);
    float getVisibleRectX() const;
    float getVisibleRectY() const;
    float getVisibleRectWidth() const;
    float getVisibleRectHeight() const;

    // Tools and brushes. The tool shows the stroke while it grows; every tool draws.

    void setCurrentTool(nivu::NIVUTool tool);
    nivu::NIVUTool getCurrentTool() const;
    void setCurrentSelectionTool(NIVU_SELECTION_TOOL tool);
    void setCurrentSelectionMode(NIVU_SELECTION_MODE mode);
    void setBrushWidth(float width);
    void setBrushColor(const nivu::Color& color);
    void setBrushDashed(bool dashed);
    void setSmoothingType(nivu::ParameterizedBrush::Smoothing smoothing);
    /// Of `getBrushes`.
    void setCurrentBrush(int index);
    void setCurrentBrush(const nivu::Brush& brush);
    void addBrush(const nivu::Brush& brush);
    nivu::List<nivu::Brush> getBrushes() const;

    // Items, by the ids that delegate and listener are told. Those of circles, circular arcs and
    // most marks change with every beautification.

    bool select(long itemID);
    void deselect();
    /// Whether it is shown as selected, which ends with the next rewrite.
    bool isSelected(long itemID);
    /// The listener does not hear of it.
    bool selectAll();

    /// Asks for the length of a line, or for the degrees of an angle mark. True when the item has
    /// that measure now; the page follows with an `update`. A value that the beautifier can't give
    /// it changes nothing.
    bool setItemLength(long itemID, const ItemLength& length);
    ItemLength getItemLength(long itemID);
    /// Of a dot, line or arc, or of what a stroke becomes, which then settles at once. The page
    /// follows with an `update`. False when the id names none of these.
    bool setItemInfo(long itemID, const ItemInfo& info);
    ItemInfo getItemInfo(long itemID);
    /// A box of that size beside the item's middle, away from ink; at (0, 0) for no item.
    nivu::Rect getRectForInfoDisplay(long itemID, float width, float height);

    // History. Undo, redo and the two operations on states let waiting strokes settle first.

    bool canUndo() const;
    bool canRedo() const;
    /// At most 29 steps back. The page is right when these return.
    bool undo();
    bool redo() const;
    void clearUndoRedo();
    /// All steps, as a writing archive; it has no bytes without a page.
    kx::Archive currentState();
    /// From a reading archive over those bytes; a damaged one changes nothing. The listener
    /// rebuilds the user parameters and must outlive the component; for null it takes its own. The
    /// page follows with an `update`.
    void setState(kx::Archive archive, kx::InkItemUserParamsListener* listener);
    /// The strokes since the last `clearPage`, as an ink test file.
    void saveStrokeAsITF(const nivu::String& path) const;

    // Settings; see `GeometryParameters`. A change of what is displayed, and of any value or brush,
    // writes the drawing anew. None is a step of the history.

    void enableImplicitDetection(ConstraintNames names);
    void disableImplicitDetection(ConstraintNames names);
    void enableExplicitDetection(ConstraintNames names);
    void disableExplicitDetection(ConstraintNames names);
    void enableImplicitDisplay(ConstraintNames names);
    void disableImplicitDisplay(ConstraintNames names);
    void enableExplicitDisplay(ConstraintNames names);
    void disableExplicitDisplay(ConstraintNames names);
    ConstraintNames implicitDetected() const;
    ConstraintNames explicitDetected() const;
    ConstraintNames implicitDisplayed() const;
    ConstraintNames explicitDisplayed() const;
    void setBooleanValue(BooleanParameter key, bool value);
    bool booleanValue(BooleanParameter key) const;
    bool setFloatValue(FloatParameter key, float value);
    float floatValue(FloatParameter key) const;
    void valueRange(FloatParameter key, float& min, float& max) const;
    void setBrushValue(BrushParameter key, const nivu::ParameterizedBrush& brush);
    nivu::ParameterizedBrush brushValue(BrushParameter key) const;
    void setConstraintColorList(const nivu::List<nivu::Color>& colors);
    nivu::List<nivu::Color> constraintColorList() const;

    // Not for applications.

    GeometryComponentPrivate* getPriv() const;
};

nivu::Log operator<<(nivu::Log log, const GeometryComponent& component);

}  // namespace geometry
