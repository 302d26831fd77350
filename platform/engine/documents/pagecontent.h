#pragma once

#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include <variant>

#include "documents/hittest.h"
#include "documents/json.h"

/// The ink and the layout of one page, as plain data without lock or history.
///
/// A tag leaves the page with its last item, and takes its layout items along. Whatever can bring
/// that item back holds the tag, which then returns with them. So there is never a tag whose ink is
/// not drawn, and none is left behind.
namespace kelantor {

/// Orders the items of a page and of its layers. Never given twice, so what comes back finds its
/// own.
using Place = int64_t;
/// Ascending.
using Places = std::vector<Place>;

using TagMetadata = std::shared_ptr<const JsonValue>;

struct LayoutItem {
    bool isOfInk() const { return type == _kxLayoutItemData::inkItem; }

    int64_t type = 0;
    // Of ink
    int64_t tagId = 0;
    std::string penStyle, fontStyle;
    // Of the background
    std::string name;
    _kxRectangle box = {};
    std::optional<std::string> mimeType;
};

struct PlacedLayoutItem {
    size_t layer;
    Place place;
    std::shared_ptr<const LayoutItem> item;
};

struct Tag {
    const int64_t id;
    const std::string name;
    TagMetadata metadata;  ///< may be null
    std::set<Place> items = {};
    std::vector<PlacedLayoutItem> layoutItems = {};
    bool isOnPage = true;
};

using TagPointer = std::shared_ptr<Tag>;

/// An item as a page has it.
struct Entry {
    Place place;
    Ref<Item> item;
    std::vector<TagPointer> tags;
};

using EntryPointer = std::shared_ptr<const Entry>;

struct Layer {
    std::string name;
    uint32_t color = 0;
    std::map<Place, std::shared_ptr<const LayoutItem>> items = {};
};

struct PenStyle {
    std::string brush, smoothing;
    float width;
    uint32_t color;
};

struct FontStyle {
    std::string family;
    float weight, size, lineHeight;
    std::string style, variant;
};

/// What of a layout lies outside the history.
struct LayoutSettings {
    _kxExtent extent = {};
    std::map<std::string, PenStyle> penStyles;
    std::map<std::string, FontStyle> fontStyles;
};

// The changes that can be taken back.

struct InkEdit {
    EntryPointer entry;
    bool adds;
};

struct LayoutEdit {
    PlacedLayoutItem placed;
    TagPointer tag;  ///< null for an item of the background
    bool adds;
};

struct MetadataEdit {
    TagPointer tag;
    TagMetadata before, after;
};

using Edit = std::variant<InkEdit, LayoutEdit, MetadataEdit>;

Edit inverseOf(Edit edit);

/// What edits did, as far as the listeners of the ink hear of it.
struct Effects {
    std::vector<Ref<Item>> deleted, restored;
    std::vector<TagPointer> deletedTags;
};

/// The content of a page at one moment, for any thread to read. Of a tag only id and name are.
struct PageImage {
    struct TagImage {
        std::shared_ptr<const Tag> tag;
        TagMetadata metadata;
    };

    int64_t nextTagId;
    std::vector<TagImage> tags;
    std::vector<EntryPointer> entries;
    std::vector<Layer> layers;
    LayoutSettings settings;
};

class PageContent {
public:
    /// No tag has it, and it is never the next one's id.
    static constexpr int64_t tagIdLimit = INT64_MAX;

    /// Grows with every change.
    uint64_t revision() const { return changes; }
    /// Shares the items; the same one until something changes.
    std::shared_ptr<const PageImage> image() const;
    /// For an empty page: takes the items and tags.
    void copyInk(const PageImage& source);

    // Tags

    const std::map<int64_t, TagPointer>& tags() const { return tagsById; }
    /// Fails when there is none, as `entryOf` does.
    const TagPointer& tag(int64_t id) const;
    const TagPointer& addTag(std::string name, TagMetadata metadata);
    /// Fails on an id that was given before.
    void setNextTagId(int64_t id);
    /// For a tag without items.
    void removeTag(const TagPointer& tag, Effects& effects);

    // Items

    /// In their order.
    const std::vector<const Entry*>& entries() const;
    /// Of their bounds, by the same index.
    const BoxTree& boxes() const;
    size_t itemCount() const { return entriesByPlace.size(); }
    /// Null when it has left the page.
    EntryPointer entryAt(Place place) const;
    const Entry& entryOf(const Item& item) const;

    // The layout

    const std::vector<Layer>& layers() const { return layerList; }
    std::optional<size_t> layerNamed(const std::string& name) const;
    /// Fails when the name is taken.
    void appendLayer(std::string name);
    void setLayerColor(size_t layer, uint32_t color);
    const LayoutSettings& settings() const { return layoutSettings; }
    LayoutSettings& changeSettings();

    // Edits. The first two check and prepare one, for `apply`.

    InkEdit addition(Ref<Item> item, std::span<const int64_t> tagIds);
    LayoutEdit addition(size_t layer, LayoutItem item);
    void apply(const Edit& edit, Effects& effects);

private:
    void change();
    void insert(const EntryPointer& entry);
    void remove(const Entry& entry, Effects& effects);
    void apply(const LayoutEdit& edit);

    std::map<Place, EntryPointer> entriesByPlace;
    std::unordered_map<const Item*, const Entry*> entriesByItem;
    std::map<int64_t, TagPointer> tagsById;
    std::vector<Layer> layerList;
    std::map<std::string, size_t> layersByName;
    LayoutSettings layoutSettings;
    Place lastPlace = 0;
    int64_t nextTagId = 1;
    uint64_t changes = 0;

    // Made when they are asked for.
    mutable std::optional<std::vector<const Entry*>> entryList;
    mutable std::optional<BoxTree> boxTree;
    mutable std::shared_ptr<const PageImage> lastImage;
};

}  // namespace kelantor
