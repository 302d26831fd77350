#pragma once

#include <optional>
#include <vector>

#include "component/componentprivate.h"
#include "component/geometry/heldsketch.h"
#include "component/geometry/pagewriter.h"
#include "component/geometry/undostack.h"
#include "document/page/pagemutex.h"
#include "im/inputmethodlistener.h"

namespace geometry {

/// The driver behind a geometry component. The drawing is the field of its sketch input method:
/// strokes and edits go there, and the page follows when the field has settled.
///
/// Locks, in the order in which they are taken:
///
///   1. The page's, as a `LockedPage`. It guards the page, the selector's selection, `mSelected`
///      and `mWriter`. Under it the field is taken and written in one go, and a stroke is stored
///      and handed to the sketch in one go.
///   2. The state mutex. It guards zoom, tools and the fields that are listed under it.
///   3. Those of the sketch, and of user parameters.
///
/// Whoever changes the page handle, or anything else of the selector, holds the first two. None is
/// held while beautifying, waiting, joining or calling the component's listener.
class GeometryComponentPrivate final : public kx::ComponentPrivate,
                                       private kx::InputMethodListener,
                                       private GeometryParametersListener {
public:
    using ItemType = GeometryComponent::GeometryItemType;

    /// The facade is not owned.
    explicit GeometryComponentPrivate(GeometryComponent* component);
    ~GeometryComponentPrivate() override;
    /// For the facade's destructor: ends the callbacks while the facade is whole.
    void endThreads();

    void setPage(nivu::Page* page) override;
    void setConfig(const kx::InputMethodConfig& config);
    kx::InputMethodConfig sketchConfig() const;
    bool isBusy() const { return false; }

    GeometryParameters parameters() const;
    void changeParameters(const std::function<void(GeometryParameters&)>& change);

    // For what the facade only passes on. The functions neither call out nor wait.

    /// With the dispatcher under the state mutex: for zoom, pen and renderer.
    template <class Use>
    auto withTools(Use use) {
        const StateLock state(mStateMutex);
        return use(static_cast<nivu::PageInputDispatcher&>(*this));
    }
    /// Under the page's lock too.
    void withSelector(const std::function<void(nivu::Selector&)>& use);
    /// Under the page's lock; false without a page.
    bool withPage(const std::function<bool(nivu::Page&)>& use);

    // peninput.cpp

    void penDown(float x, float y) override;
    void penMove(float x, float y) override;
    void penAbort() override;
    void penUp(float x, float y) override;
    void penUp(float x, float y, nivu::SharedPtr<kx::InkItemUserParams> userParams,
               kx::InkItemUserParamsListener* listener);
    void saveStrokeAsITF(const nivu::String& path) const;

    // selection.cpp

    bool select(long itemID);
    /// What lies under a tap at this point of the page. A miss leaves the selection as it is.
    bool select(const nivu::pt3& tap);
    void deselect();
    bool isSelected(long itemID);
    bool selectAll();

    // itemlength.cpp, iteminfo.cpp

    bool setItemLength(long itemID, float value);
    ItemLength getItemLength(long itemID);
    bool setItemInfo(long itemID, const nivu::String& label, bool displayValue);
    ItemInfo getItemInfo(long itemID);
    nivu::Rect getRectForInfoDisplay(long itemID, float width, float height);

    // history.cpp

    bool canUndo() const;
    bool canRedo() const;
    bool undo();
    bool redo();
    void clearUndoRedo();
    /// `notify` as in `Selector::eraseSelection`.
    void clearPage(bool notify);
    kx::Archive currentState();
    void setState(kx::Archive& archive, kx::InkItemUserParamsListener* listener);
    nivu::HeldPage heldPage() const;

private:
    /// The component's page, locked for a scope; it stays the component's for that long.
    class LockedPage {
    public:
        explicit LockedPage(const GeometryComponentPrivate& driver);

        /// False when the component has none.
        explicit operator bool() const { return static_cast<bool>(handle); }

        nivu::HeldPage handle;

    private:
        std::optional<nivu::PageMutex> lock;
    };

    struct Selected {
        long itemID;
        ItemType type;

        bool operator==(const Selected&) const = default;
    };

    enum class Cause { FieldChanged, DisplayChanged };
    enum class Progress { Nothing, MustBeautify, Written };
    /// Gives the beautified or changed field, or nothing when the edit does not apply to this one.
    using Edit = std::function<std::optional<kx::InkField>(const kx::InkField&)>;

    /// Runs the function under the page's lock, if there is a page, and the state mutex.
    void withBothLocks(const std::function<void()>& use);
    static GeometryUserParamsListener* ownUserParamsListener();
    void prepareLayers();
    void configured(kx::InputMethod* inputMethod, kx::InputMethod::Error error) override;
    // The parameters call these two under the state mutex.
    void detectionParametersModified() override;
    void displayParametersModified() override;

    // peninput.cpp

    /// Under the state mutex.
    void extendStroke(float x, float y);
    bool isSingleTap(const nivu::Path& path, const nivu::TimeStamp& penDownTime) const;
    void commit(const nivu::Path& path, const nivu::TimeStamp& penDownTime,
                const nivu::SharedPtr<kx::InkItemUserParams>& userParams,
                kx::InkItemUserParamsListener* listener);

    // sketchupdate.cpp

    void update(kx::InputMethod* inputMethod) override;
    void onSketchUpdate(Cause cause);
    Progress showField(Cause cause);
    /// These two under the state mutex.
    Progress nextStepFor(const kx::InkField& field, Cause cause) const;
    void recordStep(const kx::InkField& field);
    void tellUpdate();
    void beautifyField();
    /// An edit that the application has asked for: a step of its own. Strokes that wait are kept.
    /// False when the edit did not apply.
    bool editDrawing(const Edit& edit);
    bool editField(const Edit& edit);
    void recordEdit(const kx::InkField& edited);
    /// Under no lock. While no sketch runs there is no worker to notice a new field.
    void followFieldUnlessRunning();

    // selection.cpp

    long itemUnderTap(const nivu::pt3& tap);
    long itemOfSelectorTap(const nivu::pt3& tap);
    void tellDeselected(const std::optional<Selected>& item);

    // itemlength.cpp, iteminfo.cpp

    bool setLineLength(long itemID, float length);
    bool setAngle(const PageItem& stroke, float degrees);
    /// Nothing, too, for an item of a page that does not show the drawing.
    std::optional<PageItem> itemToEdit(long itemID);

    // history.cpp

    bool goToStep(bool (GeometryComponentPrivate::*step)());
    /// These two under the state mutex.
    bool stepBack();
    bool stepForward() { return mUndoStack.redo(); }
    /// These two under the page's lock.
    void putField(const kx::InkField& field, bool keepPendingStrokes);
    void forgetField();

    GeometryComponent* const mGeometryComponent;

    // Under the page's lock
    std::optional<Selected> mSelected;  ///< as the listener knows it; outlives its item
    PageWriter mWriter;

    // Under the state mutex
    nivu::HeldPage mPage;
    GeometryParameters mParameters;
    bool mDisplayChanged = false;     ///< by the change of the parameters that is under way
    std::optional<nivu::Path> mPath;  ///< the open stroke, in page units
    nivu::TimeStamp mPenDownTime;
    std::vector<kx::InkItem> mStrokes;  ///< since the page was cleared
    UndoStack mUndoStack;
    bool mSkipUndoStep = false;  ///< the field came from the stack, and nothing was drawn since
    kx::Segment mWrittenTree;
    bool mRewriteIsDue = false;  ///< even when the tree stays the one that was written
    kx::Segment mBeautifiedTree;

    HeldSketch mSketch;
};

}  // namespace geometry
