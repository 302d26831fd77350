#pragma once

#include <unordered_map>
#include <vector>

#include "component/geometry/constraintcolors.h"
#include "component/geometry/pageitems.h"
#include "ink/field/inkfield.h"
#include "render/tools/pen.h"
#include "sketch/parameters/geometryuserparams.h"

namespace geometry {

/// Makes a page the picture of a field, and remembers what must stay from one picture to the next:
/// the colours of marks and the ids of items. It is used under the page's lock.
///
///   "Content"      dots, lines and arcs, and the marks of the angles that the user asked for
///   "Constraints"  all other marks
///
/// An item keeps its id for as long as it is in every picture with the same user data.
class PageWriter {
public:
    /// The selector is on the page that is written; it is not owned.
    explicit PageWriter(nivu::Selector* selector) : mSelector(selector), mPen(nullptr, nullptr) {}

    void setPage(nivu::Page* page);
    /// Erases all that was on the page, in the same change of its history. The brush is for
    /// primitives that have none.
    void writeToPage(const kx::InkField& field, const GeometryParameters& parameters,
                     const nivu::ParameterizedBrush& plainBrush);
    /// Of a stroke that was stored by another pen: what it becomes takes over its id.
    void noteStroke(const nivu::SharedPtr<GeometryUserParams>& data, long itemID);
    void forgetColors() { mColors = {}; }

    /// What was last written. Empty when that was on another page, whose ids mean nothing here.
    kx::InkField shownField() const { return isOnPage() ? mShownField : kx::InkField(); }

    /// Gives the id to the user data, and tells the listener if it is one for such data.
    static void associate(GeometryUserParams& data, long itemID,
                          kx::InkItemUserParamsListener* listener);

private:
    class Rewrite;
    /// In the order of writing: several items may share their user data.
    using ItemIDs = std::unordered_map<nivu::SharedPtr<GeometryUserParams>, std::vector<long>>;

    bool isOnPage() const;
    void moveOntoPage();

    nivu::Selector* const mSelector;
    nivu::HeldPage mPage;
    nivu::Pen mPen;
    ConstraintColors mColors;

    engineapi::Object mWrittenPage;  ///< of which the two below speak
    kx::InkField mShownField;
    ItemIDs mItemIDs;
};

}  // namespace geometry
