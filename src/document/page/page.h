#pragma once

#include "core/color.h"
#include "core/sharedptr.h"
#include "document/metadata.h"
#include "document/page/linepattern.h"
#include "document/page/pagelistener.h"

namespace nivu {

class Document;
class PagePrivate;

/// One page of a document; it keeps the document open. Copies share everything; handles that were
/// made apart share the page, but not their listeners.
///
/// On a handle that is bound to no page every operation gives false, 0 or nothing. Whoever changes
/// the ink while another thread draws it holds a `PageMutex`.
class Page {
public:
    Page();
    Page(const Document& document, int index);
    Page(const Page&) = default;
    Page& operator=(const Page&) = default;
    ~Page();

    void addListener(IPageListener* listener);
    /// Afterwards the listener is not called, nor running on another thread.
    void removeListener(IPageListener* listener);

    bool setMetadataValueForKey(const Metadata& value, const String& key);
    /// The caller deletes the values that are nested in `out`.
    bool getMetadataForKey(Metadata& out, const String& key) const;
    /// The caller deletes the values, and those nested in them.
    void getAllMetadata(Map<String, Metadata*>& out) const;

    // Sizes are millimetres, dates seconds since 1970; 0 when they were never set.
    bool setWidth(float width);
    float width() const;
    bool setHeight(float height);
    float height() const;
    bool setCreationDate(double date);
    double creationDate() const;
    bool setModificationDate(double date);
    double modificationDate() const;
    bool setReadDate(double date);
    double readDate() const;

    /// Sets the extent; a page without layers also gets its first one, in that colour.
    void initializeLayout(float width, float height, LinePattern pattern, const Color& background);
    bool setBackgroundColor(const Color& color);
    /// Only the size is stored.
    bool setBackgroundImage(int width, int height, void* image);
    /// Stores a text in the page's document; gives its key, or nothing when that fails.
    String addObject(const String& name, const String& text);

    int strokeCount() const;

    /// True when the save has begun; the listeners hear how it ends.
    bool save();
    bool saveToTemp();

    bool canUndo() const;
    bool canRedo() const;
    /// Both begin a save to the temporary copy.
    bool undo();
    bool redo();

    /// Does nothing.
    bool close() { return true; }

private:
    friend class PagePrivate;
    friend class PagePrivateAccessor;

    explicit Page(SharedPtr<PagePrivate> shared) : d(std::move(shared)) {}

    SharedPtr<PagePrivate> d;
};

/// Base of the classes that work on the engine objects of a page.
class PagePrivateAccessor {
protected:
    /// Null for `Page()`. Two handles are copies when it is the same.
    static const SharedPtr<PagePrivate>& pagePrivate(const Page& page) { return page.d; }
};

}  // namespace nivu
