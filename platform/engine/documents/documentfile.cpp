#include "documents/documentfile.h"

#include <bit>
#include <cstring>

#include "checksum.h"
#include "documents/arguments.h"

namespace kelantor {

namespace json = engineapi::json;

namespace {

static_assert(std::endian::native == std::endian::little, "values are copied as they lie");

constexpr std::string_view mark = "KELDOC\r\n";
constexpr uint32_t formatVersion = 1;
constexpr size_t headerSize = mark.size() + sizeof(uint32_t) + sizeof(uint64_t) + sizeof(uint32_t);

[[noreturn]] void refuse() {
    throw Failure{error::prematureEndOfData};
}

class Encoder {
public:
    template <class T>
    requires std::is_trivially_copyable_v<T>
    void plain(const T& value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }

    void document(const DocumentImage& image) {
        value(image.metadata);
        count(image.objects.size());
        for (const auto& [key, object] : image.objects) {
            text(key);
            text(*object);
        }
        count(image.pages.size());
        for (const DocumentImage::Page& page : image.pages) {
            value(page.metadata);
            ink(*page.content);
            settings(page.content->settings);
            count(page.content->layers.size());
            for (const Layer& each : page.content->layers)
                layer(each);
        }
    }

    std::string bytes;

private:
    void count(size_t number) {
        if (number > INT32_MAX)
            throw Failure{error::limitExceeded};
        plain(static_cast<uint32_t>(number));
    }

    void text(const std::string& text) {
        count(text.size());
        bytes += text;
    }

    /// Without their count.
    template <class T>
    void all(const std::vector<T>& values) {
        if (!values.empty())
            bytes.append(reinterpret_cast<const char*>(values.data()), values.size() * sizeof(T));
    }

    void value(const JsonValue& from) {
        plain(static_cast<uint8_t>(from.kind));
        switch (from.kind) {
            case json::string:
                return text(from.text);
            case json::number:
                return plain(from.number);
            case json::boolean:
                return plain(static_cast<uint8_t>(from.integer));
            case json::timestamp:
                return plain(from.integer);
            case json::object:
            case json::array:
                count(from.children.size());
                for (size_t i = 0; i < from.children.size(); ++i) {
                    if (from.kind == json::object)
                        text(from.keys[i]);
                    value(from.children[i]);
                }
        }
    }

    void ink(const PageImage& page) {
        count(page.tags.size());
        for (const auto& [tag, metadata] : page.tags) {
            plain(tag->id);
            text(tag->name);
            plain(uint8_t{metadata != nullptr});
            if (metadata)
                value(*metadata);
        }
        plain(page.nextTagId);
        count(page.entries.size());
        for (const EntryPointer& entry : page.entries) {
            item(*entry->item);
            count(entry->tags.size());
            for (const TagPointer& tag : entry->tags)
                plain(tag->id);
        }
    }

    void item(const Item& item) {
        plain(item.type());
        if (item.type() == type::stroke) {
            count(item.outline.size());
            all(item.outline);
            count(item.channels.size());
            for (const Channel& channel : item.channels) {
                text(channel.name);
                all(channel.values);
            }
        } else if (item.type() == type::glyph) {
            const auto& glyph = static_cast<const GlyphItem&>(item);
            text(glyph.text);
            plain(glyph.frame);
            text(glyph.unit);
        } else {
            const auto& primitive = static_cast<const Primitive&>(item);
            all(primitive.values);
            plain(primitive.decorations);
            text(primitive.unit);
        }
    }

    void settings(const LayoutSettings& settings) {
        plain(settings.extent);
        count(settings.penStyles.size());
        for (const auto& [key, pen] : settings.penStyles) {
            text(key);
            text(pen.brush);
            text(pen.smoothing);
            plain(pen.width);
            plain(pen.color);
        }
        count(settings.fontStyles.size());
        for (const auto& [key, font] : settings.fontStyles) {
            text(key);
            text(font.family);
            plain(font.weight);
            plain(font.size);
            plain(font.lineHeight);
            text(font.style);
            text(font.variant);
        }
    }

    void layer(const Layer& layer) {
        text(layer.name);
        plain(layer.color);
        count(layer.items.size());
        for (const auto& [place, item] : layer.items) {
            plain(item->type);
            if (item->isOfInk()) {
                plain(item->tagId);
                text(item->penStyle);
                text(item->fontStyle);
                continue;
            }
            text(item->name);
            plain(item->box);
            plain(uint8_t{item->mimeType.has_value()});
            if (item->mimeType)
                text(*item->mimeType);
        }
    }
};

/// Builds a document by the operations that callers use, which refuse what they would refuse them:
/// a tag or layer that stands twice, a tag that is missing, an id that can't grow.
class Decoder {
public:
    explicit Decoder(std::string_view bytes) : rest(bytes) {}

    template <class T>
    T plain() {
        T value;
        std::memcpy(&value, take(sizeof value).data(), sizeof value);
        return value;
    }

    void document(DocumentState& document) {
        document.metadata = metadata();
        for (size_t left = count(); left > 0; --left) {
            std::string key = text();
            add(document.objects, std::move(key), std::make_shared<const std::string>(text()));
        }
        for (size_t left = count(); left > 0; --left) {
            PageState& page = *document.pages.emplace_back(std::make_shared<PageState>());
            page.metadata = metadata();
            tags(page.content);
            items(page.content);
            settings(page.content.changeSettings());
            for (size_t layers = count(); layers > 0; --layers)
                layer(page.content);
        }
        if (!rest.empty())
            refuse();
    }

private:
    std::string_view take(size_t size) {
        if (size > rest.size())
            refuse();
        const std::string_view taken = rest.substr(0, size);
        rest.remove_prefix(size);
        return taken;
    }

    /// Whatever is counted has at least one byte.
    size_t count() {
        const size_t number = plain<uint32_t>();
        if (number > rest.size() || number > INT32_MAX)
            refuse();
        return number;
    }

    bool flag() {
        const uint8_t byte = plain<uint8_t>();
        if (byte > 1)
            refuse();
        return byte;
    }

    std::string text() { return storedText(take(count())); }

    template <class T>
    std::vector<T> all(size_t number) {
        const std::string_view bytes = take(number * sizeof(T));
        std::vector<T> values(number);
        std::copy(bytes.begin(), bytes.end(), reinterpret_cast<char*>(values.data()));
        return values;
    }

    template <class Map, class Value>
    static void add(Map& map, std::string key, Value value) {
        if (!map.emplace(std::move(key), std::move(value)).second)
            refuse();
    }

    JsonValue value(int depthLeft = maxJsonDepth) {
        JsonValue read = JsonValue::ofKind(plain<uint8_t>());
        switch (read.kind) {
            case json::null:
                break;
            case json::string:
                read.text = text();
                break;
            case json::number:
                read.number = plain<double>();
                break;
            case json::boolean:
                read.integer = flag();
                break;
            case json::timestamp:
                read.integer = plain<int64_t>();
                break;
            case json::object:
            case json::array:
                children(read, depthLeft);
                break;
            default:
                refuse();
        }
        return read;
    }

    void children(JsonValue& parent, int depthLeft) {
        if (depthLeft == 0)
            refuse();
        for (size_t left = count(); left > 0; --left) {
            if (parent.kind == json::array) {
                parent.children.push_back(value(depthLeft - 1));
                continue;
            }
            std::string key = text();
            if (parent.member(key))
                refuse();
            parent.put(std::move(key), value(depthLeft - 1));
        }
    }

    JsonValue metadata() {
        JsonValue read = value();
        if (read.kind != json::object)
            refuse();
        return read;
    }

    void tags(PageContent& content) {
        for (size_t left = count(); left > 0; --left) {
            content.setNextTagId(plain<int64_t>());
            std::string name = text();
            content.addTag(std::move(name),
                           flag() ? std::make_shared<const JsonValue>(value()) : nullptr);
        }
        content.setNextTagId(plain<int64_t>());
    }

    void items(PageContent& content) {
        Effects untold;
        for (size_t left = count(); left > 0; --left) {
            Ref<Item> read = item();
            content.apply(content.addition(std::move(read), all<int64_t>(count())), untold);
        }
    }

    Ref<Item> item() {
        const auto itemType = plain<int32_t>();
        switch (itemType) {
            case type::stroke: {
                Stroke points = all<Point>(count());
                std::vector<Channel> channels;
                for (size_t left = count(); left > 0; --left)
                    channels.push_back({text(), all<float>(points.size())});
                return make<Item>(itemType, std::move(points), std::move(channels));
            }
            case type::glyph: {
                std::string label = text();
                const auto frame = plain<GlyphItem::Frame>();
                return make<GlyphItem>(std::move(label), frame, text());
            }
            case type::arcPrimitive:
            case type::linePrimitive:
            case type::pointPrimitive: {
                std::vector<float> values = all<float>(Primitive::valueCount(itemType));
                const Primitive::Decorations decorations = {plain<uint32_t>(), plain<uint32_t>()};
                return make<Primitive>(itemType, std::move(values), decorations, text());
            }
        }
        refuse();
    }

    void settings(LayoutSettings& settings) {
        settings.extent = plain<_kxExtent>();
        for (size_t left = count(); left > 0; --left) {
            std::string key = text();
            add(settings.penStyles, std::move(key),
                PenStyle{text(), text(), plain<float>(), plain<uint32_t>()});
        }
        for (size_t left = count(); left > 0; --left) {
            std::string key = text();
            add(settings.fontStyles, std::move(key),
                FontStyle{text(), plain<float>(), plain<float>(), plain<float>(), text(), text()});
        }
    }

    void layer(PageContent& content) {
        const size_t index = content.layers().size();
        content.appendLayer(text());
        content.setLayerColor(index, plain<uint32_t>());
        Effects untold;
        for (size_t left = count(); left > 0; --left)
            content.apply(content.addition(index, layoutItem()), untold);
    }

    LayoutItem layoutItem() {
        LayoutItem item;
        item.type = plain<int64_t>();
        if (item.isOfInk()) {
            item.tagId = plain<int64_t>();
            item.penStyle = text();
            item.fontStyle = text();
            return item;
        }
        if (item.type != _kxLayoutItemData::imageItem &&
            item.type != _kxLayoutItemData::linePatternItem)
            refuse();
        item.name = text();
        item.box = plain<_kxRectangle>();
        if (flag())
            item.mimeType = text();
        return item;
    }

    std::string_view rest;
};

/// Fewer bytes at the end of the file.
std::string nextBytes(InputFile& file, size_t size) {
    std::string bytes(size, '\0');
    bytes.resize(file.read(bytes.data(), size));
    return bytes;
}

}  // namespace

std::string encodeDocument(const DocumentImage& image) {
    Encoder file;
    file.bytes.resize(headerSize);
    file.document(image);
    const std::string_view records = std::string_view(file.bytes).substr(headerSize);

    Encoder header;
    header.bytes = mark;
    header.plain(formatVersion);
    header.plain(uint64_t{records.size()});
    header.plain(crc32Of(records));
    file.bytes.replace(0, headerSize, header.bytes);
    return std::move(file.bytes);
}

bool isDocumentFile(InputFile& file) {
    const bool isMarked = nextBytes(file, mark.size()) == mark;
    file.rewind();
    return isMarked;
}

void decodeDocument(InputFile& file, DocumentState& document) {
    const std::string headerBytes = nextBytes(file, headerSize);
    Decoder header(std::string_view(headerBytes).substr(std::min(mark.size(), headerBytes.size())));
    if (header.plain<uint32_t>() != formatVersion)
        throw Failure{error::invalidVersion};
    const auto length = header.plain<uint64_t>();
    const auto checksum = header.plain<uint32_t>();
    if (length != file.size() - headerSize)
        refuse();
    const std::string records = nextBytes(file, length);
    if (crc32Of(records) != checksum)
        refuse();
    try {
        Decoder(records).document(document);
    } catch (const Failure&) {
        refuse();
    }
}

}  // namespace kelantor
