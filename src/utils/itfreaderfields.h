#pragma once

#include <map>
#include <string>
#include <vector>

#include "utils/itfreaderlines.h"

namespace kx {

/// What an ink test file holds. The strokes are held once, whichever fields they belong to.
struct ItfContents {
    struct Field {
        /// Without strokes. Built on request: a tree is a thousand times the size of its text.
        InkField build(std::int64_t timeShiftMs) const;

        nivu::List<InkItem> items;  ///< guide boxes and typed text
        nivu::String label;
        InkLayout layout;
        bool hasInklessSpaces = false;
        InputMethodConfig config;
        std::vector<nivu::Rect> activeBoxes;
    };

    ItfReadError error;
    nivu::List<InkItem> strokes;
    nivu::List<nivu::String> names;
    // The first of each name.
    std::map<std::string, Field> fields;
    std::map<std::string, nivu::String> comments;
};

/// Reads the lines up to their end or their first error. Each field looks for its resources in
/// `directory` last.
ItfContents readItfContents(ItfLines& lines, const nivu::String& directory);

}  // namespace kx
