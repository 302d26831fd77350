#pragma once

#include <mutex>
#include <vector>

#include "hwr/enginecalls.h"

/// Receives the engine's callbacks about an ink, and gathers the extent and the tag ids of each
/// change from its beginning to its end. A change that begins inside another belongs to that one.
///
/// Deletions and their undoing are reported, and tag updates until the first stroke was added with
/// tags.
class InkListener {
public:
    enum Change : int {
        NoChange = -1,
        AddStroke = 0,
        DeleteStrokes = 2,
        ChopStrokes = 3,
        TransformStrokes = 4,
        Unerase = 6,
        UnchopStrokes = 7,
        AddTag = 8,
        UpdateTag = 9,
        DeleteTag = 10,
        ChangeSet = 11,
    };

    InkListener();
    virtual ~InkListener() = default;

    /// The listener may be destroyed inside it.
    virtual void modified(const _kxExtent& extent, const std::vector<long>& ids) = 0;

    /// The engine object to register on an ink, which the caller releases. The initialiser's user
    /// is the `InkListener`.
    static _kxReference* create(_kxReference* engine, const _kxUserObjectInitializer& initializer);
    static InkListener* get(_kxReference* engine, _kxReference* object);
    /// For a listener that its engine object owns: deletes it.
    static kxDestroyCallback onDestroy;

    void start(int kind);
    void end(int kind, bool success);

    void addPoint(float x, float y);
    void addStroke(_kxReference* engine, _kxReference* stroke);
    void pasteStrokes(_kxReference* engine, _kxReference* list, int first, int count);
    void addTag(long id);
    void updateTag(long id) { addTag(id); }
    void deleteTag(long id) { addTag(id); }

    static const engineapi::InkListenerInterface iInkListener;

private:
    struct Callbacks;

    void addPoints(const _kxPoint* points, int count);

    std::mutex changeMutex;  ///< guards all below; held across no call
    int currentChange = NoChange;
    _kxExtent extent;
    std::vector<long> ids;
    long pendingTagId = -1;
    bool extendedStrokeSeen = false;
};
