#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>

#include "im/sketch/sketchinputmethod.h"

namespace geometry {

/// A sketch input method that keeps its field. While none runs, before the first configuration,
/// during one and after a failed one, the field is held here, with new strokes as pending ones.
/// Any thread may call it.
class HeldSketch {
public:
    using Change = std::function<kx::InkField(const kx::InkField&)>;

    /// The listener calls `resume` when it hears that a configuration has succeeded.
    explicit HeldSketch(kx::InputMethodListener* listener);

    /// Lets the strokes settle first. Not from a callback.
    void setConfig(const kx::SketchConfig& config);
    /// Gives the field back to the input method.
    void resume();
    /// Whether changes lead to an update of the listener.
    bool runs() const;
    /// Joins the worker, which may go on calling until then. Nobody calls afterwards.
    void end() { mOwner.reset(); }

    kx::InkField field() const;
    void addStroke(const kx::InkItem& stroke);
    /// As `kx::InputMethod::editField`: the change runs under no lock, and perhaps again.
    void editField(const Change& change);
    /// Returns when all strokes are recognised and frozen, and the listener is done with that; at
    /// once on the worker, and while none runs.
    void settle();

    /// For its settings.
    kx::SketchInputMethod& inputMethod() const { return mSketch; }

private:
    /// False when the field is no longer the first one, or is no longer held.
    bool replaceHeld(const kx::InkField& before, const kx::InkField& after);
    std::optional<kx::InkField> heldField() const;

    /// Guards the next line. Only the input method's own locks are taken under it.
    mutable std::mutex mFieldMutex;
    std::optional<kx::InkField> mHeldField = kx::InkField();  ///< nothing while the sketch runs

    std::unique_ptr<kx::SketchInputMethod> mOwner;
    kx::SketchInputMethod& mSketch;  ///< good until its worker is joined, which the owner is not
};

}  // namespace geometry
