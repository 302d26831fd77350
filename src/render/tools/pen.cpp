/*
 * Grows a stroke in the pipeline and writes it, or other ink, to the page under tags. A stroke to
 * be stored goes from `storeStroke` through `write` to `addCurrentStroke`, which makes sure of a
 * "pen" tag and an "ItemID" tag before it adds the item. `penReady` links the calls: a new brush
 * or page clears it, and the next write then makes a fresh tag in `beginPen`. `openCommits` counts
 * the commits, so that they can move to another page or be ended on destruction.
 */
#include "render/tools/pen.h"

#include <algorithm>
#include <cmath>

#include "document/inkqueries.h"
#include "document/page/pageprivate.h"
#include "document/storable/glyph.h"
#include "document/storable/primitives.h"
#include "document/storable/stroke.h"
#include "render/renderlog.h"
#include "render/tools/toolprivate.h"

namespace nivu {

using namespace engineapi;

namespace {

constexpr PartLog log{Log::StrokeLoss, "Pen :"};
constexpr PartLog logError{Log::Pens, log.prefix};

constexpr long noTag = -1;
constexpr int32_t strokesOfFullItem = 2;
constexpr _kxFontStyle fontStyle = {"courier", 400, 12, 1.2f, "normal", "normal"};

bool areFinite(const std::vector<float>& values) {
    return std::all_of(values.begin(), values.end(), [](float v) { return std::isfinite(v); });
}

// Picks the numbers to test by the concrete type; one NaN or infinity among them makes the whole
// storable unfit. A type without a branch here passes, so new ink with coordinates needs its own.
bool isFinite(const IInkStorablePrivate& storable) {
    if (const auto* stroke = dynamic_cast<const StrokePrivate*>(&storable))
        return areFinite(stroke->resampler().points());
    if (const auto* primitive = dynamic_cast<const ArcPrimitivePrivate*>(&storable)) {
        const _kxArc& arc = primitive->record().arc;
        return areFinite({arc.center.x, arc.center.y, arc.majorRadius, arc.minorRadius,
                          arc.orientation, arc.startAngle, arc.sweepAngle});
    }
    if (const auto* primitive = dynamic_cast<const LinePrimitivePrivate*>(&storable)) {
        const _kxShapeLine& line = primitive->record().line;
        return areFinite({line.first.x, line.first.y, line.last.x, line.last.y});
    }
    if (const auto* primitive = dynamic_cast<const PointPrimitivePrivate*>(&storable))
        return areFinite({primitive->point().x(), primitive->point().y()});
    if (const auto* glyph = dynamic_cast<const GlyphPrivate*>(&storable)) {
        const Rect box = glyph->boundingBox();
        return areFinite({box.getX(), box.getY(), box.getWidth(), box.getHeight()});
    }
    return true;
}

class PenPrivate : public ToolPrivate, private IInkStorablePrivateAccessor {
public:
    // The brush is set in the body because it comes from `brushes`, a member that is built after
    // the base class.
    PenPrivate(Page* page, IToolListener* listener) : ToolPrivate(page, listener) {
        brush.setBrush(brushes.getBrushes().first());
    }

    ~PenPrivate() override { tellHistory<&HistoryInterface::endChangeSet>(page, openCommits); }

    NIVUTool type() const override { return NIVUTool::Pen; }

    void setPage(Page* newPage) override {
        // Opened before they are ended, so that they stay one step when it is the same page.
        tellHistory<&HistoryInterface::startChangeSet>(HeldPage(newPage), openCommits);
        // Must run before the base class replaces `page`. With two commits open, the new page got
        // two starts and the old one gets two ends; the count stays 2 for the `endCommit` calls to
        // come.
        tellHistory<&HistoryInterface::endChangeSet>(page, openCommits);
        ToolPrivate::setPage(newPage);
        penReady = false;
    }

    void setCurrentBrush(const Brush& preset) {
        brush.setBrush(preset);
        brushWasSet();
    }

    // Setting the brush empties the pipeline, so these points form a stroke of their own and do
    // not extend the one before.
    void takeStroke(const Path& points) {
        pipeline.setBrush(brush);
        for (const Point& point : points.points())
            addPoint({point.x(), point.y()});
    }

    void startCommit() {
        ++openCommits;
        tellHistory<&HistoryInterface::startChangeSet>(page, 1);
    }

    void endCommit() {
        // Without the floor, a surplus end would leave -1, the next start would make it 0, and
        // `setPage` would not carry that open commit over.
        openCommits = std::max(openCommits - 1, 0);
        tellHistory<&HistoryInterface::endChangeSet>(page, 1);
    }

    bool storeStroke(long& itemID, const std::vector<long>& tags, const String& layer) {
        pipeline.replay();
        const SharedPtr<Stroke> stroke = pipeline.takePreStorageResult();
        if (stroke->path().isEmpty()) {
            logError("Can't add ", stroke->type(), " without points");
            return false;
        }
        return write(*stroke, itemID, tags, layer);
    }

    bool write(const IInkStorable& storable, long& itemID, const std::vector<long>& tags,
               const String& layer) {
        const IInkStorablePrivate& values = *storablePrivate(storable);
        // Tested before anything is made, so that refused ink leaves no tag or style behind. The
        // width counts because it goes into the pen style.
        if (!std::isfinite(brush.width()) || !isFinite(values)) {
            logError("Can't add ", storable.type(), " with a number that is not finite");
            return false;
        }
        const Object item(engine, values.createEngineInkStroke(engine));
        if (!item) {
            logError.failure("Failed to create ", storable.type());
            return false;
        }
        if (!addCurrentStroke(item.get(), itemID, tags, layer)) {
            logError.failure("Can't add ", storable.type());
            return false;
        }
        return true;
    }

    Brushes brushes;

private:
    // The setters for width, colour and smoothing in the base class end here too. The layout ties
    // a "pen" tag to one style, so without this a red stroke written after a blue one would share
    // its tag and be tied to the blue style.
    void brushWasSet() override { penReady = false; }

    template <auto operation>
    void tellHistory(const HeldPage& owner, int times) const {
        for (int i = 0; i < times; ++i)
            if (const Object history = owner.historyManager())
                call<operation>(engine, history.get());
    }

    // The order limits what a failure leaves behind: ink and layout are loaded first, then the pen
    // is made ready, and only then is an "ItemID" tag made.
    bool addCurrentStroke(Reference item, long& itemID, const std::vector<long>& tags,
                          const String& layer) {
        if (!loadInk() || !loadLayout())
            return false;
        // The tag goes with its last stroke, by an undo or an erasure.
        if (!penReady || !call<&InkInterface::hasTag>(engine, ink.get(), &penTagID))
            penReady = beginPen(layer);
        if (!penReady)
            return false;

        // Three writes that start from -1 and reuse the variable go like this: the first makes
        // item A, the second finds one stroke there and joins it, the third finds two and gets a
        // new item B.
        if (!hasRoom(itemID))
            itemID = newTag("ItemID");
        if (itemID == noTag) {
            logError.failure("Failed to add empty tag for new ItemID");
            return false;
        }

        // Copied into 64-bit values because the engine is handed an array of `int64_t`, while
        // `long` has 32 bits on some platforms.
        std::vector<int64_t> allTags = {penTagID, itemID};
        allTags.insert(allTags.end(), tags.begin(), tags.end());
        if (!call<&InkInterface::addItem>(engine, ink.get(), item, allTags.data(),
                                          static_cast<int32_t>(allTags.size()))) {
            logError.failure("AddStroke with precedent pen : failed");
            return false;
        }
        log("  addStroke with precedent pen : success  ");
        return true;
    }

    /// Makes a "pen" tag, and ties it to the layer and to the styles of the brush.
    bool beginPen(const String& layerName) {
        penTagID = newTag("pen");
        if (penTagID == noTag) {
            logError.failure("Failed to add empty tag for new Pen");
            return false;
        }
        log("  ...create new ink tag id", penTagID);

        // Both strings are kept in locals because `penStyle` and `layoutItem` hold only pointers
        // into them, which must last through the engine calls.
        const String key = brush.getHash();
        const String description = brush.brush().getBrushDescription();
        const _kxPenStyle penStyle = {description.c_str(),
                                      ParameterizedBrush::c_strSmoothing(brush.smoothing()),
                                      brush.width(), brush.color().packed()};
        addStyleUnlessKnown<&LayoutInterface::penStyle, &LayoutInterface::addPenStyle>(
            key, penStyle, "New pen (", "Pen id already used (");
        addStyleUnlessKnown<&LayoutInterface::fontStyle, &LayoutInterface::addFontStyle>(
            key, fontStyle, "New font (", "Font id already used (");

        // The layer name is used only here, so later writes under the same tag stay in this layer
        // whatever name they pass.
        const Object layer(engine,
                           PagePrivate::getOrCreateLayer(engine, layout.get(), layerName.c_str()));
        _kxLayoutItemData layoutItem = {};
        layoutItem.type = _kxLayoutItemData::inkItem;
        // The key stands here twice because the pen style and the font style were both looked up
        // or added under it above.
        layoutItem.ink = {penTagID, key.c_str(), key.c_str()};
        if (!call<&LayerIteratorInterface::appendItem>(engine, layer.get(), &layoutItem)) {
            logError.failure("Failed to append item to layout");
            return false;
        }
        return true;
    }

    // `find` and `add` must be a pair for the same kind of style. Going from brush A to B and back
    // makes three "pen" tags but, with equal keys for A, only two pen styles. A refused add is
    // logged, and `beginPen` goes on.
    template <auto find, auto add, class Style>
    void addStyleUnlessKnown(const String& key, const Style& style, const char* addedText,
                             const char* refusedText) {
        const _kxString name = terminatedText(key.c_str());
        const Object known(engine, call<find>(engine, layout.get(), nullptr, &name));
        if (call<&ValueInterface::kind>(engine, known.get()) != ValueInterface::noValue)
            return;
        if (call<add>(engine, layout.get(), nullptr, &name, &style))
            log(addedText, key, ") for current brush has been set with success");
        else
            log(refusedText, key, "), keep the same");
    }

    /// Whether there is such an item, and it takes another stroke.
    bool hasRoom(long itemID) const {
        const TagCursor tag = tagWithId(engine, ink.get(), itemID, "ItemID");
        if (!tag.isValid())
            return false;
        const Object strokes(engine, call<&InkTagIteratorInterface::items>(engine, tag.get()));
        const int32_t count = call<&StrokeListInterface::count>(engine, strokes.get());
        log(" Stroke count over this interval  ", count);
        return count != strokesOfFullItem;
    }

    long newTag(const char* name) {
        const _kxString text = terminatedText(name);
        return call<&InkInterface::addTag>(engine, ink.get(), nullptr, &text, nullptr, nullptr);
    }

    int openCommits = 0;
    int64_t penTagID = noTag;
    bool penReady = false;  ///< the "pen" tag was made for this brush and page
};

}  // namespace

Pen::Pen(Page* page, IToolListener* listener)
    : ToolHandle(std::make_shared<PenPrivate>(page, listener)) {}

const Brushes& Pen::brushes() const {
    return as<PenPrivate>().brushes;
}

void Pen::addBrush(const Brush& brush) {
    as<PenPrivate>().brushes.addBrush(brush);
}

const ParameterizedBrush& Pen::currentBrush() const {
    return as<PenPrivate>().currentBrush();
}

void Pen::setCurrentBrush(int index) {
    const List<Brush> offered = brushes().getBrushes();
    if (index >= 0 && index < offered.size())
        setCurrentBrush(offered[index]);
}

void Pen::setCurrentBrush(const Brush& brush) {
    as<PenPrivate>().setCurrentBrush(brush);
}

void Pen::startCommit() {
    as<PenPrivate>().startCommit();
}

void Pen::endCommit() {
    as<PenPrivate>().endCommit();
}

void Pen::takeStroke(const Path& points) {
    as<PenPrivate>().takeStroke(points);
}

void Pen::penUp(const pt3& point) {
    long itemID = noTag;
    penUp(point, itemID, false, {}, "Default");
}

void Pen::penUp(const pt3& point, long& itemID, bool store, std::vector<long> tags, String layer) {
    // Named with its class because a plain `penUp(point)` would call the overload above, which
    // calls this one, without end.
    ToolHandle::penUp(point);
    // A write that fails late may already have put the id of a new tag in `itemID`, so it is set
    // back to -1.
    if (store && !as<PenPrivate>().storeStroke(itemID, tags, layer))
        itemID = noTag;
}

bool Pen::write(const IInkStorable& storable, long& itemID, std::vector<long> tags, String layer) {
    return as<PenPrivate>().write(storable, itemID, tags, layer);
}

}  // namespace nivu
