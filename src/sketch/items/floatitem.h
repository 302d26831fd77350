#pragma once

#include "sketch/items/item.h"

namespace kx {

/// What lengths and slopes share: an item of one number, whose output is set once and from then
/// on only confirmed, and whose bounds only narrow.
class FloatItem : public Item {
public:
    float floatIn() const override { return values.input; }
    float floatOut() const override;

    bool trySetFloat(float value, const nivu::String& reason) override;
    bool trySetFromInput(const nivu::String& reason) override;
    bool setBounds(float min, float max) override;

    void setOutFromIn() override;
    void setInFromOut() override { values.input = values.output; }
    void backup() override;
    void restore() override;

    float weight() const override { return (hasOutput() ? 1.0f : 0.0f) + addedWeight; }
    using Item::matches;
    bool matches(const Item& other) const override;

    friend InkDebug operator<<(InkDebug debug, const FloatItem& item);

protected:
    struct Bounds {
        float lower = 0;
        float upper = 0;
    };

    FloatItem(const BridgePtr& bridge, float input);
    /// They count only while the item is `bounded`.
    const Bounds& bounds() const { return values.bounds; }

private:
    struct Values {
        float input = 0;
        float output = 0;
        Bounds bounds;
    };

    virtual float precision() const = 0;
    /// The form in which a proposal is kept; nothing for what is no value of this kind.
    virtual std::optional<float> storable(float proposal) const = 0;
    virtual bool isSameValue(float stored, float proposal) const = 0;
    /// What the present bounds, if any, share with the proposed ones.
    virtual std::optional<Bounds> narrowed(float min, float max) const = 0;
    /// In the unit of traces.
    virtual float shown(float value) const = 0;
    virtual void reportMissingOutput() const = 0;

    std::string text(float value) const;
    /// Traces what became of a proposal and returns `taken`.
    bool answer(bool taken, const nivu::String& reason, const char* verdict) const;
    void traceBounds(bool taken) const;

    Values values;
    std::optional<Values> savedValues;
};

}  // namespace kx
