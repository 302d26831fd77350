/*
 * Keeps the strokes and known characters of a formula and has a recognizer turn them into a tree
 * of nodes. A run looks up the alphabet and the grammar among what is attached to the recognizer,
 * lets readSymbols part the items into symbols and formulaOf lay these out, and leaves the tree in
 * the input, where the caller fetches it. The tables at the end tie type numbers and interface
 * functions to the classes; the node types stand there without a create function, as nodes are
 * built during a run.
 */
#include "math/mathlayout.h"
#include "math/mathnodes.h"
#include "module.h"
#include "resource.h"
#include "stream.h"

/// Reading formulas.
namespace kelantor {

namespace {

/// The items of a formula, and the formula once it was read.
class MathInput : public Object {
public:
    MathInput() : Object(type::mathInput) {}

    const std::vector<MathItem>& items() const { return allItems; }
    void setRoot(Ref<Object> formula) { tree = std::move(formula); }

    void clear();
    void addStroke(const float* x, int32_t strideX, const float* y, int32_t strideY,
                   int32_t pointCount);
    void addCharacter(Reference candidates, float x, float y, float width, float height);
    // Stays 0 after a run for which formulaOf gave null: there were no symbols, or the grammar
    // lacked a rule that it takes.
    int32_t hasResult() const { return tree ? 1 : 0; }
    Ref<Object> root() const { return tree; }

    std::string stored() const override;

private:
    // The order matters: terminal nodes name their items by the position in this list. An item
    // with labels in `known` is a character, one without is a stroke.
    std::vector<MathItem> allItems;
    Ref<Object> tree;
};

void MathInput::clear() {
    allItems.clear();
    tree = nullptr;
}

void MathInput::addStroke(const float* x, int32_t strideX, const float* y, int32_t strideY,
                          int32_t pointCount) {
    MathItem item = {.points = strokeOf(x, strideX, y, strideY, pointCount)};
    // Checked before the item is stored, so a refused stroke leaves the input as it was.
    if (item.points.empty())
        throw Failure{error::invalidArgument};
    item.box = boxOf(item.points);
    allItems.push_back(std::move(item));
}

void MathInput::addCharacter(Reference candidates, float x, float y, float width, float height) {
    MathItem item = {.known = objectOf<LabeledCandidates>(candidates).labels()};
    // At least one label is required: an item without any would be taken for a stroke, and
    // knownSymbol reads the first one.
    if (item.known.empty())
        throw Failure{error::invalidArgument};
    // The box holds edges, not sizes: x 10, y 20, width 5 and height 8 become 10, 20, 15, 28.
    item.box = {x, y, x + width, y + height};
    allItems.push_back(std::move(item));
}

// Writes the items in their order, but not the tree. The labels of a character follow its record;
// a stroke has none, so the inner loop adds nothing for it.
std::string MathInput::stored() const {
    RecordWriter writer;
    for (const MathItem& item : allItems) {
        if (item.known.empty())
            writer.record("STROKE", std::span(item.points));
        else
            writer.record("CHARACTER", item.box.left, item.box.top, item.box.right,
                          item.box.bottom);
        for (const ScoredLabel& label : item.known)
            writer.record("LABEL", label.label, label.score);
    }
    return writer.text();
}

class MathRecognizer : public AttachmentTarget {
public:
    MathRecognizer() : AttachmentTarget(type::mathRecognizer) {}

    void run(Reference input, kxProgressCallback* progress, void* user);
    void setProperty(int32_t property, const void* value, size_t size) override;

protected:
    // True for the two kinds of object that run asks for.
    bool isUseful(const Object& object) const override {
        return dynamic_cast<const Alphabet*>(&object) || dynamic_cast<const MathGrammar*>(&object);
    }
};

void MathRecognizer::run(Reference reference, kxProgressCallback* callback, void* user) {
    auto& input = objectOf<MathInput>(reference);
    runReported(
        callback, user, [&] { input.setRoot(nullptr); },
        [&](Progress& progress) {
            // Both are fetched before the first symbol is read, each with its own error, so that
            // no matching is done in vain.
            const auto& alphabet = needed<Alphabet>(error::missingMathAlphabetKnowledge);
            const auto& grammar = needed<MathGrammar>(error::missingMathGrammar);
            input.setRoot(formulaOf(readSymbols(input.items(), alphabet, progress), grammar));
        });
}

void MathRecognizer::setProperty(int32_t property, const void* value, size_t size) {
    if (property == property::mathRecognizerTuning)
        valueOf<float>(value, size);  // has no effect
    else
        AttachmentTarget::setProperty(property, value, size);
}

constexpr TypeEntry types[] = {
    {.number = type::mathInput, .create = create<MathInput>},
    {.number = type::mathRecognizer, .create = create<MathRecognizer>},
    {.number = type::mathTerminalNode},
    {.number = type::mathChoiceNode},
    {.number = type::mathRuleNode},
};

constexpr engineapi::MathInputInterface inputInterface = {
    .clear = operation<&MathInput::clear>,
    .addStroke = operation<&MathInput::addStroke>,
    .addCharacter = operation<&MathInput::addCharacter>,
    .hasResult = operation<&MathInput::hasResult>,
    .root = operation<&MathInput::root>,
};

constexpr engineapi::MathRecognizerInterface recognizerInterface = {
    .run = operation<&MathRecognizer::run>,
};

constexpr engineapi::MathTerminalNodeInterface terminalInterface = {
    .itemCount = operation<&MathTerminal::itemCount>,
    .item = operation<&MathTerminal::item>,
    .label = operation<&MathTerminal::label>,
    .selectedCandidate = operation<&MathTerminal::selectedCandidate, -1>,
};

constexpr engineapi::MathChoiceNodeInterface choiceInterface = {
    .alternative = operation<&MathChoice::alternative>,
    .selectedAlternative = operation<&MathChoice::selectedAlternative, -1>,
};

constexpr engineapi::MathRuleNodeInterface ruleInterface = {
    .name = operation<&MathRule::name>,
    .childCount = operation<&MathRule::childCount>,
    .child = operation<&MathRule::child>,
};

constexpr InterfaceEntry interfaces[] = {
    interfaceOf<MathInput>(inputInterface),       interfaceOf<MathRecognizer>(recognizerInterface),
    interfaceOf<MathTerminal>(terminalInterface), interfaceOf<MathChoice>(choiceInterface),
    interfaceOf<MathRule>(ruleInterface),
};

}  // namespace

// A const at namespace scope is internal to its source file unless it was declared extern first.
extern const Module mathModule;
const Module mathModule = {types, interfaces};

}  // namespace kelantor
