/*
 * Converts a typeset text and its box to and from the engine's glyph items. Reading takes the box
 * and then the label from the item. Writing wraps the label in a candidates object first, because
 * the glyph record refers to that object and not to the text.
 */
#include "document/storable/glyph.h"

#include "hwr/enginecalls.h"

namespace nivu {

using namespace engineapi;

GlyphPrivate::GlyphPrivate(Reference engine, Reference item) : IInkStorablePrivate(-1) {
    _kxRectangle read = {};
    call<&GlyphInterface::box>(engine, item, &read);
    box = Rect(read.x, read.y, read.width, read.height);
    text = readText([&](_kxString* target) {
        return call<&GlyphInterface::label>(engine, item, nullptr, target);
    });
}

Reference GlyphPrivate::createEngineInkStroke(Reference engine) const {
    const _kxCharsetInitializer utf8 = {"UTF-8"};
    const Object candidates(engine, kxCreateObject(engine, type::labeledCandidates));
    const Object charset(engine, kxCreateObjectEx(engine, type::charset, &utf8, sizeof utf8));
    const _kxString label = argument(text);
    // The glyph needs its candidates, so a label that the engine refuses ends the attempt here
    // with null.
    if (!call<&LabeledCandidatesInterface::add>(engine, candidates.get(), charset.get(), &label,
                                                1.0f))
        return nullptr;
    // The box goes over as a corner and two edge vectors, not as two corners: x 10, y 20, width 30
    // and height 5 give corner (10, 20), across (30, 0) and down (0, 5).
    const _kxGlyphInitializer record = {.label = candidates.get(),
                                        .corner = {box.getX(), box.getY()},
                                        .across = {box.getWidth(), 0},
                                        .down = {0, box.getHeight()},
                                        .charset = nullptr,
                                        .unit = unit};
    return kxCreateObjectEx(engine, type::glyph, &record, sizeof record);
}

}  // namespace nivu
