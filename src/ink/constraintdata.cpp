/*
 * Numbers constraint records, settles their category and puts them back to a saved state.
 */
#include "ink/constraintdata.h"

#include "ink/sketchstate.h"

namespace kx {

ConstraintData::ConstraintData(AtomicType atomicType, TangibleType tangibleType)
    : id(SketchState::globalID++) {
    this->atomicType = atomicType;
    this->tangibleType = tangibleType;
}

bool ConstraintData::setCategory(Category category) {
    // For these three kinds any request ends as Structural, so asking for Explicit returns false.
    const bool isStructural =
        atomicType == Projection || atomicType == Slope || atomicType == Length;
    this->category = isStructural ? Structural : category;
    return this->category == category;
}

void ConstraintData::backup() {
    saved = *this;
}

// Id, user parameters, listener and weight are not part of the saved state and stay.
void ConstraintData::restore() {
    if (saved)
        static_cast<ConstraintState&>(*this) = *saved;
}

nivu::SharedPtr<nivu::Data> ConstraintData::shared() const {
    return std::make_shared<ConstraintData>(*this);
}

}  // namespace kx
