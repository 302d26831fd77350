#include "im/text/characterfault.h"

namespace kx {

const char* characterFault(const Segment& character) {
    bool hasCharBox = false;
    bool hasStroke = false;
    bool hasGuideBox = false;
    for (const InkItem& item : character.items()) {
        if (item.is(InkItem::CharBox)) {
            if (hasCharBox)
                return "Found a character segment composed of more than one boxed character item";
            hasCharBox = true;
        } else if (item.is(InkItem::Stroke)) {
            hasStroke = true;
        } else if (item.is(InkItem::GuideBox)) {
            if (hasGuideBox)
                return "Found a character segment composed of more than one guide box item";
            hasGuideBox = true;
        }
        if (hasCharBox && hasStroke)
            return "Found a character segment composed of a mixture of ink stroke and boxed "
                   "character items";
    }
    return nullptr;
}

}  // namespace kx
