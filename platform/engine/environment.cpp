#include "environment.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "core/unicodedatabase.h"
#include "module.h"

namespace engineapi {

struct EnvironmentType {};
struct EnvironmentCharset {};
struct EnvironmentObject {
    std::string content;
    TextData data = {"", 0};
};

}  // namespace engineapi

namespace kelantor {

namespace {

using engineapi::Environment;
using engineapi::EnvironmentCharset;
using engineapi::EnvironmentObject;
using engineapi::EnvironmentType;

EnvironmentType textType;
EnvironmentCharset utf8;

// Characters

using namespace engineapi::graphemebreak;

template <class Value>
struct CharacterRange {
    uint32_t first, last;
    Value value;
};

/// The value of the range that holds the code point, or 0.
template <class Value, size_t count>
Value valueOf(const CharacterRange<Value> (&ranges)[count], uint32_t codePoint) {
    const auto* range =
        std::ranges::lower_bound(ranges, codePoint, {}, &CharacterRange<Value>::last);
    return range != std::end(ranges) && range->first <= codePoint ? range->value : Value{0};
}

/// Without the syllables of Hangul and the nonspacing marks.
constexpr CharacterRange<uint32_t> breakBits[] = {
    {0x0, 0x9, Control},         {0xA, 0xA, LF},
    {0xB, 0xC, Control},         {0xD, 0xD, CR},
    {0xE, 0x1F, Control},        {0x7F, 0x9F, Control},
    {0xAD, 0xAD, Control},       {0x61C, 0x61C, Control},
    {0x9BE, 0x9BE, Extend},      {0x9D7, 0x9D7, Extend},
    {0xB3E, 0xB3E, Extend},      {0xB57, 0xB57, Extend},
    {0xBBE, 0xBBE, Extend},      {0xBD7, 0xBD7, Extend},
    {0xCBF, 0xCBF, Extend},      {0xCC2, 0xCC2, Extend},
    {0xCC6, 0xCC6, Extend},      {0xCD5, 0xCD6, Extend},
    {0xD3E, 0xD3E, Extend},      {0xD57, 0xD57, Extend},
    {0xDCF, 0xDCF, Extend},      {0xDDF, 0xDDF, Extend},
    {0x1100, 0x115F, L},         {0x1160, 0x11A7, V},
    {0x11A8, 0x11FF, T},         {0x180E, 0x180E, Control},
    {0x1B35, 0x1B35, Extend},    {0x200B, 0x200B, Control},
    {0x200C, 0x200C, Extend},    {0x200E, 0x200F, Control},
    {0x2028, 0x202E, Control},   {0x2060, 0x206F, Control},
    {0x302E, 0x302F, Extend},    {0xA960, 0xA97C, L},
    {0xD7B0, 0xD7C6, V},         {0xD7CB, 0xD7FB, T},
    {0xFEFF, 0xFEFF, Control},   {0xFF9E, 0xFF9F, Extend},
    {0xFFF0, 0xFFFB, Control},   {0x1F3FB, 0x1F3FF, Extend},
    {0xE0000, 0xE001F, Control}, {0xE0020, 0xE007F, Extend},
    {0xE0080, 0xE00FF, Control}, {0xE01F0, 0xE0FFF, Control},
};

/// Only the scripts whose consonants a virama joins.
constexpr CharacterRange<int32_t> scripts[] = {
    {0x900, 0x950, 15}, {0x955, 0x963, 15}, {0x966, 0x97F, 15},
    {0x980, 0x9FE, 21}, {0xC00, 0xC7F, 53},
};

int32_t combiningClass(uint32_t codePoint) {
    // The blocks of the scripts of India follow one plan.
    const bool isVirama = codePoint >= 0x94D && codePoint <= 0xD4D && codePoint % 0x80 == 0x4D;
    return isVirama ? 9 : 0;
}

uint32_t graphemeBreakBits(uint32_t codePoint) {
    if (codePoint >= 0xAC00 && codePoint <= 0xD7A3)
        return (codePoint - 0xAC00) % 28 == 0 ? LV : LVT;
    if (const uint32_t bits = valueOf(breakBits, codePoint))
        return bits;
    using Database = bidi::UnicodeDatabase;
    const int range = Database::bidiClassIndex(codePoint);
    return Database::bidiClassesDb[range].bidiClass == bidi::NSM ? uint32_t{Extend} : 0;
}

int32_t script(uint32_t codePoint) {
    return valueOf(scripts, codePoint);
}

constexpr engineapi::CharacterInterface characterInterface = {
    .combiningClass = combiningClass,
    .graphemeBreakBits = graphemeBreakBits,
    .script = script,
};

// Texts

uint32_t decodeNext(Environment*, const engineapi::TextData* text,
                    engineapi::TextPosition* position) {
    if (position->offset >= text->byteLength)
        return 0;
    size_t offset = position->offset;
    const char32_t character = nextCodePoint({text->bytes, text->byteLength}, offset);
    position->offset = static_cast<uint32_t>(offset);
    return character;
}

constexpr engineapi::TextDecoder decoder = {.next = decodeNext};

void setContent(Environment*, EnvironmentObject* text,
                const engineapi::EnvironmentTextRecord* content, EnvironmentCharset* charset) {
    if (!text || !content || !charset)
        return;
    text->content.assign(content->bytes, content->byteCount);
    text->data = {text->content.data(), content->byteCount};
}

void prepare(Environment* environment, EnvironmentObject* text) {
    constexpr engineapi::EnvironmentTextRecord empty = {"", 0, 0};
    setContent(environment, text, &empty, &utf8);
}

engineapi::ClusterIterator clusters(Environment*, EnvironmentObject* text) {
    static constexpr engineapi::TextData empty = {"", 0};
    engineapi::ClusterIterator iterator = {};
    iterator.text = text ? &text->data : &empty;
    iterator.decoder = &decoder;
    iterator.lookaheadBits = ~0u;
    return iterator;
}

constexpr engineapi::EnvironmentTextInterface textInterface = {
    .prepare = prepare,
    .setContent = setContent,
    .clusters = clusters,
};

constexpr engineapi::EnvironmentCharsetInterface charsetInterface = {
    .charset =
        [](Environment*, const char* name) {
            return name && strcmp(name, "UTF-8") == 0 ? &utf8 : nullptr;
        },
};

// The environment itself

const void* interfaceOf(Environment*, int32_t number) {
    switch (number) {
        case engineapi::EnvironmentTextInterface::number:
            return &textInterface;
        case engineapi::EnvironmentCharsetInterface::number:
            return &charsetInterface;
        case engineapi::CharacterInterface::number:
            return &characterInterface;
    }
    return nullptr;
}

constexpr engineapi::EnvironmentFunctions functions = {
    .type =
        [](Environment*, int32_t number) {
            return number == engineapi::environmentText ? &textType : nullptr;
        },
    .interface = interfaceOf,
    .createObject =
        [](Environment*, EnvironmentType* type) {
            return type ? new (std::nothrow) EnvironmentObject : nullptr;
        },
    .releaseObject = [](Environment*, EnvironmentObject* object) { delete object; },
};

constexpr engineapi::EnvironmentCore core = {&functions};
constinit Environment environment = {{}, &core};

}  // namespace

const engineapi::EngineRecord& environmentRecord() {
    static constexpr engineapi::EngineRecord record = {{}, &environment};
    return record;
}

}  // namespace kelantor
