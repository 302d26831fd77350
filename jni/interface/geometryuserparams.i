// What ties the ink of a sketch to its page, and the listener that derives it.

%{
#include "jni/proxyuserparams.h"
%}

%lends(nivu::ParameterizedBrush &getBrush, ParameterizedBrush)

namespace geometry {

class GeometryUserParams {
public:
    %enumeration(geometry::GeometryUserParams, ItemType,
        ContentItem = 0, ConstraintItem = 1, NewItem = 2)

    GeometryUserParams();
    GeometryUserParams(const nivu::ParameterizedBrush &brush, long itemID);
    GeometryUserParams(const GeometryUserParams &other, long itemID);
    GeometryUserParams(const GeometryUserParams &other);

    long getItemID() const;
    void associateToItemID(long itemID);
    size_t associatedCount() const;
    void clearAssociated();
    %extend {
        nivu::List<int64_t> getAssociated() const {
            nivu::List<int64_t> ids;
            for (const long id : $self->getAssociated()) ids.append(id);
            return ids;
        }
        nivu::ParameterizedBrush &getBrush() { return $self->unsharedBrush(); }
    }
    void setBrush(const nivu::ParameterizedBrush &brush);
    ItemType type() const;
    void setType(ItemType type);
    bool getSplited() const;
    void setSplited(bool splited);
};

/// What an InkItemUserParamsListener is, for the ink of a GeometryComponent.
class GeometryUserParamsListener : public kx::InkItemUserParamsListener {
public:
    GeometryUserParamsListener();
    GeometryUserParamsListener(const GeometryUserParamsListener &other);
    %extend { ~GeometryUserParamsListener() { jni::deleteUserParamsListener($self); } }

    %userParamsCallbacks
    void modified(const GeometryUserParams &before, const GeometryUserParams &after);
};

}  // namespace geometry
