#pragma once

#include <string>
#include <vector>

#include "document/inkqueries.h"
#include "document/page/pageprivate.h"
#include "document/storable/stroke.h"

namespace support {

/// The engine of documents.
_kxReference* documentEngine();

/// A straight stroke of evenly spaced points.
nivu::Stroke straightStroke(nivu::Point from, nivu::Point to, int pointCount = 2);

/// Makes the engine calls by which the tools write on a page and select on it, and by which it is
/// drawn, without a tool or a renderer.
class PageProbe : private nivu::PagePrivateAccessor, private nivu::IInkStorablePrivateAccessor {
public:
    /// An item as a draw meets it.
    struct Drawn {
        std::string layer, style;
        long id;
        engineapi::Object item, constraint;
    };

    /// One item of a rewrite. It learns its id.
    struct Written {
        const nivu::IInkStorable* storable;
        long id = -1;
        bool isMark = false;  ///< gets a "Constraint" tag and lies in a layer of its own
    };

    explicit PageProbe(const nivu::Page& page);

    nivu::PagePrivate& part() const { return *pagePrivate(page); }

    /// The next item gets a "pen" tag of its own, in this layer and under this style.
    void changePen(std::string layer = "Default", std::string style = "felt");
    /// Under a new "ItemID" tag unless the id names one with room. Gives the id, -1 when it fails.
    long write(const nivu::IInkStorable& storable, long id = -1, std::vector<int64_t> tags = {});
    long addTag(const char* name, _kxReference* metadata = nullptr);
    bool setLabel(long id, const nivu::String& label);
    nivu::String label(long id) const;

    bool startChangeSet();
    bool endChangeSet();
    /// Writes the items and then erases all that was there, as one step.
    void rewrite(std::vector<Written>& items);

    /// As a selector does it: `gesture` gets the selection and the query of the candidates, which
    /// are the layer's items or all. Gives the selection.
    template <class Gesture>
    engineapi::Object select(Gesture gesture, const char* layer = "") const {
        engineapi::Object selection = nivu::newSelection(engine, enginePage.get());
        const engineapi::Object candidates = queryOf(candidatesIn(layer));
        gesture(selection.get(), candidates.get());
        engineapi::call<&engineapi::SelectionInterface::combine>(engine, queryOf(selection).get(),
                                                                 candidates.get(), 0);
        return selection;
    }
    engineapi::Object selectAll() const { return candidatesIn(""); }
    engineapi::Object selectId(long id) const;
    engineapi::Object queryOf(const engineapi::Object& selection) const;
    bool erase(const engineapi::Object& selection);

    /// The ids of the selected items, in their order.
    std::vector<long> idsOf(const engineapi::Object& list) const;
    /// Of all items.
    std::vector<long> ids() const { return idsOf(ink); }
    /// Empty: of any name.
    std::vector<long> tagIds(const char* name = "") const;

    /// In the order of a draw.
    std::vector<Drawn> walk() const;
    /// All that can be read of ink and layout, floats exactly: the same text for the same page.
    std::string describe() const;

    const nivu::Page page;
    _kxReference* const engine = documentEngine();
    const engineapi::Object enginePage, ink, layout, history;

private:
    bool preparePen();
    engineapi::Object candidatesIn(const char* layer) const;
    std::string describe(const Drawn& drawn) const;

    std::string penLayer = "Default", penStyle = "felt";
    int64_t penTag = -1;
};

/// Metadata as a text. Deletes the values that are nested in it.
std::string consume(nivu::Metadata& value);
/// Size, dates, metadata and pages.
std::string describe(const nivu::Document& document);

}  // namespace support
