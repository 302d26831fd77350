#pragma once

// Typeset text as a storable.

#include "document/storable/inkstorable.h"

namespace nivu {

class GlyphPrivate : public IInkStorablePrivate {
public:
    GlyphPrivate(const String& label, const Rect& boundingBox)
        : IInkStorablePrivate(-1), text(label), box(boundingBox) {}
    /// From a glyph of the engine; its id is not read.
    GlyphPrivate(_kxReference* engine, _kxReference* item);

    String type() const override { return "Glyph"; }
    _kxReference* createEngineInkStroke(_kxReference* engine) const override;

    const String& label() const { return text; }
    const Rect& boundingBox() const { return box; }

private:
    String text;
    Rect box;
};

/// A typeset text and the box that it fills. Copies share both.
class Glyph : public IInkStorable {
public:
    Glyph(const String& label, const Rect& boundingBox)
        : IInkStorable(new GlyphPrivate(label, boundingBox)) {}

    /// Empty.
    Path path(int = -1) const override { return {}; }
};

}  // namespace nivu
