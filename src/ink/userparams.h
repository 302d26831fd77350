#pragma once

#include <vector>

#include "core/sharedptr.h"

namespace nivu {
class Transform;
}

namespace kx {

class InkItem;

/// Data of the host application on an ink item; the ink model never looks inside.
class InkItemUserParams {
public:
    virtual ~InkItemUserParams() = default;
};

/// A host's pen width and colour on an item.
class InkItemWidthColorUserParams : public InkItemUserParams {
public:
    InkItemWidthColorUserParams() = default;
    InkItemWidthColorUserParams(int width, unsigned int color) : width(width), color(color) {}

    int width = 1;
    unsigned int color = 0;  ///< 0xRRGGBBAA
};

/// Asked for the data of every item that is derived from others or converted to and from bytes.
///
/// Owned by the host; it must outlive the items that refer to it. Without an override, derived
/// items have no user parameters.
class InkItemUserParamsListener {
public:
    virtual ~InkItemUserParamsListener() = default;

    /// `firstPoint` is the source's point at which the derived item begins.
    virtual nivu::SharedPtr<InkItemUserParams> createUserParamsFrom(
        const InkItem& source, const InkItem& derived, int firstPoint,
        const nivu::Transform& transform);
    virtual nivu::SharedPtr<InkItemUserParams> createMergedUserParams(const InkItem& a,
                                                                      const InkItem& b);
    virtual std::vector<char> fromUserParamsToBytes(const InkItem& item,
                                                    nivu::SharedPtr<InkItemUserParams> params);
    virtual nivu::SharedPtr<InkItemUserParams> fromBytesToUserParams(
        const InkItem& item, const std::vector<char>& bytes);
};

}  // namespace kx
