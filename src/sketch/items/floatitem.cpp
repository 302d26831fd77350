/*
 * Keeps one number as drawn, as solved and within bounds, and decides which proposals it accepts.
 * Derived classes say what a valid value is, when two are the same and how bounds combine; the
 * order of the checks is fixed here. Once an output is set, proposals are only compared with it,
 * and new bounds must still contain it. Refusals leave the values as they were.
 */
#include "sketch/items/floatitem.h"

#include <cmath>
#include <limits>

namespace kx {

using nivu::String;

FloatItem::FloatItem(const BridgePtr& bridge, float input) : Item(bridge) {
    values.input = input;
}

float FloatItem::floatOut() const {
    if (!hasOutput())
        reportMissingOutput();
    return values.output;
}

bool FloatItem::trySetFloat(float value, const String& reason) {
    // Bounds are tested on the storable form, but sameness on the value as proposed, which
    // isSameValue takes as its second argument.
    const std::optional<float> stored = storable(value);
    if (hasOutput())
        return answer(stored && isSameValue(values.output, value), reason,
                      "already set, unchanged");
    if (!stored)
        return answer(false, reason, "is unchanged");
    // Such an item accepts nothing but the value it was drawn with.
    if (singleValued && !isSameValue(values.input, value))
        return answer(false, reason, "is single valued and has a different value");
    if (!fitsInBounds(*stored)) {
        // False in both cases; the test for tracing only spares building the message.
        return isSketchTraced() &&
               answer(false, reason,
                      ("bounded: " + text(*stored) + " do not fit in bounds").c_str());
    }
    values.output = *stored;
    outputSet = true;
    return answer(true, reason, "has changed");
}

bool FloatItem::trySetFromInput(const String& reason) {
    // Goes through trySetFloat, so the drawn value too can be refused, for instance by bounds.
    // With an output present the answer is no, even if it equals the input.
    return hasOutput() ? answer(false, reason, "output already set")
                       : trySetFloat(values.input, reason);
}

bool FloatItem::setBounds(float min, float max) {
    const bool wasBounded = bounded;
    const Bounds before = values.bounds;
    const std::optional<Bounds> shared =
        std::isfinite(min) && std::isfinite(max) ? narrowed(min, max) : std::nullopt;
    if (shared) {
        // The bounds are put in place first because fitsInBounds judges by the current ones, and
        // taken back if the output falls outside. As plain intervals, 0 to 10 and a proposed 5 to
        // 20 share 5 to 10; an output of 4 does not fit, so 0 to 10 returns.
        bounded = true;
        values.bounds = *shared;
    }
    const bool taken = shared && (!hasOutput() || fitsInBounds(values.output));
    if (!taken) {
        bounded = wasBounded;
        values.bounds = before;
    }
    if (isSketchTraced())
        traceBounds(taken);
    return taken;
}

void FloatItem::setOutFromIn() {
    // Skips the checks of trySetFloat: neither bounds nor the storable form are considered.
    values.output = values.input;
    outputSet = true;
}

void FloatItem::backup() {
    Item::backup();
    savedValues = values;
}

void FloatItem::restore() {
    Item::restore();
    // Without a backup the present values stay. The saved ones are kept, so one backup serves
    // several restores.
    values = savedValues.value_or(values);
}

bool FloatItem::matches(const Item& other) const {
    // Compares what was drawn, not what was solved, so the answer does not depend on how far
    // solving has come.
    return &other == this ||
           (Item::matches(other) && std::abs(values.input - other.floatIn()) < precision());
}

std::string FloatItem::text(float value) const {
    return String::sprintf("%3.1f", shown(value));
}

bool FloatItem::answer(bool taken, const String& reason, const char* verdict) const {
    if (isSketchTraced()) {
        InkDebug(nivu::Log::Constraints)
            << longName(true).c_str() << (taken ? "value set from" : "set value REJECTED from")
            << reason.c_str();
        InkDebug(nivu::Log::Constraints) << *this << verdict;
    }
    return taken;
}

void FloatItem::traceBounds(bool taken) const {
    using Limits = std::numeric_limits<float>;
    InkDebug debug(nivu::Log::Constraints);
    debug << *this;
    if (!taken) {
        debug << ": proposed bounds are incompatible";
        return;
    }
    const auto [lower, upper] = values.bounds;
    debug << "bounded:"
          << "min=" << (lower == Limits::min() ? "none" : text(lower))
          << "max=" << (upper == Limits::max() ? "none" : text(upper));
}

InkDebug operator<<(InkDebug debug, const FloatItem& item) {
    debug.nospace();
    // floatOut is called only when there is an output, as it would otherwise report a missing one.
    debug << item.longName(true).c_str() << " in=" << item.text(item.floatIn())
          << " out=" << (item.hasOutput() ? item.text(item.floatOut()) : "none");
    debug.space();
    return debug;
}

}  // namespace kx
