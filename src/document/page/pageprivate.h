#pragma once

#include <mutex>
#include <optional>

#include "document/document.h"
#include "document/documentproxy.h"
#include "document/listenerlist.h"
#include "document/page/inklistener.h"
#include "document/sizeanddates.h"

namespace nivu {

/// What the copies of a `Page` share: its engine objects and its listeners. Any thread may call it.
///
/// Every engine object that an operation gives is a reference that the caller releases; it is null
/// on an unbound page.
class PagePrivate : public InkListener,
                    public SizeAndDates,
                    private DocumentPrivateAccessor,
                    public std::enable_shared_from_this<PagePrivate> {
public:
    /// Bound to nothing.
    PagePrivate();
    static SharedPtr<PagePrivate> create(const Document& document, int index);
    ~PagePrivate() override;

    _kxReference* acquireEnginePage() const;
    _kxReference* acquireEngineHistoryManager() const;
    _kxReference* acquireEngineMetadata() const override;
    _kxReference* acquireEngineLayout() const;
    _kxReference* acquireEngineInk() const;
    _kxReference* acquireEngineContent() const;

    void addListener(IPageListener* listener);
    void removeListener(IPageListener* listener);

    int strokeCount() const;
    _kxReference* strokeAt(int index) const;
    /// Copies the first points of a stroke, at most as many as it has.
    void pointsForStroke(_kxReference* stroke, int count, _kxPoint* out) const;

    bool save();
    bool saveToTemp();
    bool canUndo() const;
    bool canRedo() const;
    bool undo();
    bool redo();

    // Layers. A layer is given as a layer iterator that stands on it.

    /// At its end when there is no such layer.
    static _kxReference* getLayer(_kxReference* engine, _kxReference* layout, const char* name);
    static _kxReference* getLayers(_kxReference* engine, _kxReference* layout);
    static String getLayerName(_kxReference* engine, _kxReference* layer);
    static bool appendLayerWithName(_kxReference* engine, _kxReference* layout, const char* name);
    /// A new layer is transparent.
    static _kxReference* getOrCreateLayer(_kxReference* engine, _kxReference* layout,
                                          const char* name);
    static bool setLayerBackgroundColor(_kxReference* engine, _kxReference* layout,
                                        const char* name, const Color& color);

    bool setBackgroundColor(const Color& color);
    bool setBackgroundImage(int width, int height, void* image);
    /// Replaces the page's one line pattern item, which holds nothing of the pattern.
    bool setLinePattern(float width, float height, LinePattern pattern);
    void initializeLayout(float width, float height, LinePattern pattern, const Color& background);
    String addObject(const String& name, const String& text);

    // What the engine tells and delivers.

    static kxCompletionCallback pageCompletionCallback;
    static kxDestroyCallback onDestroy;

    void modified(const _kxExtent& extent, const std::vector<long>& ids) override;
    void saveCallbackResult(bool success);
    void saveAsCallbackResult(bool success);
    void saveToTempCallbackResult(bool success);
    void discardChangesCallbackResult(bool success);

    void setMetadata(_kxReference* delivered);
    void setLayout(_kxReference* delivered);
    void setContent(_kxReference* delivered);
    void setInk(_kxReference* delivered);

private:
    struct Saving;
    using Outcome = void (IPageListener::*)(Page*, bool);

    void bind(const Document& owner, int index);
    _kxReference* acquireDelivered(const engineapi::Object& field) const;
    void keepDelivered(engineapi::Object& field, _kxReference* delivered);
    void tellOutcome(Outcome outcome, bool success);
    void tellAllModified();
    bool removeLinePattern(_kxReference* layer);

    std::optional<DocumentProxy::Use> documentUse;
    engineapi::Object historyManager, document, page;  ///< never change once the page is bound

    mutable std::mutex deliveredMutex;  ///< guards the next line; held across no callback or wait
    engineapi::Object metadata, layout, content, ink, inkListenerObject;

    ListenerList<IPageListener> listeners{ListenerList<IPageListener>::Order::ofAddress};
    Receiver<PagePrivate> receiver;
};

}  // namespace nivu
