/*
 * Lets callers recognise shapes through engine objects and the tables of operations at the end.
 * Strokes gather in a document; running the recognizer on it passes them to findShapes and turns
 * each shape found into a segment, which owns its ink and one candidate, which owns a label, a
 * score and the lines or arcs. These result objects are built in one go when the shapes are set,
 * and later calls just hand them out. A document has no segments until a run has filled it, and
 * the recognizer needs shape knowledge for that.
 */
#include "module.h"
#include "shape/drawing.h"
#include "strokeinput.h"

/// Recognising shapes.
namespace kelantor {

namespace {

// A label as an object of its own, because a candidate hands out its label as a reference like its
// primitives.
class ShapeString : public Object {
public:
    explicit ShapeString(std::string text) : Object(type::string), content(std::move(text)) {}

    void text(Reference charset, _kxString* text) const { giveText(charset, text, content); }

private:
    const std::string content;
};

/// A line or an arc, as the record that callers get.
template <class Record>
class Primitive : public Object {
public:
    Primitive(int32_t type, const Record& record) : Object(type), record(record) {}

    // Taking sizeof does not evaluate its operand, so the caller's pointer is first used inside
    // giveValue.
    void data(Record* data) const { giveValue(data, sizeof *data, record); }

private:
    const Record record;
};

// Picks the type by the decorations: 0 and 0 give a plain shapeLine, while 0 and 1 give a
// decoratedShapeLine with the larger record. Callers must therefore look at the type of a
// primitive before they choose an interface for its data.
Ref<Object> primitiveOf(const _kxDecoratedShapeLine& line) {
    if (line.firstDecoration == 0 && line.lastDecoration == 0)
        return make<Primitive<_kxShapeLine>>(type::shapeLine, line.line);
    return make<Primitive<_kxDecoratedShapeLine>>(type::decoratedShapeLine, line);
}

// The same choice for arcs. It must stay an overload of the function above, since the visitor in
// ShapeCandidate tells lines from arcs by overload alone.
Ref<Object> primitiveOf(const _kxDecoratedShapeArc& arc) {
    if (arc.firstDecoration == 0 && arc.lastDecoration == 0)
        return make<Primitive<_kxShapeArc>>(type::shapeArc, arc.arc);
    return make<Primitive<_kxDecoratedShapeArc>>(type::decoratedShapeArc, arc);
}

// Gives a reference into the list, const when the list is; it holds until the list changes.
template <class List>
auto& elementAt(List& list, int32_t index) {
    // With three elements, 0 to 2 pass, while -1 and 3 throw. An empty list refuses every index.
    if (index < 0 || static_cast<size_t>(index) >= list.size())
        throw Failure{error::indexOutOfBounds};
    return list[index];
}

class ShapeCandidate : public Object {
public:
    explicit ShapeCandidate(const ShapeReading& reading)
        : Object(type::shapeCandidate),
          shapeLabel(make<ShapeString>(reading.label)),
          score(reading.score) {
        // The order of the reading is kept, so an index here means the same primitive as in the
        // reading.
        for (const ShapePrimitive& primitive : reading.primitives)
            primitives.push_back(
                std::visit([](const auto& record) { return primitiveOf(record); }, primitive));
    }

    Ref<Object> label() const { return shapeLabel; }
    // Both scores are the same number, as a reading carries just one.
    float resemblanceScore() const { return score; }
    float recognitionScore() const { return score; }
    int32_t primitiveCount() const { return static_cast<int32_t>(primitives.size()); }
    Ref<Object> primitive(int32_t index) const { return elementAt(primitives, index); }

private:
    // Made once in the constructor, so repeated calls of label() give the same object.
    const Ref<Object> shapeLabel;
    const float score;
    std::vector<Ref<Object>> primitives;
};

/// A shape with the ink that it is made of and its only reading.
class ShapeSegment : public Object {
public:
    // The ink is taken over by moving, while the reading is needed only during construction.
    ShapeSegment(std::vector<_kxShapeInk> ink, const ShapeReading& reading)
        : Object(type::shapeSegment), allInk(std::move(ink)), only(make<ShapeCandidate>(reading)) {}

    int32_t inkCount() const { return static_cast<int32_t>(allInk.size()); }
    void ink(int32_t index, _kxShapeInk* ink) const {
        // The index is checked before giveValue is entered, so a bad one leaves the caller's
        // record untouched.
        giveValue(ink, sizeof *ink, elementAt(allInk, index));
    }
    int32_t candidateCount() const { return 1; }
    // Must agree with candidateCount: 0 is the one valid index.
    Ref<Object> candidate(int32_t index) const {
        if (index != 0)
            throw Failure{error::indexOutOfBounds};
        return only;
    }

private:
    const std::vector<_kxShapeInk> allInk;
    const Ref<Object> only;
};

/// The strokes of a drawing, and its shapes once they were recognised.
class ShapeDocument : public StrokeInput {
public:
    ShapeDocument() : StrokeInput(type::shapeDocument) {}

    // Replaces all segments; an empty list just removes them. The stroke numbers in the shapes
    // index the strokes of this very document, so they must have been found in its present
    // strokes.
    void setShapes(const std::vector<DrawnShape>& shapes);

    int32_t segmentCount() const { return static_cast<int32_t>(segments.size()); }
    Ref<Object> segment(int32_t index) const { return elementAt(segments, index); }
    void setCoordinateResolution(float) {}  // shapes are recognised at any size

protected:
    // Segments refer to strokes by number and to points by index, which would no longer fit once
    // the strokes change.
    void forgetResult() override { segments.clear(); }

private:
    std::vector<Ref<Object>> segments;
};

void ShapeDocument::setShapes(const std::vector<DrawnShape>& shapes) {
    segments.clear();
    for (const DrawnShape& shape : shapes) {
        std::vector<_kxShapeInk> ink;
        // A shape takes whole strokes, from point 0 to the last: a stroke of 20 points gives 0 and
        // 19. The size is unsigned, so this relies on the stroke having at least one point.
        for (const int32_t stroke : shape.strokes)
            ink.push_back({stroke, 0, static_cast<float>(strokes()[stroke].size() - 1)});
        segments.push_back(make<ShapeSegment>(std::move(ink), shape.reading));
    }
}

/// Works on a document with shape knowledge.
class ShapeProcessor : public AttachmentTarget {
public:
    using AttachmentTarget::AttachmentTarget;

    // Virtual, so that one interface entry serves both processors.
    virtual void run(Reference document, kxProgressCallback* progress, void* user) = 0;
    void setProperty(int32_t property, const void* value, size_t size) override;

protected:
    // The pointer turns into true when the object is shape knowledge, or of a class derived from
    // it.
    bool isUseful(const Object& object) const override {
        return dynamic_cast<const ShapeKnowledge*>(&object);
    }
};

void ShapeProcessor::setProperty(int32_t property, const void* value, size_t size) {
    // Neither has an effect: no shape is ever rejected or aligned.
    if (property ==
        (type() == type::shapeRecognizer ? property::shapeRejection : property::shapeAlignment))
        valueOf<float>(value, size);
    else
        AttachmentTarget::setProperty(property, value, size);
}

class ShapeRecognizer : public ShapeProcessor {
public:
    ShapeRecognizer() : ShapeProcessor(type::shapeRecognizer) {}

    void run(Reference reference, kxProgressCallback* callback, void* user) override {
        auto& document = objectOf<ShapeDocument>(reference);
        // The first function empties the document and the second does the work. Both capture the
        // document by reference.
        runReported(
            callback, user, [&] { document.setShapes({}); },
            [&](Progress& progress) {
                const auto& knowledge = needed<ShapeKnowledge>(error::missingShapeKnowledge);
                // findShapes returns before setShapes starts, so if it throws, setShapes has not
                // touched the segments.
                document.setShapes(findShapes(document.strokes(), knowledge, progress));
            });
    }
};

/// Aligns the recognised shapes, if only its alignment could be switched on.
class ShapeBeautifier : public ShapeProcessor {
public:
    ShapeBeautifier() : ShapeProcessor(type::shapeBeautifier) {}

    void run(Reference reference, kxProgressCallback* callback, void* user) override {
        // The document is not used further, but the reference still goes through the same lookup
        // as in the recognizer.
        objectOf<ShapeDocument>(reference);
        runReported(
            callback, user, [] {}, [](Progress&) {});
    }
};

// Entries with a create function can be made by number; lines, arcs and candidates arise from
// recognition instead. None names a load function, which loadObject asks for.
constexpr TypeEntry types[] = {
    {.number = type::shapeRecognizer, .create = create<ShapeRecognizer>},
    {.number = type::shapeBeautifier, .create = create<ShapeBeautifier>},
    {.number = type::shapeDocument, .create = create<ShapeDocument>},
    {.number = type::shapeLine},
    {.number = type::decoratedShapeLine},
    {.number = type::shapeArc},
    {.number = type::decoratedShapeArc},
    {.number = type::shapeCandidate},
};

constexpr engineapi::ShapeStringInterface stringInterface = {
    .text = operation<&ShapeString::text>,
};

// The functions clear and addStroke are inherited from the stroke input. The counts are given -1
// as a second argument, a number that no real count can be.
constexpr engineapi::ShapeDocumentInterface documentInterface = {
    .clear = operation<&ShapeDocument::clear>,
    .addStroke = operation<&ShapeDocument::addStroke>,
    .segmentCount = operation<&ShapeDocument::segmentCount, -1>,
    .segment = operation<&ShapeDocument::segment>,
    .setCoordinateResolution = operation<&ShapeDocument::setCoordinateResolution>,
};

// Plain and decorated primitives need separate tables, because their data functions fill records
// of different types.
constexpr engineapi::ShapeLineInterface lineInterface = {
    .data = operation<&Primitive<_kxShapeLine>::data>,
};

constexpr engineapi::DecoratedShapeLineInterface decoratedLineInterface = {
    .data = operation<&Primitive<_kxDecoratedShapeLine>::data>,
};

constexpr engineapi::ShapeArcInterface arcInterface = {
    .data = operation<&Primitive<_kxShapeArc>::data>,
};

constexpr engineapi::DecoratedShapeArcInterface decoratedArcInterface = {
    .data = operation<&Primitive<_kxDecoratedShapeArc>::data>,
};

constexpr engineapi::ShapeSegmentInterface segmentInterface = {
    .inkCount = operation<&ShapeSegment::inkCount, -1>,
    .ink = operation<&ShapeSegment::ink>,
    .candidateCount = operation<&ShapeSegment::candidateCount, -1>,
    .candidate = operation<&ShapeSegment::candidate>,
};

constexpr engineapi::ShapeCandidateInterface candidateInterface = {
    .label = operation<&ShapeCandidate::label>,
    .resemblanceScore = operation<&ShapeCandidate::resemblanceScore>,
    .recognitionScore = operation<&ShapeCandidate::recognitionScore>,
    .primitiveCount = operation<&ShapeCandidate::primitiveCount, -1>,
    .primitive = operation<&ShapeCandidate::primitive>,
};

// The call goes through the virtual function, so the object decides whether it recognises or
// beautifies.
constexpr engineapi::ShapeProcessorInterface processorInterface = {
    .run = operation<&ShapeProcessor::run>,
};

// Ties each class to its table. A new primitive record needs its own entry, as each instance of
// the template is a class of its own, whereas a new processor is covered by its base class.
constexpr InterfaceEntry interfaces[] = {
    interfaceOf<ShapeString>(stringInterface),
    interfaceOf<ShapeDocument>(documentInterface),
    interfaceOf<Primitive<_kxShapeLine>>(lineInterface),
    interfaceOf<Primitive<_kxDecoratedShapeLine>>(decoratedLineInterface),
    interfaceOf<Primitive<_kxShapeArc>>(arcInterface),
    interfaceOf<Primitive<_kxDecoratedShapeArc>>(decoratedArcInterface),
    interfaceOf<ShapeSegment>(segmentInterface),
    interfaceOf<ShapeCandidate>(candidateInterface),
    interfaceOf<ShapeProcessor>(processorInterface),
};

}  // namespace

// A const object at namespace level is private to its source file by default; this declaration
// before it makes it visible to others.
extern const Module shapeModule;
const Module shapeModule = {types, interfaces};

}  // namespace kelantor
