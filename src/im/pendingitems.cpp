#include "im/pendingitems.h"

#include <set>

namespace kx {

nivu::List<InkItem> flowMarkers(const nivu::List<InkItem>& items) {
    nivu::List<InkItem> markers;
    for (const InkItem& item : items)
        if (item.is(InkItem::FlowMarker))
            markers.append(item);
    return markers;
}

int countWithoutFlowMarkers(const nivu::List<InkItem>& items) {
    return items.size() - flowMarkers(items).size();
}

nivu::List<InkItem> itemsWithout(const nivu::List<InkItem>& items,
                                 const nivu::List<InkItem>& others) {
    if (others.isEmpty())
        return items;
    std::multiset<InkItem> excluded(others.begin(), others.end());
    nivu::List<InkItem> left;
    for (const InkItem& item : items) {
        const auto found = excluded.find(item);
        if (found == excluded.end())
            left.append(item);
        else
            excluded.erase(found);
    }
    return left;
}

}  // namespace kx
