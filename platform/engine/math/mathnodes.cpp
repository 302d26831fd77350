/*
 * Answers queries by index on the nodes of a formula tree; an index outside the list fails with
 * indexOutOfBounds before a value is given.
 */
#include "math/mathnodes.h"

namespace kelantor {

void MathTerminal::item(int32_t index, _kxMathItem* item) const {
    if (index < 0 || index >= itemCount())
        throw Failure{error::indexOutOfBounds};
    giveValue(item, sizeof *item, _kxMathItem{items[index]});
}

void MathTerminal::label(int32_t candidate, Reference charset, _kxString* label) const {
    if (candidate < 0 || static_cast<size_t>(candidate) >= labels.size())
        throw Failure{error::indexOutOfBounds};
    giveText(charset, label, labels[candidate].label);
}

// The single reading has index 0, which is also what selectedAlternative returns.
Ref<Object> MathChoice::alternative(int32_t index) const {
    if (index != 0)
        throw Failure{error::indexOutOfBounds};
    return only;
}

Ref<Object> MathRule::child(int32_t index) const {
    if (index < 0 || index >= childCount())
        throw Failure{error::indexOutOfBounds};
    return children[index];
}

}  // namespace kelantor
