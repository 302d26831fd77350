#pragma once

#include "hwr/enginecalls.h"

/// The ways in which items and tags are looked up in the ink of a page.
namespace nivu {

using TagCursor = engineapi::Cursor<engineapi::InkTagIteratorInterface>;

/// An empty ink query.
engineapi::Object newInkQuery(_kxReference* engine, _kxReference* ink);
/// An empty selection.
engineapi::Object newSelection(_kxReference* engine, _kxReference* page);

/// The tag of that id, if it has the name; an empty name is any. A negative id names no tag.
TagCursor tagWithId(_kxReference* engine, _kxReference* ink, long id, const char* name = "");
/// The tags of that name that hold an item of the query; an empty name is any. None without a
/// query.
TagCursor tagsOver(_kxReference* engine, _kxReference* ink, _kxReference* query, const char* name);

/// A text that ends with a NUL as an argument of a call, good while the text lives.
inline _kxString terminatedText(const char* text) {
    return {const_cast<char*>(text), -1};
}

}  // namespace nivu
