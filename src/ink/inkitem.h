#pragma once

#include <compare>
#include <cstdint>
#include <vector>

#include "core/cache.h"
#include "core/copyonwrite.h"
#include "core/path.h"
#include "core/timestamp.h"
#include "core/transform.h"
#include "ink/integerrange.h"
#include "ink/userparams.h"

namespace kx {

class InkRange;
struct InkItemData;

/// One item of ink: a pen stroke, or something synthetic that stands in its place.
///
/// Items are equal when type, time stamp, duration and path are, and stand in order of these,
/// time stamp first. The time stamp is that of the last point.
class InkItem : public nivu::CopyOnWriteData<InkItemData> {
public:
    enum Type : int {
        FlowMarker = 0,
        GuideBox,
        CharBox,
        StringHolder,
        Stroke,
        Dot,
        Line,
        Arc,
        Constraint
    };

    /// An empty string holder.
    InkItem();
    using CopyOnWriteData::CopyOnWriteData;

    // Factories. The time stamp is the wall clock's now unless given. Text and boxes made without
    // one get a time that no other such item has, so that no two of them are equal.
    static InkItem createStroke(const nivu::Path& path);
    /// The time must be the wall clock's too. By that of Android's pen events a stroke looks older
    /// than boxes, typeset text and written results, and no gesture works on these.
    static InkItem createStroke(const nivu::Path& path, const nivu::TimeStamp& timeStamp);
    static InkItem createStroke(const nivu::Path& path, const nivu::TimeStamp& start,
                                const nivu::TimeStamp& end);
    static InkItem createFlowMarker(int number);
    static InkItem createFlowMarker(int number, const nivu::TimeStamp& timeStamp);
    static InkItem createStringHolder(unsigned int characterCount);
    static InkItem createStringHolder(unsigned int characterCount,
                                      const nivu::TimeStamp& timeStamp);
    static InkItem createCharBox(const nivu::Rect& box);
    static InkItem createCharBox(const nivu::Rect& box, const nivu::TimeStamp& timeStamp);
    static InkItem createGuideBox(const nivu::Rect& box);
    static InkItem createGuideBox(const nivu::Rect& box, const nivu::TimeStamp& timeStamp);
    // The record must be of exactly the class of the item; else the default item comes back.
    static InkItem createDot(const nivu::SharedPtr<nivu::Data>& data,
                             const nivu::TimeStamp& timeStamp);
    static InkItem createDot(const nivu::SharedPtr<nivu::Data>& data, const nivu::TimeStamp& start,
                             const nivu::TimeStamp& end);
    static InkItem createLine(const nivu::SharedPtr<nivu::Data>& data,
                              const nivu::TimeStamp& timeStamp);
    static InkItem createLine(const nivu::SharedPtr<nivu::Data>& data, const nivu::TimeStamp& start,
                              const nivu::TimeStamp& end);
    /// The path runs from where the drawn ink begins over the exact arc to where it ends.
    static InkItem createArc(const nivu::SharedPtr<nivu::Data>& data, const InkRange& drawn,
                             const nivu::TimeStamp& timeStamp);
    static InkItem createArc(const nivu::SharedPtr<nivu::Data>& data, const InkRange& drawn,
                             const nivu::TimeStamp& start, const nivu::TimeStamp& end);
    static InkItem createConstraint(const nivu::SharedPtr<nivu::Data>& data, const nivu::Path& path,
                                    const nivu::TimeStamp& timeStamp);

    Type type() const;
    bool is(Type type) const { return this->type() == type; }
    nivu::TimeStamp timeStamp() const;
    std::uint32_t duration() const;  ///< milliseconds
    nivu::Path path() const;
    /// The record of a dot, line, arc or constraint; may hold nothing.
    const nivu::SharedPtr<nivu::Data>& typeParams() const;
    nivu::SharedPtr<InkItemUserParams> userParams() const;
    InkItemUserParamsListener* userParamsListener() const;

    int length() const;  ///< number of points
    bool isEmpty() const { return length() == 0; }
    /// The number a flow marker carries, -1 for any other item.
    int flowMarker() const;
    nivu::TimeStamp timeStampAt(int point) const;
    IntegerRange allPoints() const { return IntegerRange(0, length() - 1); }
    /// A list of `allPoints` alone, which lives as long as this item does unchanged.
    const nivu::List<IntegerRange>& allPointsAsList() const;
    /// The points that the range covers; it may reach past the ends.
    nivu::Path pathOf(const IntegerRange& range) const;
    /// Never flat: a zero extent is widened. Null for empty items and string holders.
    nivu::Rect boundingRect() const;
    nivu::Point barycenter() const;

    InkItem mapped(const nivu::Transform& transform) const;
    /// Only the points of the range; boxes keep theirs.
    InkItem simplified(const IntegerRange& range) const;

    void setType(Type type);
    void setTimeStamp(const nivu::TimeStamp& timeStamp);
    void setDuration(const std::uint32_t& duration);
    void setPath(const nivu::Path& path);
    void setTypeParams(const nivu::SharedPtr<nivu::Data>& typeParams);
    void setUserParams(const nivu::SharedPtr<InkItemUserParams>& userParams,
                       InkItemUserParamsListener* listener);
    /// False when there is nothing to change.
    bool updateUserParamsListener(InkItemUserParamsListener* listener);
    std::vector<char> getSerializedUserParams() const;
    void setSerializedUserParams(std::vector<char> bytes);

    static nivu::Rect boundingRect(const nivu::Path& path);
    static nivu::Rect boundingRect(const nivu::List<InkItem>& items);
    static nivu::Point barycenter(const nivu::Path& path);
    static nivu::Point barycenter(const nivu::List<nivu::Path>& paths);

    std::uint64_t hashCode() const;
    friend bool operator==(const InkItem& a, const InkItem& b) { return order(a, b) == 0; }
    friend bool operator<=(const InkItem& a, const InkItem& b) { return order(a, b) <= 0; }
    friend bool operator<(const InkItem& a, const InkItem& b) { return !(b <= a); }
    friend bool operator>(const InkItem& a, const InkItem& b) { return !(a <= b); }
    friend bool operator>=(const InkItem& a, const InkItem& b) { return b <= a; }

private:
    static std::weak_ordering order(const InkItem& a, const InkItem& b);
    static std::weak_ordering orderAtOneTime(const InkItemData& a, const InkItemData& b);
};

struct InkItemData {
    nivu::Path path;
    nivu::TimeStamp timeStamp;
    std::uint32_t duration = 0;
    InkItem::Type type = InkItem::StringHolder;
    nivu::Cache<nivu::List<IntegerRange>> allPointsAsList;
    nivu::Cache<std::uint64_t> pathHash;
    nivu::Cache<nivu::Point> barycenter;
    nivu::Cache<nivu::Rect> boundingRect;
    InkItemUserParamsListener* userParamsListener = nullptr;  ///< not owned
    nivu::SharedPtr<InkItemUserParams> userParams;
    nivu::SharedPtr<nivu::Data> typeParams;
};

// What every walk over a page asks of each item.

inline InkItem::Type InkItem::type() const {
    return data->type;
}

inline nivu::TimeStamp InkItem::timeStamp() const {
    return data->timeStamp;
}

inline int InkItem::length() const {
    return data->path.elementCount();
}

inline std::weak_ordering InkItem::order(const InkItem& a, const InkItem& b) {
    if (a.sharesDataWith(b))
        return std::weak_ordering::equivalent;
    if (a.timeStamp() != b.timeStamp())
        return a.timeStamp() <=> b.timeStamp();
    return orderAtOneTime(*a.data, *b.data);
}

template <class T>
struct InkItemHash {
    std::uint64_t operator()(const T& item) const { return item.hashCode(); }
};

}  // namespace kx
