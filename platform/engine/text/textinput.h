/*
 * Holds the input as plain data for the code that reads it. A TextInput is a list of units, each
 * with its components in the order they were added and its guides beside them. Candidates for a
 * known character are collected in a LabeledCandidates object first and then handed to
 * addCharacter, which copies them.
 */
#pragma once

#include "engine.h"
#include "strokes.h"

/// What callers want read: strokes, texts and known characters, in units.
namespace kelantor {

struct ScoredLabel {
    std::string label;
    float score;
};

/// The candidates of a known character.
class LabeledCandidates : public Object {
public:
    LabeledCandidates() : Object(type::labeledCandidates) {}

    // Adding another label may move the elements, so references to them don't last beyond that.
    const std::vector<ScoredLabel>& labels() const { return scoredLabels; }
    void add(Reference charset, const _kxString* label, float score);

private:
    std::vector<ScoredLabel> scoredLabels;
};

struct TextComponent {
    enum Kind { string, stroke, character };

    // Tells which fields are filled: a stroke has points and the box around them, a string one
    // label, a character its labels and perhaps a box.
    Kind kind;
    std::vector<ScoredLabel> labels = {};  ///< of a string: its text alone
    Stroke points = {};
    Box box = {};  ///< empty: it has no place of its own
};

/// `count` guide lines, the first at `position`; shifts that were not given are 0.
struct GuideLines {
    int32_t count;
    float position;
    // With a gap of 0 shapeOf sees a single line, whatever the count.
    float gap = 0;
    float midlineShift = 0, ascenderShift = 0, descenderShift = 0;
};

struct TextUnit {
    uint32_t type;  ///< engineapi::unit
    std::vector<TextComponent> components = {};
    // Unusable boxes are kept as empty ones; shapeOf looks at the first alone and turns to the
    // guide lines when it is empty.
    std::vector<Box> guideBoxes = {};
    std::vector<GuideLines> guideLines = {};
};

class TextInput : public Object {
public:
    TextInput() : Object(type::textInput) {}

    // Includes a unit that is still open.
    const std::vector<TextUnit>& units() const { return allUnits; }

    void clear(const void*);
    void startUnit(uint32_t unit);
    void endUnit(uint32_t unit);
    void addString(Reference charset, const _kxString* text);
    void setCoordinateResolution(float resolution) { coordinateResolution = resolution; }
    void addGuideBox(float x, float y, float width, float height);
    void addGuideLine(float position);
    void addGuideLineWithMidline(float position, float midlineShift);
    void addGuideLineWithShifts(float position, float midlineShift, float ascenderShift,
                                float descenderShift);
    void addGuideLines(int32_t count, float position, float gap);
    void addGuideLinesWithMidline(int32_t count, float position, float gap, float midlineShift);
    void addGuideLinesWithShifts(int32_t count, float position, float gap, float midlineShift,
                                 float ascenderShift, float descenderShift);
    void addStroke(const float* x, int32_t strideX, const float* y, int32_t strideY,
                   int32_t pointCount);
    void addCharacter(Reference candidates, float x, float y, float width, float height);

    std::string stored() const override;

private:
    TextUnit& openUnit();

    std::vector<TextUnit> allUnits;
    // Speaks of the last unit; earlier ones can't be added to.
    bool isUnitOpen = false;
    // Belongs to the whole input, so it can be set with no unit open.
    float coordinateResolution = 0;
};

}  // namespace kelantor
