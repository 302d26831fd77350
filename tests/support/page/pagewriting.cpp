/*
 * Writes ink into a page through the engine's interfaces, and reads the page back as text for
 * comparison. For writing, `preparePen` ties a pen tag to an item of a layer, and `write` stores a
 * stroke under that tag and an item id. Reading goes the same way round: `walk` starts from the
 * layers, follows pen tags to their strokes and collects what `describe` prints. The current pen
 * is shared state, so `changePen` governs the writes that come after it.
 */
#include "support/page/pagewriting.h"

#include <bit>
#include <sstream>

#include "document/json.h"
#include "document/storable/glyph.h"
#include "document/storable/primitives.h"
#include "hwr/documentengine.h"

namespace support {

using namespace engineapi;
using namespace nivu;

namespace {

using Layers = LayerIteratorInterface;
using LayoutItems = LayoutItemIteratorInterface;
using Tags = InkTagIteratorInterface;

// Joins the values with a space after each. Floating-point values appear in hexadecimal, without
// rounding, so a tiny difference still shows: 0.5 gives "0x1p-1 ".
template <class... Values>
std::string exactly(const Values&... values) {
    std::ostringstream text;
    text << std::hexfloat;
    ((text << values << ' '), ...);
    return text.str();
}

/// Calls `onLayer` with each layer's iterator, and `onItem` with its name and each of its items.
template <class OnLayer, class OnItem>
void walkLayout(Reference engine, Reference layout, OnLayer onLayer, OnItem onItem) {
    for (Cursor<Layers> layer(engine, PagePrivate::getLayers(engine, layout)); layer.isValid();
         layer.advance()) {
        onLayer(layer.get());
        const std::string name = PagePrivate::getLayerName(engine, layer.get()).string();
        for (Cursor<LayoutItems> item(engine, call<&Layers::items>(engine, layer.get()));
             item.isValid(); item.advance()) {
            _kxLayoutItemData data = {};
            // An item whose data cannot be read is passed over.
            if (call<&LayoutItems::item>(engine, item.get(), &data))
                onItem(name, data);
        }
    }
}

template <class Holder>
std::string allMetadataOf(const Holder& holder) {
    Metadata all;
    all.setType(Metadata::DictionaryType);
    holder.getAllMetadata(all.getDictionaryValue());
    // Printing also deletes the values that the holder put into the dictionary.
    return consume(all);
}

}  // namespace

Reference documentEngine() {
    return EngineFactory::instance()->handle();
}

Stroke straightStroke(Point from, Point to, int pointCount) {
    Path path;
    path.addSampledLine(from, to, pointCount);
    return Stroke(path);
}

PageProbe::PageProbe(const Page& page)
    : page(page),
      enginePage(engine, part().acquireEnginePage()),
      ink(engine, part().acquireEngineInk()),
      layout(engine, part().acquireEngineLayout()),
      history(engine, part().acquireEngineHistoryManager()) {}

// Writing

void PageProbe::changePen(std::string layer, std::string style) {
    // Forgetting the tag makes the next write set up a new one, even if layer and style are the
    // same as before.
    penLayer = std::move(layer);
    penStyle = std::move(style);
    penTag = -1;
}

bool PageProbe::preparePen() {
    // While the ink still has the pen's tag, its layer and layout item are taken as set up. If the
    // tag is gone, a new one is made together with a new layout item.
    if (call<&InkInterface::hasTag>(engine, ink.get(), &penTag))
        return true;
    penTag = addTag("pen");
    const _kxString key = terminatedText(penStyle.c_str());
    const Object known(engine,
                       call<&LayoutInterface::penStyle>(engine, layout.get(), nullptr, &key));
    // Adds the style only when the layout has none under this name, so pens can share it. The
    // width comes from the length of the name: seven characters give 0.7, so names of different
    // lengths can be told apart in a description.
    if (call<&ValueInterface::kind>(engine, known.get()) == ValueInterface::noValue) {
        const _kxPenStyle pen = {penStyle.c_str(), "Quad", 0.1f * penStyle.size(), 0x102030FF};
        // The font style goes under the same key as the pen style, the name that the ink item
        // below carries twice.
        const _kxFontStyle font = {"courier", 400, 12, 1.2f, "normal", "normal"};
        call<&LayoutInterface::addPenStyle>(engine, layout.get(), nullptr, &key, &pen);
        call<&LayoutInterface::addFontStyle>(engine, layout.get(), nullptr, &key, &font);
    }
    const Object layer(engine,
                       PagePrivate::getOrCreateLayer(engine, layout.get(), penLayer.c_str()));
    // The layout item refers to the tag and not to strokes. One item therefore stands for whatever
    // is later written with this pen tag, and further strokes need no item of their own.
    _kxLayoutItemData item = {};
    item.type = _kxLayoutItemData::inkItem;
    item.ink = {penTag, penStyle.c_str(), penStyle.c_str()};
    return call<&Layers::appendItem>(engine, layer.get(), &item);
}

long PageProbe::write(const IInkStorable& storable, long id, std::vector<int64_t> tags) {
    const Object item(engine, storablePrivate(storable)->createEngineInkStroke(engine));
    if (!preparePen())
        return -1;
    // Keeps the given id only if its tag exists and does not hold exactly two items; otherwise the
    // stroke gets a new id. Writing three times with the id from the first call gives A, A and
    // then B. Callers must go on with the returned id, not the one they passed.
    const TagCursor known = tagWithId(engine, ink.get(), id, "ItemID");
    if (!known.isValid() ||
        call<&StrokeListInterface::count>(
            engine, Object(engine, call<&Tags::items>(engine, known.get())).get()) == 2)
        id = addTag("ItemID");
    // The pen tag makes the stroke reachable from the layout, and the id tag makes it an item that
    // can be found again. The caller's tags follow these two.
    tags.insert(tags.begin(), {penTag, id});
    return call<&InkInterface::addItem>(engine, ink.get(), item.get(), tags.data(),
                                        static_cast<int32_t>(tags.size()))
               ? id
               : -1;
}

long PageProbe::addTag(const char* name, Reference metadata) {
    const _kxString text = terminatedText(name);
    return call<&InkInterface::addTag>(engine, ink.get(), nullptr, &text, nullptr, metadata);
}

bool PageProbe::setLabel(long id, const String& label) {
    const Object metadata(engine, call<&JsonInterface::createObject>(engine));
    // The tag is updated only if the label went into the metadata. The selection passed along is
    // what the tag already covers, so its strokes stay the same.
    return Json::appendString(engine, metadata.get(), "label", label) &&
           call<&InkInterface::updateTag>(engine, ink.get(), id, selectId(id).get(),
                                          metadata.get());
}

String PageProbe::label(long id) const {
    const TagCursor tag = tagWithId(engine, ink.get(), id, "ItemID");
    return Json::getString(engine, Object(engine, call<&Tags::metadata>(engine, tag.get())).get(),
                           "label");
}

bool PageProbe::startChangeSet() {
    return call<&HistoryInterface::startChangeSet>(engine, history.get());
}

bool PageProbe::endChangeSet() {
    return call<&HistoryInterface::endChangeSet>(engine, history.get());
}

// Replaces the page's content within one change set, and puts the new ids into `items`. The old
// content is selected first, or the selection would take in the new strokes too. It is erased
// last, because `write` keeps an id only while its tag exists: with the old stroke still there,
// the tag holds one item and the new stroke becomes the second.
void PageProbe::rewrite(std::vector<Written>& items) {
    const Object old = selectAll();
    startChangeSet();
    addTag("Constraint");  // as for a constraint without marks
    for (Written& item : items) {
        std::vector<int64_t> tags;
        if (item.isMark) {
            // A mark's number is its position in the vector, so the third item gets 2 if it is a
            // mark. The timestamp is fixed, which keeps descriptions the same from run to run.
            const Object metadata(engine, call<&JsonInterface::createObject>(engine));
            Json::appendNumber(engine, metadata.get(), "id",
                               static_cast<double>(&item - items.data()));
            Json::appendTimestamp(engine, metadata.get(), "timestamp", TimeStamp(int64_t{1234}));
            tags.push_back(addTag("Constraint", metadata.get()));
        }
        // Called for each item even if the layer does not change, so each gets a pen tag and a
        // layout item of its own.
        changePen(item.isMark ? "Constraints" : "Content");
        item.id = write(*item.storable, item.id, tags);
    }
    erase(old);
    endChangeSet();
}

// Selecting

Object PageProbe::candidatesIn(const char* layer) const {
    Object candidates = newSelection(engine, enginePage.get());
    // An empty name means the whole page; any other name narrows the selection to that layer.
    if (!*layer) {
        call<&SelectionInterface::selectAll>(engine, candidates.get());
        return candidates;
    }
    const Object found(engine, PagePrivate::getLayer(engine, layout.get(), layer));
    call<&PageSelectionInterface::restrictToLayer>(engine, candidates.get(), found.get(),
                                                   selecting::replace);
    return candidates;
}

Object PageProbe::selectId(long id) const {
    Object query = newInkQuery(engine, ink.get());
    call<&InkQueryInterface::selectTag>(engine, query.get(), id, selecting::replace);
    return query;
}

Object PageProbe::queryOf(const Object& selection) const {
    return {engine, call<&PageSelectionInterface::inkQuery>(engine, selection.get())};
}

bool PageProbe::erase(const Object& selection) {
    return call<&PageInterface::erase>(engine, enginePage.get(), selection.get());
}

// Reading

std::vector<long> PageProbe::idsOf(const Object& list) const {
    // One id for each stroke, in the order of the list, so an id that two strokes share appears
    // twice.
    std::vector<long> ids;
    for (int i = 0; i < call<&StrokeListInterface::count>(engine, list.get()); ++i) {
        const Object item(engine, call<&StrokeListInterface::at>(engine, list.get(), i));
        ids.push_back(IInkStorablePrivate::inkItemID(engine, ink.get(), item.get()));
    }
    return ids;
}

std::vector<long> PageProbe::tagIds(const char* name) const {
    // Tags come in order of their ids, which gives descriptions a steady order.
    const _kxTagQuery query = {-1, nullptr, terminatedText(name), nullptr, _kxTagQuery::byId};
    std::vector<long> ids;
    for (TagCursor tag(engine, call<&InkInterface::tags>(engine, ink.get(), &query)); tag.isValid();
         tag.advance())
        ids.push_back(call<&Tags::id>(engine, tag.get()));
    return ids;
}

// Lists strokes in layout order: by layer, then by layout item, then by place in the item's pen
// tag. Strokes that no layout item refers to are left out.
std::vector<PageProbe::Drawn> PageProbe::walk() const {
    std::vector<Drawn> drawn;
    const auto onItem = [&](const std::string& layer, const _kxLayoutItemData& data) {
        if (data.type != _kxLayoutItemData::inkItem)
            return;
        const Object items(
            engine, call<&Tags::items>(engine, tagWithId(engine, ink.get(), data.ink.tagId).get()));
        const int count = call<&StrokeListInterface::count>(engine, items.get());
        for (int i = 0; i < count; ++i) {
            Object item(engine, call<&StrokeListInterface::at>(engine, items.get(), i));
            // A query for this one stroke finds the tags over it. Without an "ItemID" tag the id
            // is -1, and without a "Constraint" tag the metadata is a null reference, which
            // `describe` tests for.
            const Object query = newInkQuery(engine, ink.get());
            call<&InkQueryInterface::selectItem>(engine, query.get(), item.get(),
                                                 selecting::replace);
            const TagCursor id = tagsOver(engine, ink.get(), query.get(), "ItemID");
            const TagCursor constraint = tagsOver(engine, ink.get(), query.get(), "Constraint");
            // The stroke's handle is moved into the record, so the queries that need it have to
            // come first.
            drawn.push_back({layer, data.ink.penStyle,
                             id.isValid() ? call<&Tags::id>(engine, id.get()) : -1, std::move(item),
                             Object(engine, constraint.isValid()
                                                ? call<&Tags::metadata>(engine, constraint.get())
                                                : nullptr)});
        }
    };
    walkLayout(
        engine, layout.get(), [](Reference) {}, onItem);
    return drawn;
}

// Puts the layers with their layout items first, then the strokes, then the ids in page order and
// the ids of tags. A change in structure or order thus shows up even where the strokes are equal.
std::string PageProbe::describe() const {
    std::string text;
    const auto onLayer = [&](Reference layer) {
        uint32_t color = 0;
        call<&Layers::backgroundColor>(engine, layer, &color);
        text += "\n" + exactly(PagePrivate::getLayerName(engine, layer).string(), color);
    };
    walkLayout(engine, layout.get(), onLayer,
               [&](const std::string&, const _kxLayoutItemData& data) {
                   const _kxLayoutImage& image = data.image;
                   // The image fields are read only for items that are not ink. A missing mime
                   // type becomes a dash, as a null character pointer must not be streamed.
                   text += data.type == _kxLayoutItemData::inkItem
                               ? exactly("pen", data.ink.tagId)
                               : exactly(image.name, image.box.width, image.box.height,
                                         image.mimeType ? image.mimeType : "-");
               });
    for (const Drawn& drawn : walk())
        text += "\n" + describe(drawn);
    text += "\norder ";
    for (const long id : ids())
        text += exactly(id);
    text += "tags ";
    for (const long id : tagIds())
        text += exactly(id);
    return text;
}

std::string PageProbe::describe(const Drawn& drawn) const {
    const _kxString key = terminatedText(drawn.style.c_str());
    const Object style(engine,
                       call<&LayoutInterface::penStyle>(engine, layout.get(), nullptr, &key));
    // These values are printed if the style call does not fill in others.
    _kxPenStyle pen = {"none", "", 0, 0};
    call<&PenStyleInterface::style>(engine, style.get(), &pen);
    std::string text = exactly(drawn.layer, drawn.id, label(drawn.id), pen.brush, pen.smoothing,
                               pen.width, pen.color);
    if (const Reference constraint = drawn.constraint.get())
        text += exactly("constraint", Json::getNumber(engine, constraint, "id"),
                        Json::getTimestamp(engine, constraint, "timestamp").milliseconds());

    const Reference item = drawn.item.get();
    // Primitives and glyphs return from their case with their own geometry; what is left is read
    // as a stroke.
    switch (kxGetType(engine, item)) {
        case type::arcPrimitive: {
            const ArcPrimitive arc(new ArcPrimitivePrivate(engine, ink.get(), item));
            return text + exactly("arc", arc.center().x(), arc.center().y(), arc.maxRadius(),
                                  arc.minRadius(), arc.orientation(), arc.startAngle(),
                                  arc.sweepAngle());
        }
        case type::linePrimitive: {
            const LinePrimitive line(new LinePrimitivePrivate(engine, item));
            return text + exactly("line", line.p1().x(), line.p1().y(), line.firstHasArrowHead(),
                                  line.p2().x(), line.p2().y(), line.lastHasArrowHead());
        }
        case type::pointPrimitive: {
            const Point point = PointPrimitivePrivate(engine, item).point();
            return text + exactly("point", point.x(), point.y());
        }
        case type::glyph: {
            const GlyphPrivate glyph(engine, item);
            const Rect box = glyph.boundingBox();
            return text + exactly("glyph", glyph.label(), box.getX(), box.getY(), box.getWidth(),
                                  box.getHeight());
        }
    }
    const StrokePrivate stroke(engine, item);
    // Prints the bits of each float as a whole number, so even 0 and -0 differ; 1.0 gives
    // 1065353216.
    for (const float value : stroke.resampler().points())
        text += exactly(std::bit_cast<uint32_t>(value));
    return text;
}

// Turns the value into text and deletes its nested values on the way. `nested` takes ownership of
// a child, so a dictionary or array is empty afterwards and can be printed only once.
std::string consume(Metadata& value) {
    const auto nested = [](Metadata* child) { return consume(*std::unique_ptr<Metadata>(child)); };
    std::string text;
    switch (value.getType()) {
        case Metadata::StringType:
            return '"' + value.getStringValue().string() + '"';
        case Metadata::NumberType:
            // Seventeen significant digits are enough to tell any two doubles apart.
            return String::number(value.getNumberValue(), 'g', 17).string();
        case Metadata::BooleanType:
            return value.getBooleanValue() ? "true" : "false";
        case Metadata::DictionaryType:
            for (int i = 0; i < value.getDictionaryValue().size(); ++i)
                text += (i ? "," : "") + value.getDictionaryValue().keys()[i].string() + ":" +
                        nested(value.getDictionaryValue().values()[i]);
            // The loop has deleted the values but left their pointers in the dictionary, so they
            // must be dropped before anything else reads it.
            value.getDictionaryValue().clear();
            return "{" + text + "}";
        case Metadata::ArrayType:
            // The array is emptied before its elements are deleted, so it holds no dangling
            // pointers.
            for (Metadata* element : std::exchange(value.getArrayValue(), {}))
                text += (text.empty() ? "" : ",") + nested(element);
            return "[" + text + "]";
        default:
            return "null";
    }
}

// Begins with the document's size, creation date and metadata, then adds each page's metadata and
// content. Documents created at different times therefore differ in their text.
std::string describe(const Document& document) {
    std::string text = exactly(document.width(), document.height(), document.creationDate()) +
                       allMetadataOf(document);
    for (int index = 0; index < document.numberOfPages(); ++index) {
        const Page page = document.page(index);
        text += "\n" + allMetadataOf(page) + PageProbe(page).describe();
    }
    return text;
}

}  // namespace support
