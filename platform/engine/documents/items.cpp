/*
 * Builds the items that ink consists of and gives callers access to their points and values. A
 * stroke comes from a chain: a StrokeFormat collects channel names, its BuilderInitializer carries
 * them to a StrokeBuilder, and that turns the points added between start and finish into an Item.
 * Arcs, lines, points and glyphs are made in one step from an initializer record, and each works
 * out an outline so that it can be read like a stroke. The tables at the end tie type numbers to
 * creators and classes to their interfaces.
 */
#include "documents/items.h"

#include <cstring>

#include "documents/arguments.h"
#include "module.h"
#include "text/textinput.h"

namespace kelantor {

namespace {

constexpr int arcPieces = 64;

// Points with a NaN or infinite coordinate are passed over, as one of them could spoil the whole
// box. Without a finite point the box stays as it is constructed by default.
Box finiteBoundsOf(const Stroke& points) {
    Box box;
    for (const Point point : points)
        if (isFinite(point))
            box = {std::min(box.left, point.x), std::min(box.top, point.y),
                   std::max(box.right, point.x), std::max(box.bottom, point.y)};
    return box;
}

/// Its angles are directions from the centre, in the ellipse's own frame.
Stroke outlineOf(const _kxArc& arc) {
    Stroke outline;
    // The loop includes both ends, so 64 pieces give 65 points; piece 0 lies at the start angle
    // and piece 64 at the start plus the whole sweep.
    for (int piece = 0; piece <= arcPieces; ++piece) {
        const double angle = arc.startAngle + double{arc.sweepAngle} * piece / arcPieces;
        // This is the polar form of an ellipse about its centre. With radii 4 and 2, angle 0 gives
        // the divisor 2 and the radius 8 / 2 = 4; a quarter turn gives the divisor 4 and the
        // radius 2. The orientation is added only afterwards, when the point is placed.
        const double divisor =
            std::hypot(arc.minorRadius * std::cos(angle), arc.majorRadius * std::sin(angle));
        // The divisor is zero when both radii are, or when the minor one is and the angle is
        // exactly 0. The centre is then used instead of 0 / 0, which is no number.
        const double radius =
            divisor == 0 ? 0 : double{arc.majorRadius} * arc.minorRadius / divisor;
        outline.push_back(
            {static_cast<float>(arc.center.x + radius * std::cos(angle + arc.orientation)),
             static_cast<float>(arc.center.y + radius * std::sin(angle + arc.orientation))});
    }
    return outline;
}

// Reads the floats in the order in which floatsOf copied them from the record, so the indexes here
// depend on the field order of the records. A type that is neither arc nor line is taken for a
// point.
Stroke outlineOf(int32_t type, const std::vector<float>& v) {
    if (type == type::arcPrimitive)
        return outlineOf(_kxArc{{v[0], v[1]}, v[2], v[3], v[4], v[5], v[6]});
    if (type == type::linePrimitive)
        return {{v[0], v[1]}, {v[2], v[3]}};
    return {{v[0], v[1]}};
}

// Goes round the four corners and back to the first, which closes the outline. Corner (0, 0),
// across (10, 0) and down (0, 5) give (0, 0), (10, 0), (10, 5), (0, 5), (0, 0).
Stroke outlineOf(const GlyphItem::Frame& frame) {
    const auto sum = [](Point a, Point b) { return Point{a.x + b.x, a.y + b.y}; };
    const Point second = sum(frame.corner, frame.across);
    return {frame.corner, second, sum(second, frame.down), sum(frame.corner, frame.down),
            frame.corner};
}

// Only for records that consist of floats alone, as the bytes are copied unchanged and any other
// field would be read back as a float.
template <class Record>
std::vector<float> floatsOf(const Record& record) {
    std::vector<float> values(sizeof record / sizeof(float));
    std::memcpy(values.data(), &record, sizeof record);
    return values;
}

Ref<Object> createArc(const void* initializer, size_t size) {
    const auto& arc = valueOf<_kxArcInitializer>(initializer, size);
    return make<Primitive>(type::arcPrimitive, floatsOf(arc.arc),
                           Primitive::Decorations{arc.firstDecoration, arc.lastDecoration},
                           storedText(arc.charset, &arc.unit));
}

Ref<Object> createLine(const void* initializer, size_t size) {
    const auto& line = valueOf<_kxLineInitializer>(initializer, size);
    return make<Primitive>(type::linePrimitive, floatsOf(line.line),
                           Primitive::Decorations{line.firstDecoration, line.lastDecoration},
                           storedText(line.charset, &line.unit));
}

Ref<Object> createPoint(const void* initializer, size_t size) {
    const auto& point = valueOf<_kxPointInitializer>(initializer, size);
    return make<Primitive>(type::pointPrimitive, floatsOf(point.point), Primitive::Decorations{},
                           storedText(point.charset, &point.unit));
}

Ref<Object> createGlyph(const void* initializer, size_t size) {
    const auto& glyph = valueOf<_kxGlyphInitializer>(initializer, size);
    // Of all the candidates only the first label becomes the text of the glyph, so an empty list
    // cannot make one.
    const auto& labels = objectOf<LabeledCandidates>(glyph.label).labels();
    if (labels.empty())
        throw Failure{error::noSuchElement};
    return make<GlyphItem>(storedText(labels.front().label),
                           GlyphItem::Frame{glyph.corner, glyph.across, glyph.down},
                           storedText(glyph.charset, &glyph.unit));
}

class BuilderInitializer : public Object {
public:
    explicit BuilderInitializer(std::vector<std::string> names)
        : Object(type::builderInitializer), names(std::move(names)) {}

    const std::vector<std::string> names;  ///< of all channels
};

class StrokeFormat : public Object {
public:
    StrokeFormat() : Object(type::strokeFormat) {}

    void addChannel(Reference charset, const _kxString* name) {
        names.push_back(storedText(charset, name));
    }

    // The first two channels serve as x and y whatever their names are, so a format with fewer is
    // refused. This also means that a builder never has zero names, by which finish divides.
    Ref<Object> builderInitializer() const {
        if (names.size() < coordinateChannels)
            throw Failure{error::invalidState};
        return make<BuilderInitializer>(names);
    }

private:
    std::vector<std::string> names;
};

class StrokeBuilder : public Object {
public:
    explicit StrokeBuilder(const _kxObjectInitializer& initializer)
        : Object(type::strokeBuilder),
          names(objectOf<BuilderInitializer>(initializer.object).names) {}

    // Also drops the points of a stroke that was begun but not finished.
    void start() {
        values.clear();
        isStarted = true;
    }

    /// Values beyond the last channel are left out.
    void addPoint(const float* point, int32_t count) {
        checkStarted();
        // With three channels a count of 2 fails, while a count of 5 is accepted and its first
        // three values are kept. The cast keeps the comparison signed; a negative count would
        // otherwise turn into a huge one and pass.
        if (count < static_cast<int64_t>(names.size()))
            throw Failure{error::invalidSize};
        values.insert(values.end(), &required(point), point + names.size());
    }

    Ref<Object> finish() {
        checkStarted();
        // Another start is needed before more points or a second finish; it is start that clears
        // the values.
        isStarted = false;
        // Splits the flat values into points and channels. For three names, the values 1, 2, 0.5,
        // 3, 4, 0.7 become the points (1, 2) and (3, 4) and one channel with 0.5 and 0.7.
        Stroke points(values.size() / names.size());
        for (size_t i = 0; i < points.size(); ++i)
            points[i] = {values[i * names.size()], values[i * names.size() + 1]};
        std::vector<Channel> channels;
        for (size_t index = coordinateChannels; index < names.size(); ++index) {
            channels.push_back({names[index], std::vector<float>(points.size())});
            for (size_t i = 0; i < points.size(); ++i)
                channels.back().values[i] = values[i * names.size() + index];
        }
        return make<Item>(type::stroke, std::move(points), std::move(channels));
    }

private:
    void checkStarted() const {
        if (!isStarted)
            throw Failure{error::invalidState};
    }

    const std::vector<std::string> names;
    std::vector<float> values;  ///< point after point
    bool isStarted = false;
};

}  // namespace

// The bounds come from the member outline, because the parameter of that name has been moved from
// by then. This needs outline to be declared before bounds in the class.
Item::Item(int32_t type, Stroke outline, std::vector<Channel> channels)
    : Object(type),
      outline(std::move(outline)),
      channels(std::move(channels)),
      bounds(finiteBoundsOf(this->outline)) {}

void Item::copyPoints(int32_t first, int32_t count, Point* points) const {
    checkRange(first, count);
    std::copy_n(outline.begin() + first, count, &required(points));
}

const float* Item::channel(int32_t index) const {
    // Callers count the coordinates as channels 0 and 1, so index 2 is the first entry here.
    // Subtracting in 64 bits keeps the lowest int32_t from overflowing.
    return channels[checkedIndex(index - int64_t{coordinateChannels}, channels.size())]
        .values.data();
}

void Item::copyChannel(int32_t index, int32_t first, int32_t count, float* values,
                       int32_t stride) const {
    checkRange(first, count);
    const float* source = channel(index) + first;
    auto* target = reinterpret_cast<char*>(&required(values));
    // The stride counts bytes, not floats, so that values can go straight into an array of larger
    // records: with a stride of 12, value 3 lands at byte 36. Copying bytes also allows a target
    // that is not aligned for a float.
    for (ptrdiff_t i = 0; i < count; ++i)
        std::memcpy(target + i * stride, source + i, sizeof(float));
}

void Item::checkRange(int32_t first, int32_t count) const {
    // Subtracts instead of adding first and count, whose sum could overflow. Of 10 points, first 8
    // allows a count of 2 but not 3, and first 10 allows only 0.
    if (first < 0 || count < 0 || count > pointCount() - first)
        throw Failure{error::indexOutOfBounds};
}

size_t Primitive::valueCount(int32_t type) {
    const size_t size = type == type::arcPrimitive    ? sizeof(_kxArc)
                        : type == type::linePrimitive ? sizeof(_kxShapeLine)
                                                      : sizeof(_kxPoint);
    return size / sizeof(float);
}

// The base class is built first, so outlineOf still sees the values before they are moved into the
// member.
Primitive::Primitive(int32_t type, std::vector<float> values, Decorations decorations,
                     std::string unit)
    : Item(type, outlineOf(type, values)),
      values(std::move(values)),
      decorations(decorations),
      unit(std::move(unit)) {}

void Primitive::data(void* data, size_t size) const {
    // The size must match the record exactly, a larger buffer is refused too.
    if (!data || size != values.size() * sizeof(float))
        throw Failure{error::invalidUserBuffer};
    std::memcpy(data, values.data(), size);
}

GlyphItem::GlyphItem(std::string text, const Frame& frame, std::string unit)
    : Item(type::glyph, outlineOf(frame)),
      text(std::move(text)),
      frame(frame),
      unit(std::move(unit)) {}

// Gives only across.x and down.y, which describe the frame fully when across is horizontal and
// down is vertical.
void GlyphItem::box(_kxRectangle* box) const {
    required(box) = {frame.corner.x, frame.corner.y, frame.across.x, frame.down.y};
}

namespace {

// There is no entry for the builder initializer, as it comes only from a StrokeFormat that has
// checked its channels.
constexpr TypeEntry types[] = {
    {.number = type::strokeFormat, .create = create<StrokeFormat>},
    {.number = type::strokeBuilder, .createFrom = createFrom<StrokeBuilder, _kxObjectInitializer>},
    {.number = type::glyph, .createFrom = createGlyph},
    {.number = type::arcPrimitive, .createFrom = createArc},
    {.number = type::linePrimitive, .createFrom = createLine},
    {.number = type::pointPrimitive, .createFrom = createPoint},
};

constexpr engineapi::StrokeFormatInterface formatInterface = {
    .addChannel = operation<&StrokeFormat::addChannel>,
    .builderInitializer = operation<&StrokeFormat::builderInitializer>,
};

constexpr engineapi::StrokeBuilderInterface builderInterface = {
    .start = operation<&StrokeBuilder::start>,
    .addPoint = operation<&StrokeBuilder::addPoint>,
    .finish = operation<&StrokeBuilder::finish>,
};

constexpr engineapi::StrokeInterface strokeInterface = {
    .pointCount = operation<&Item::pointCount, -1>,
    .isInPlace = operation<&Item::isInPlace>,
    .points = operation<&Item::points>,
    .copyPoints = operation<&Item::copyPoints>,
    .channel = operation<&Item::channel>,
    .copyChannel = operation<&Item::copyChannel>,
};

constexpr engineapi::PrimitiveInterface primitiveInterface = {
    .data = operation<&Primitive::data>,
    .firstDecoration = operation<&Primitive::firstDecoration>,
    .lastDecoration = operation<&Primitive::lastDecoration>,
};

constexpr engineapi::GlyphInterface glyphInterface = {
    .label = operation<&GlyphItem::label>,
    .box = operation<&GlyphItem::box>,
};

constexpr InterfaceEntry interfaces[] = {
    interfaceOf<StrokeFormat>(formatInterface), interfaceOf<StrokeBuilder>(builderInterface),
    interfaceOf<Item>(strokeInterface),         interfaceOf<Primitive>(primitiveInterface),
    interfaceOf<GlyphItem>(glyphInterface),
};

}  // namespace

// A const at namespace scope is private to its source file unless it has been declared extern, so
// this declaration is what lets other files link to the module.
extern const Module itemModule;
const Module itemModule = {types, interfaces};

}  // namespace kelantor
