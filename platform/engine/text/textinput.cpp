/*
 * Gathers what callers want read into units and offers the methods through tables of operations. A
 * unit is opened by startUnit, filled by the add methods and closed by endUnit with the same type;
 * openUnit guards this order for whatever is put into a unit. Places that aren't known become
 * empty boxes or zeros rather than failures. The whole input can be written out as records by
 * stored().
 */
#include "text/textinput.h"

#include "module.h"
#include "stream.h"

namespace kelantor {

namespace {

/// Empty without a size, and when a value is no coordinate.
Box boxAt(float x, float y, float width, float height) {
    // One side may be 0, as for an upright bar: 10, 20, 0, 30 gives a box from (10, 20) to (10,
    // 50). A negative side gives an empty box.
    const bool isPlaced = isCoordinate(x) && isCoordinate(y) && isCoordinate(width) &&
                          isCoordinate(height) && width >= 0 && height >= 0 && width + height > 0;
    return isPlaced ? Box{x, y, x + width, y + height} : Box{};
}

}  // namespace

void LabeledCandidates::add(Reference charset, const _kxString* label, float score) {
    // The text is copied, because textOf returns a view of the caller's bytes.
    scoredLabels.push_back({std::string(textOf(charset, label)), score});
}

// Closes the open unit as well, so startUnit must come before anything is added again. The
// coordinate resolution stays.
void TextInput::clear(const void*) {
    allUnits.clear();
    isUnitOpen = false;
}

void TextInput::startUnit(uint32_t unit) {
    allUnits.push_back({.type = unit});
    isUnitOpen = true;
}

void TextInput::endUnit(uint32_t unit) {
    // Without an open unit openUnit throws the same error. After a wrong type the unit remains
    // open.
    if (openUnit().type != unit)
        throw Failure{error::unmatchedInputUnit};
    isUnitOpen = false;
}

void TextInput::addString(Reference charset, const _kxString* text) {
    // The text is certain, so it is the one label, with score 1. The box is left empty.
    openUnit().components.push_back(
        {.kind = TextComponent::string, .labels = {{std::string(textOf(charset, text)), 1}}});
}

void TextInput::addGuideBox(float x, float y, float width, float height) {
    openUnit().guideBoxes.push_back(boxAt(x, y, width, height));
}

// The shorter forms fill in one line, a gap of 0 and shifts of 0, and pass on until
// addGuideLinesWithShifts, which alone checks and stores the values.
void TextInput::addGuideLine(float position) {
    addGuideLines(1, position, 0);
}

void TextInput::addGuideLineWithMidline(float position, float midlineShift) {
    addGuideLinesWithMidline(1, position, 0, midlineShift);
}

void TextInput::addGuideLineWithShifts(float position, float midlineShift, float ascenderShift,
                                       float descenderShift) {
    addGuideLinesWithShifts(1, position, 0, midlineShift, ascenderShift, descenderShift);
}

void TextInput::addGuideLines(int32_t count, float position, float gap) {
    addGuideLinesWithMidline(count, position, gap, 0);
}

void TextInput::addGuideLinesWithMidline(int32_t count, float position, float gap,
                                         float midlineShift) {
    addGuideLinesWithShifts(count, position, gap, midlineShift, 0, 0);
}

void TextInput::addGuideLinesWithShifts(int32_t count, float position, float gap,
                                        float midlineShift, float ascenderShift,
                                        float descenderShift) {
    // Guides are only hints, so one without a usable position or gap is left out instead of
    // failing. This comes before openUnit, so such a call does nothing even when no unit is open.
    if (!isCoordinate(position) || !isCoordinate(gap))
        return;  // callers send what they don't know as the largest number
    // An unusable midline shift becomes 0, which shapeOf takes as no x-height given; the other two
    // shifts are stored as they come.
    openUnit().guideLines.push_back({count, position, gap,
                                     isCoordinate(midlineShift) ? midlineShift : 0, ascenderShift,
                                     descenderShift});
}

void TextInput::addStroke(const float* x, int32_t strideX, const float* y, int32_t strideY,
                          int32_t pointCount) {
    TextComponent component = {.kind = TextComponent::stroke,
                               .points = strokeOf(x, strideX, y, strideY, pointCount)};
    // Must come before the component is moved into the unit, which takes the points away.
    component.box = boxOf(component.points);
    openUnit().components.push_back(std::move(component));
}

void TextInput::addCharacter(Reference candidates, float x, float y, float width, float height) {
    // The labels are copied, so candidates added to that object later don't reach this character.
    openUnit().components.push_back({.kind = TextComponent::character,
                                     .labels = objectOf<LabeledCandidates>(candidates).labels(),
                                     .box = boxAt(x, y, width, height)});
}

// Writes the records in a fixed order: the resolution, then for each unit its boxes, its guide
// lines and its components, each followed by its labels. A unit with one stroke and one string
// gives UNIT, STROKE, STRING, LABEL.
std::string TextInput::stored() const {
    RecordWriter writer;
    writer.record("RESOLUTION", coordinateResolution);
    for (const TextUnit& unit : allUnits) {
        writer.record("UNIT", static_cast<int32_t>(unit.type));
        for (const Box& box : unit.guideBoxes)
            writer.record("BOX", box.left, box.top, box.right, box.bottom);
        for (const GuideLines& lines : unit.guideLines)
            writer.record("LINES", lines.count, lines.position, lines.gap, lines.midlineShift,
                          lines.ascenderShift, lines.descenderShift);
        for (const TextComponent& component : unit.components) {
            // A stroke is written without its box, which follows from the points. A string has its
            // text in the LABEL record behind it.
            if (component.kind == TextComponent::stroke)
                writer.record("STROKE", std::span(component.points));
            else if (component.kind == TextComponent::string)
                writer.record("STRING");
            else
                writer.record("CHARACTER", component.box.left, component.box.top,
                              component.box.right, component.box.bottom);
            for (const ScoredLabel& label : component.labels)
                writer.record("LABEL", label.label, label.score);
        }
    }
    return writer.text();
}

TextUnit& TextInput::openUnit() {
    if (!isUnitOpen)
        throw Failure{error::unmatchedInputUnit};
    // There is a last unit whenever the flag is set, since startUnit and clear change both
    // together. The reference holds only until the next startUnit, which may move the units.
    return allUnits.back();
}

constexpr TypeEntry types[] = {
    {.number = type::labeledCandidates, .create = create<LabeledCandidates>},
    {.number = type::textInput, .create = create<TextInput>},
};

constexpr engineapi::LabeledCandidatesInterface labeledCandidatesInterface = {
    .add = operation<&LabeledCandidates::add>,
};

// Except for clear, startUnit and setCoordinateResolution, these operations work on the open unit.
constexpr engineapi::TextInputInterface textInputInterface = {
    .clear = operation<&TextInput::clear>,
    .startUnit = operation<&TextInput::startUnit>,
    .endUnit = operation<&TextInput::endUnit>,
    .addString = operation<&TextInput::addString>,
    .setCoordinateResolution = operation<&TextInput::setCoordinateResolution>,
    .addGuideBox = operation<&TextInput::addGuideBox>,
    .addGuideLine = operation<&TextInput::addGuideLine>,
    .addGuideLineWithMidline = operation<&TextInput::addGuideLineWithMidline>,
    .addGuideLineWithShifts = operation<&TextInput::addGuideLineWithShifts>,
    .addGuideLines = operation<&TextInput::addGuideLines>,
    .addGuideLinesWithMidline = operation<&TextInput::addGuideLinesWithMidline>,
    .addGuideLinesWithShifts = operation<&TextInput::addGuideLinesWithShifts>,
    .addStroke = operation<&TextInput::addStroke>,
    .addCharacter = operation<&TextInput::addCharacter>,
};

constexpr InterfaceEntry interfaces[] = {
    interfaceOf<LabeledCandidates>(labeledCandidatesInterface),
    interfaceOf<TextInput>(textInputInterface),
};

// The extern declaration lets other sources link to the module, though it is const.
extern const Module textInputModule;
const Module textInputModule = {types, interfaces};

}  // namespace kelantor
