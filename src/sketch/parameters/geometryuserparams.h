#pragma once

#include <mutex>
#include <vector>

#include "brush/parameterizedbrush.h"
#include "ink/jniuserparams.h"

namespace geometry {

/// What ties an ink item of a sketch to the page: the page objects written for it, its brush and
/// its kind. One thread may change it while others read it.
///
/// No copy takes over the Java object or the split flag.
class GeometryUserParams : public kx::JniInkItemUserParams {
public:
    enum ItemType : int {
        ContentItem = 0,  ///< a stroke or a primitive that was written to the page
        ConstraintItem,   ///< the mark of a constraint
        NewItem
    };
    static constexpr long noItemID = -1;

    GeometryUserParams() = default;
    /// With the Java object that is registered under this id.
    explicit GeometryUserParams(int userParamsId);
    explicit GeometryUserParams(jobject object);
    GeometryUserParams(const nivu::ParameterizedBrush& brush, long itemID);
    GeometryUserParams(const GeometryUserParams& other);
    /// With `noItemID` the associated ids go too.
    GeometryUserParams(const GeometryUserParams& other, long itemID);
    /// Without the associated ids.
    GeometryUserParams(const GeometryUserParams& other, jobject object);
    GeometryUserParams& operator=(const GeometryUserParams&) = delete;

    long getItemID() const;
    /// The first id becomes the item id. From the second on all, the first too, are associated.
    void associateToItemID(long id);
    std::size_t associatedCount() const;
    std::vector<long> getAssociated() const;
    /// The item id goes too.
    void clearAssociated();

    ItemType type() const;
    void setType(ItemType type);
    /// A copy: changes go through `setBrush`.
    const nivu::ParameterizedBrush getBrush() const;
    void setBrush(const nivu::ParameterizedBrush& brush);
    /// Past the lock: for an object that no ink item has, and so no other thread reads.
    nivu::ParameterizedBrush& unsharedBrush() { return fields.brush; }
    bool getSplited() const;
    void setSplited(bool splited);

private:
    struct Fields {
        long itemID = noItemID;
        std::vector<long> associated;
        bool splited = false;
        nivu::ParameterizedBrush brush;
        ItemType type = NewItem;
    };

    Fields fieldsForCopy() const;

    mutable std::mutex fieldsMutex;  ///< taken last: nothing is called under it
    Fields fields;
};

/// Derives, merges and stores the `GeometryUserParams` of ink items. An item without them, or with
/// data of another class, counts as having default ones, but is merged with nothing.
class GeometryUserParamsListener : public kx::InkItemUserParamsListener {
public:
    using UserParams = nivu::SharedPtr<kx::InkItemUserParams>;

    /// The source's brush and type, tied to no page object.
    UserParams createUserParamsFrom(const kx::InkItem& source, const kx::InkItem& derived,
                                    int firstPoint, const nivu::Transform& transform) override;
    /// The very object of the first item when type, colour, width and style agree; else empty.
    UserParams createMergedUserParams(const kx::InkItem& first, const kx::InkItem& second) override;
    /// A stored format: the type as four bytes, lowest first, then the record of the brush.
    std::vector<char> fromUserParamsToBytes(const kx::InkItem& item, UserParams params) override;
    /// A default object for bytes that are short or malformed.
    UserParams fromBytesToUserParams(const kx::InkItem& item,
                                     const std::vector<char>& bytes) override;
    /// For subclasses: an item's data was changed.
    virtual void modified(const GeometryUserParams& before, const GeometryUserParams& after);
};

}  // namespace geometry
