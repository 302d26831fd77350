/*
 * Holds an ink item's page ids, brush, kind and split flag behind one mutex, and derives, merges
 * and stores them for ink items. Each accessor here locks for a single read or write, so two calls
 * in a row may see different states. Code that needs fields belonging together copies the whole
 * object, which locks the source once; derived objects and stored bytes are made that way. Only
 * the type and the brush are stored, so an object that is read back has no page ids.
 */
#include "sketch/parameters/geometryuserparams.h"

#include <cstdint>
#include <sstream>
#include <string>

#include "brush/recordfields.h"
#include "ink/inkitem.h"

namespace geometry {

using Lock = std::lock_guard<std::mutex>;
using UserParams = GeometryUserParamsListener::UserParams;

namespace {

/// Empty for no data, and for data of another class.
nivu::SharedPtr<GeometryUserParams> asGeometry(const UserParams& params) {
    // The result shares ownership, so the data stays alive while a caller works on it.
    return std::dynamic_pointer_cast<GeometryUserParams>(params);
}

}  // namespace

GeometryUserParams::GeometryUserParams(int userParamsId) : JniInkItemUserParams(userParamsId) {}

GeometryUserParams::GeometryUserParams(jobject object) : JniInkItemUserParams(object) {}

GeometryUserParams::GeometryUserParams(const nivu::ParameterizedBrush& brush, long itemID) {
    fields.brush = brush;
    fields.itemID = itemID;
}

// The base is built without arguments, which keeps the Java object out of the copy. Only the
// source is locked, as no other thread can reach an object under construction.
GeometryUserParams::GeometryUserParams(const GeometryUserParams& other)
    : JniInkItemUserParams(), fields(other.fieldsForCopy()) {}

GeometryUserParams::GeometryUserParams(const GeometryUserParams& other, long itemID)
    : GeometryUserParams(other) {
    fields.itemID = itemID;
    // Without an item id the list must be empty too, because `associateToItemID` puts the item id
    // in front only when it finds an empty list.
    if (itemID == noItemID)
        fields.associated.clear();
}

GeometryUserParams::GeometryUserParams(const GeometryUserParams& other, jobject object)
    : JniInkItemUserParams(object), fields(other.fieldsForCopy()) {
    fields.associated.clear();
}

long GeometryUserParams::getItemID() const {
    const Lock lock(fieldsMutex);
    return fields.itemID;
}

void GeometryUserParams::associateToItemID(long id) {
    const Lock lock(fieldsMutex);
    // Ids 5, 7 and 9 in turn: 5 becomes the item id and the list stays empty, 7 makes it {5, 7},
    // and 9 makes it {5, 7, 9}. The item id remains 5, and giving 5 again changes nothing.
    if (fields.itemID == noItemID)
        fields.itemID = id;
    if (fields.itemID == id)
        return;
    if (fields.associated.empty())
        fields.associated.push_back(fields.itemID);
    fields.associated.push_back(id);
}

std::size_t GeometryUserParams::associatedCount() const {
    const Lock lock(fieldsMutex);
    // Either 0 or at least 2, since a single id is kept as the item id alone.
    return fields.associated.size();
}

std::vector<long> GeometryUserParams::getAssociated() const {
    const Lock lock(fieldsMutex);
    return fields.associated;
}

void GeometryUserParams::clearAssociated() {
    const Lock lock(fieldsMutex);
    fields.associated.clear();
    fields.itemID = noItemID;
}

GeometryUserParams::ItemType GeometryUserParams::type() const {
    const Lock lock(fieldsMutex);
    return fields.type;
}

void GeometryUserParams::setType(ItemType type) {
    const Lock lock(fieldsMutex);
    fields.type = type;
}

const nivu::ParameterizedBrush GeometryUserParams::getBrush() const {
    const Lock lock(fieldsMutex);
    // The copy is finished before the lock is released, as locals are destroyed after the return
    // value is made.
    return fields.brush;
}

void GeometryUserParams::setBrush(const nivu::ParameterizedBrush& brush) {
    const Lock lock(fieldsMutex);
    fields.brush = brush;
}

bool GeometryUserParams::getSplited() const {
    const Lock lock(fieldsMutex);
    return fields.splited;
}

void GeometryUserParams::setSplited(bool splited) {
    const Lock lock(fieldsMutex);
    fields.splited = splited;
}

GeometryUserParams::Fields GeometryUserParams::fieldsForCopy() const {
    const Lock lock(fieldsMutex);
    Fields copy = fields;
    copy.splited = false;
    return copy;
}

UserParams GeometryUserParamsListener::createUserParamsFrom(const kx::InkItem& source,
                                                            const kx::InkItem&, int,
                                                            const nivu::Transform&) {
    const auto params = asGeometry(source.userParams());
    // Either way the object is new, so later changes to the derived item's data don't reach the
    // source.
    return params ? std::make_shared<GeometryUserParams>(*params, GeometryUserParams::noItemID)
                  : std::make_shared<GeometryUserParams>();
}

UserParams GeometryUserParamsListener::createMergedUserParams(const kx::InkItem& first,
                                                              const kx::InkItem& second) {
    const auto a = asGeometry(first.userParams()), b = asGeometry(second.userParams());
    if (!a || !b || a->type() != b->type())
        return nullptr;
    const nivu::ParameterizedBrush brushA = a->getBrush(), brushB = b->getBrush();
    const bool lookAlike = brushA.color() == brushB.color() && brushA.width() == brushB.width() &&
                           brushA.brush().getStyle() == brushB.brush().getStyle();
    // Handing on the first object keeps its page ids and drops those of the second. It is shared,
    // so a change made through one holder shows for the other.
    return lookAlike ? a : nullptr;
}

std::vector<char> GeometryUserParamsListener::fromUserParamsToBytes(const kx::InkItem&,
                                                                    UserParams params) {
    const auto given = asGeometry(params);
    // Copied under one lock, so that the type and the brush written below belong to the same
    // moment.
    const GeometryUserParams snapshot = given ? GeometryUserParams(*given) : GeometryUserParams();
    std::vector<char> bytes;
    nivu::brushrecord::append<std::int32_t>(bytes, snapshot.type());
    const std::vector<char> brush = snapshot.getBrush().getSerializedParameterizedBrush();
    bytes.insert(bytes.end(), brush.begin(), brush.end());
    return bytes;
}

UserParams GeometryUserParamsListener::fromBytesToUserParams(const kx::InkItem&,
                                                             const std::vector<char>& bytes) {
    std::istringstream stream(std::string(bytes.begin(), bytes.end()));
    const auto type = nivu::brushrecord::read<std::int32_t>(stream);
    nivu::ParameterizedBrush brush;
    brush.setSerializedParametrizedBrush(stream);
    const auto params = std::make_shared<GeometryUserParams>();
    // Tested after both reads, so a record that breaks off in the brush leaves the defaults
    // untouched. The range, 0 to 2, must be checked before the number is cast to the enum.
    if (stream && type >= GeometryUserParams::ContentItem && type <= GeometryUserParams::NewItem) {
        params->setType(static_cast<GeometryUserParams::ItemType>(type));
        params->setBrush(brush);
    }
    return params;
}

void GeometryUserParamsListener::modified(const GeometryUserParams&, const GeometryUserParams&) {}

}  // namespace geometry
