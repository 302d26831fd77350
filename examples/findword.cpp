// Two written lines are indexed, and a word is found in their ink.

#include <iostream>

#include "search/inksearch.h"
#include "support/inkbuilders.h"
#include "support/memory.h"

namespace {

/// Is told of the hits, on the ink search's own thread, before `search` returns.
class Finder : public kx::InkSearchListener {
public:
    void searchCallBack(nivu::List<kx::SearchResult>& results) override { hits = results; }

    nivu::List<kx::SearchResult> hits;
};

}  // namespace

int main() {
    const kx::InkField page = kx::InkField::fromItemList(
        support::strokes(support::Writer().write("blue ink on paper\nmore ink")));
    std::cout << "Written: \"blue ink on paper\", and below it \"more ink\"\n";

    kx::InputMethodConfig config;
    config.addResourceDir(ENGINE_RESOURCES);
    config.addResource("en_US-ak-cur.res");
    Finder finder;
    kx::InkSearch search;
    search.setListener(&finder);
    search.setConfig(config);

    support::Memory index;  // an application keeps these bytes with its page
    search.buildIndex(page, support::Memory::write, &index, 0);
    search.search(page, "ink", support::Memory::read, &index);

    for (const kx::SearchResult& hit : finder.hits) {
        const kx::InkRange ink = hit.getInputRange();
        std::cout << "Found \"" << hit.getLabel().string() << "\": " << ink.rangeCount()
                  << " strokes at " << ink.boundingRect() << "\n";
    }
    return finder.hits.size() == 2 ? 0 : 1;
}
