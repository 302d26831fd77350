/*
 * Builds, reads, alters and compares items of ink. The factories end in `makeItem`, and those for
 * text and boxes without a given time draw one from the process-wide `latestTextTime`. Setters
 * detach before they write; `setPath` also clears the caches that the bounding box, barycenter,
 * point list and path hash fill on first use. `mapped` and `simplified` leave their source alone:
 * they build a new item with `withPath`, then let the listener derive its user params. Comparison
 * goes by time stamp first and reaches `orderAtOneTime` only for equal stamps.
 */
#include "ink/inkitem.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <compare>
#include <tuple>
#include <typeinfo>

#include "core/log.h"
#include "ink/constraintdata.h"
#include "ink/inkrange.h"
#include "ink/shapedata.h"

namespace kx {

namespace {

/// Text that nobody wrote differs from other text of its length by its time alone.
constinit std::atomic<std::int64_t> latestTextTime{0};

/// Now, or later when other text has that time.
nivu::TimeStamp unsharedNow() {
    const std::int64_t now = nivu::TimeStamp().milliseconds();
    std::int64_t before = latestTextTime;
    std::int64_t unused;
    do {
        // A failed exchange reloads `before`, so the candidate is worked out anew and two threads
        // can't get the same time. With 1005 handed out last and the clock at 1000, the result is
        // 1006.
        unused = std::max(now, before + 1);
    } while (!latestTextTime.compare_exchange_weak(before, unused));
    return nivu::TimeStamp(unused);
}

/// Spaces get times after those of their neighbours, which other text must not be given later.
void keepUnshared(const nivu::TimeStamp& stamp) {
    constexpr std::int64_t farAheadMs = 60000;  // nonsense from outside, which would stop the clock
    const std::int64_t time = stamp.milliseconds();
    std::int64_t latest = latestTextTime;
    // Measured from the later of the latest time and the clock: with both at 1000000, a stamp of
    // 1060000 is taken and one of 1060001 is ignored.
    if (time <= latest || time - std::max(latest, nivu::TimeStamp().milliseconds()) > farAheadMs)
        return;
    // The time only moves forward; the loop also ends once another thread has set it to `time` or
    // later.
    while (latest < time && !latestTextTime.compare_exchange_weak(latest, time)) {
    }
}

InkItem makeItem(InkItem::Type type, const nivu::Path& path, const nivu::TimeStamp& timeStamp,
                 const nivu::SharedPtr<nivu::Data>& typeParams = nullptr) {
    auto data = std::make_shared<InkItemData>();
    data->type = type;
    data->path = path;
    data->timeStamp = timeStamp;
    data->typeParams = typeParams;
    return InkItem(std::move(data));
}

// Two opposite corners are the whole path, so a box has length 2 and its extent comes back through
// the path's bounding rectangle.
InkItem makeBox(InkItem::Type type, const nivu::Rect& box, const nivu::TimeStamp& timeStamp) {
    nivu::Path corners;
    corners.startAt(box.bottomLeft());
    corners.lineTo(box.topRight());
    return makeItem(type, corners, timeStamp);
}

// An end before the start wraps around in the unsigned duration: 500 ms backwards is stored as
// 4294966796, and the casts to `std::int32_t` in `timeStampAt`, `hashCode` and `orderAtOneTime`
// read it as -500.
InkItem lasting(InkItem item, const nivu::TimeStamp& start, const nivu::TimeStamp& end) {
    item.setDuration(static_cast<std::uint32_t>(end - start));
    return item;
}

/// The record when it is of this very class, else null.
template <class Record>
const Record* recordOf(const nivu::SharedPtr<nivu::Data>& data) {
    // The null test comes first, since `typeid` on a dereferenced null pointer throws. The exact
    // match is what makes the `static_cast` valid.
    const nivu::Data* record = data.get();
    return record && typeid(*record) == typeid(Record) ? static_cast<const Record*>(record)
                                                       : nullptr;
}

// Type, time and duration carry over, but `typeParams` doesn't: a mapped or simplified line has
// its points and no record. The user params come without their listener, which `deriveUserParams`
// sets together with new params.
InkItem withPath(const InkItem& source, const nivu::Path& path) {
    InkItem item = makeItem(source.type(), path, source.timeStamp());
    item.setDuration(source.duration());
    item.setUserParams(source.userParams(), nullptr);
    return item;
}

// Runs after `withPath`, so that the listener sees the derived item with its final path. Without a
// listener, the params that `withPath` took over stay.
void deriveUserParams(const InkItem& source, InkItem& derived, int firstPoint,
                      const nivu::Transform& transform) {
    if (InkItemUserParamsListener* listener = source.userParamsListener())
        derived.setUserParams(
            listener->createUserParamsFrom(source, derived, firstPoint, transform), listener);
}

/// Total, also over coordinates that are no numbers; 0 and -0 are equal.
std::weak_ordering pointOrder(const nivu::Point& a, const nivu::Point& b) {
    const std::weak_ordering order = std::weak_order(a.x(), b.x());
    return order != 0 ? order : std::weak_order(a.y(), b.y());
}

/// The size of a flat box. From 2048 on the usual one is rounded away, and a box whose sides
/// coincide meets no other.
float leastSizeAt(float coordinate) {
    constexpr float usual = 0.0001f;
    if (coordinate + usual > coordinate)
        return usual;
    // At 2048 the next float is about 0.000244 away, and that gap is returned. For infinity or NaN
    // the difference is NaN, and `std::max` then gives its first argument, so `usual` must stay
    // first.
    return std::max(usual, std::nextafter(coordinate, HUGE_VALF) - coordinate);
}

}  // namespace

InkItem::InkItem() = default;

InkItem InkItem::createStroke(const nivu::Path& path) {
    return createStroke(path, nivu::TimeStamp());
}

InkItem InkItem::createStroke(const nivu::Path& path, const nivu::TimeStamp& timeStamp) {
    return makeItem(Stroke, path, timeStamp);
}

InkItem InkItem::createStroke(const nivu::Path& path, const nivu::TimeStamp& start,
                              const nivu::TimeStamp& end) {
    return lasting(createStroke(path, end), start, end);
}

InkItem InkItem::createFlowMarker(int number) {
    return createFlowMarker(number, nivu::TimeStamp());
}

// The number is stored as the x of the only point, where `flowMarker` reads it. A float holds
// every whole number exactly only up to 16777216.
InkItem InkItem::createFlowMarker(int number, const nivu::TimeStamp& timeStamp) {
    nivu::Path path;
    path.startAt(static_cast<float>(number), static_cast<float>(number));
    return makeItem(FlowMarker, path, timeStamp);
}

InkItem InkItem::createStringHolder(unsigned int characterCount) {
    return createStringHolder(characterCount, unsharedNow());
}

InkItem InkItem::createStringHolder(unsigned int characterCount, const nivu::TimeStamp& timeStamp) {
    // One point stands for each character, so 3 gives (0,0), (1,0), (2,0). Zero gives one point,
    // as does a count too large for `int`, which the cast makes negative.
    const int count = std::max(static_cast<int>(characterCount), 1);
    nivu::Path path;
    path.reserve(count);
    path.startAt(0, 0);
    for (int i = 1; i < count; ++i)
        path.lineTo(static_cast<float>(i), 0);
    // Changes nothing for a stamp from `unsharedNow`, which is already recorded; a caller's own
    // stamp, unless too far ahead, pushes later ones past it.
    keepUnshared(timeStamp);
    return makeItem(StringHolder, path, timeStamp);
}

InkItem InkItem::createCharBox(const nivu::Rect& box) {
    return createCharBox(box, unsharedNow());
}

InkItem InkItem::createCharBox(const nivu::Rect& box, const nivu::TimeStamp& timeStamp) {
    return makeBox(CharBox, box, timeStamp);
}

InkItem InkItem::createGuideBox(const nivu::Rect& box) {
    return createGuideBox(box, unsharedNow());
}

InkItem InkItem::createGuideBox(const nivu::Rect& box, const nivu::TimeStamp& timeStamp) {
    return makeBox(GuideBox, box, timeStamp);
}

InkItem InkItem::createDot(const nivu::SharedPtr<nivu::Data>& data,
                           const nivu::TimeStamp& timeStamp) {
    const auto* dot = recordOf<DotData>(data);
    return dot ? makeItem(Dot, dot->toPath(nivu::PrimitiveData::DefaultSamplingStep), timeStamp,
                          data)
               : InkItem();
}

InkItem InkItem::createDot(const nivu::SharedPtr<nivu::Data>& data, const nivu::TimeStamp& start,
                           const nivu::TimeStamp& end) {
    return lasting(createDot(data, end), start, end);
}

InkItem InkItem::createLine(const nivu::SharedPtr<nivu::Data>& data,
                            const nivu::TimeStamp& timeStamp) {
    const auto* line = recordOf<LineData>(data);
    return line ? makeItem(Line, line->toPath(nivu::PrimitiveData::DefaultSamplingStep), timeStamp,
                           data)
                : InkItem();
}

InkItem InkItem::createLine(const nivu::SharedPtr<nivu::Data>& data, const nivu::TimeStamp& start,
                            const nivu::TimeStamp& end) {
    return lasting(createLine(data, end), start, end);
}

InkItem InkItem::createArc(const nivu::SharedPtr<nivu::Data>& data, const InkRange& drawn,
                           const nivu::TimeStamp& timeStamp) {
    const auto* arc = recordOf<ArcData>(data);
    if (!arc)
        return InkItem();
    const nivu::Path exact = arc->toPath(nivu::PrimitiveData::DefaultSamplingStep);
    const nivu::List<nivu::Path> strokes = drawn.extractPaths();
    if (strokes.isEmpty())
        return makeItem(Arc, exact, timeStamp, data);

    // Of the drawn strokes only the first point of the first and the last point of the last are
    // used, hence the two extra elements: an arc of 10 sampled points gives a path of 12.
    nivu::Path path;
    path.reserve(exact.elementCount() + 2);
    path.startAt(strokes.first().elementAt(0));
    for (const nivu::Point& point : exact.points())
        path.lineTo(point);
    path.lineTo(strokes.last().lastElement());
    return makeItem(Arc, path, timeStamp, data);
}

InkItem InkItem::createArc(const nivu::SharedPtr<nivu::Data>& data, const InkRange& drawn,
                           const nivu::TimeStamp& start, const nivu::TimeStamp& end) {
    return lasting(createArc(data, drawn, end), start, end);
}

// The record is checked for its class but not read for points; the path is the caller's.
InkItem InkItem::createConstraint(const nivu::SharedPtr<nivu::Data>& data, const nivu::Path& path,
                                  const nivu::TimeStamp& timeStamp) {
    return recordOf<ConstraintData>(data) ? makeItem(Constraint, path, timeStamp, data) : InkItem();
}

std::uint32_t InkItem::duration() const {
    return data->duration;
}

nivu::Path InkItem::path() const {
    return data->path;
}

const nivu::SharedPtr<nivu::Data>& InkItem::typeParams() const {
    return data->typeParams;
}

nivu::SharedPtr<InkItemUserParams> InkItem::userParams() const {
    return data->userParams;
}

InkItemUserParamsListener* InkItem::userParamsListener() const {
    return data->userParamsListener;
}

int InkItem::flowMarker() const {
    // A marker can be empty, for example from `simplified` with an empty range, so the length is
    // tested before the first point is read.
    return is(FlowMarker) && !isEmpty() ? nivu::toInt(data->path.elementAt(0).x()) : -1;
}

nivu::TimeStamp InkItem::timeStampAt(int point) const {
    const int last = length() - 1;
    if (last < 1)
        return data->timeStamp;
    // Signed, since a clock set back while the pen is down ends the stroke before its start.
    const std::int64_t duration = static_cast<std::int32_t>(data->duration);
    // Spreads the duration evenly and counts back from the last point: with 5 points and 400 ms,
    // point 1 gives 400 * (1 - 4) / 4 = -300, so 300 ms before the stamp. Indexes past either end
    // get the time of the nearest point, and 64 bits keep the product from overflowing.
    return data->timeStamp.shifted(duration * (std::clamp(point, 0, last) - last) / last);
}

nivu::Rect InkItem::boundingRect() const {
    // String holders are sorted out before the cache, so the cached value depends on the path
    // alone and `setType` needn't clear it.
    if (is(StringHolder))
        return nivu::Rect();
    return data->boundingRect.get([this] { return boundingRect(data->path); });
}

nivu::Point InkItem::barycenter() const {
    if (is(StringHolder))
        return nivu::Point();
    return data->barycenter.get([this] { return barycenter(data->path); });
}

const nivu::List<IntegerRange>& InkItem::allPointsAsList() const {
    return data->allPointsAsList.get([this] { return nivu::List<IntegerRange>{allPoints()}; });
}

nivu::Path InkItem::pathOf(const IntegerRange& range) const {
    const IntegerRange covered = range.intersected(allPoints());
    if (covered == allPoints())
        return data->path;
    nivu::Path part;
    for (int i = covered.begin(); i <= covered.end(); ++i)
        part.lineTo(data->path.elementAt(i));
    return part;
}

InkItem InkItem::mapped(const nivu::Transform& transform) const {
    if (isEmpty() || is(StringHolder) || is(FlowMarker))  // whose points are no places
        return *this;
    InkItem item = withPath(*this, transform.map(data->path));
    deriveUserParams(*this, item, 0, transform);
    return item;
}

InkItem InkItem::simplified(const IntegerRange& range) const {
    if (isEmpty() || range.isEmpty())
        return withPath(*this, nivu::Path());
    // A box is its two corners, and a range that cut one off would leave no extent.
    const bool isBox = is(CharBox) || is(GuideBox);
    InkItem item = withPath(*this, isBox ? data->path : pathOf(range));
    // Passes the source index of the first point kept: the range 3 to 9 of a 6-point stroke keeps
    // points 3 to 5 and passes 3, while -2 to 4 passes 0.
    deriveUserParams(*this, item, std::max(range.begin(), 0), nivu::Transform());
    return item;
}

void InkItem::setType(Type type) {
    detach();
    data->type = type;
}

void InkItem::setTimeStamp(const nivu::TimeStamp& timeStamp) {
    detach();
    data->timeStamp = timeStamp;
}

void InkItem::setDuration(const std::uint32_t& duration) {
    detach();
    data->duration = duration;
}

void InkItem::setPath(const nivu::Path& path) {
    detach();
    data->path = path;
    // These four caches derive from the path and nothing else, so the other setters leave them
    // alone. A new cache over the path has to be cleared here too.
    data->allPointsAsList.clear();
    data->pathHash.clear();
    data->barycenter.clear();
    data->boundingRect.clear();
}

void InkItem::setTypeParams(const nivu::SharedPtr<nivu::Data>& typeParams) {
    detach();
    data->typeParams = typeParams;
}

void InkItem::setUserParams(const nivu::SharedPtr<InkItemUserParams>& userParams,
                            InkItemUserParamsListener* listener) {
    detach();
    data->userParams = userParams;
    data->userParamsListener = listener;
}

bool InkItem::updateUserParamsListener(InkItemUserParamsListener* listener) {
    // Null is refused, so this can replace a listener but not remove it. An unchanged listener
    // returns before anything is detached.
    if (!listener || listener == userParamsListener())
        return false;
    setUserParams(userParams(), listener);
    return true;
}

std::vector<char> InkItem::getSerializedUserParams() const {
    InkItemUserParamsListener* const listener = userParamsListener();
    return listener ? listener->fromUserParamsToBytes(*this, userParams()) : std::vector<char>();
}

void InkItem::setSerializedUserParams(std::vector<char> bytes) {
    // The listener must be set beforehand: without one the bytes are dropped and the item stays as
    // it was.
    if (InkItemUserParamsListener* const listener = userParamsListener())
        setUserParams(listener->fromBytesToUserParams(*this, bytes), listener);
}

nivu::Rect InkItem::boundingRect(const nivu::Path& path) {
    nivu::Rect rect = path.boundingRect();
    if (rect == nivu::Rect())
        return rect;
    // A vertical stroke at x = 100 gets a width of 0.0001.
    if (rect.getWidth() == 0)
        rect.setWidth(leastSizeAt(rect.getX()));
    if (rect.getHeight() == 0)
        rect.setHeight(leastSizeAt(rect.getY()));
    return rect;
}

nivu::Rect InkItem::boundingRect(const nivu::List<InkItem>& items) {
    nivu::Rect rect;
    for (const InkItem& item : items)
        rect = rect.united(item.boundingRect());
    return rect;
}

nivu::Point InkItem::barycenter(const nivu::Path& path) {
    return barycenter(nivu::List<nivu::Path>{path});
}

nivu::Point InkItem::barycenter(const nivu::List<nivu::Path>& paths) {
    nivu::Point sum;
    int count = 0;
    for (const nivu::Path& path : paths) {
        for (const nivu::Point& point : path.points())
            sum += point;
        count += path.elementCount();
    }
    // Each point weighs the same, whatever its path: three points at x = 0 and one at x = 4 give
    // 1, not 2, the mean of the two paths. With no points the divisor is 1 instead of 0.
    const auto divisor = static_cast<float>(std::max(count, 1));
    return nivu::Point(sum.x() / divisor, sum.y() / divisor);
}

// Takes in just what the comparison looks at, since equal items need equal hashes; user params and
// `typeParams` count in neither.
std::uint64_t InkItem::hashCode() const {
    return nivu::HashFold()
        .add(static_cast<std::uint64_t>(data->type))
        .add(data->timeStamp.hashCode())
        .add(data->pathHash.get([this] { return data->path.hashCode(); }))
        .add(static_cast<std::uint64_t>(static_cast<std::int32_t>(data->duration)))
        .value();
}

std::weak_ordering InkItem::orderAtOneTime(const InkItemData& a, const InkItemData& b) {
    const auto key = [](const InkItemData& item) {
        return std::tuple(item.type, static_cast<std::int32_t>(item.duration),
                          item.path.elementCount());
    };
    // Type, signed duration and number of points decide before any coordinate, so a 3-point stroke
    // precedes a 4-point one of the same duration wherever they lie. Once these tie, both paths
    // have equally many points, and the index below fits both.
    const std::strong_ordering order = key(a) <=> key(b);
    if (order != 0 || a.path.sharesDataWith(b.path))
        return order;
    const auto& pointsA = a.path.points();
    const auto& pointsB = b.path.points();
    for (int i = 0; i < a.path.elementCount(); ++i) {
        if (const std::weak_ordering first = pointOrder(pointsA[i], pointsB[i]); first != 0)
            return first;
    }
    return std::weak_ordering::equivalent;
}

}  // namespace kx
