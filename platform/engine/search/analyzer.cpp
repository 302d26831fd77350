/*
 * Judges for each stroke of an input whether it is text, a drawing, a shape, an underline or a
 * line of a table. Analyzer::run takes the strokes from an AnalyzerInput and the thresholds from
 * the attached AnalyzerKnowledge, and builds a Page, which estimates the letter height from all
 * strokes. Page::judge then measures each stroke against that height. The judgements go back into
 * the input, where callers read them by the index of the stroke.
 */
#include <algorithm>

#include "median.h"
#include "module.h"
#include "recognizer.h"
#include "resource.h"
#include "strokeinput.h"

/// Telling text from drawings.
namespace kelantor {

namespace {

// Callers get these numbers as they are through AnalyzerInput::tag, so existing tags must keep
// theirs.
enum Tag : int32_t { text = 1, drawing, underline, tableLine, shape };

struct Judgement {
    int32_t tag;
    // How sure the chosen tag is, from 0.5 to 1.
    float confidence;
};

class AnalyzerInput : public StrokeInput {
public:
    AnalyzerInput() : StrokeInput(type::analyzerInput) {}

    void setResults(std::vector<Judgement> judgements) { results = std::move(judgements); }

    int32_t resultCount() const { return static_cast<int32_t>(results.size()); }
    int32_t tag(int32_t unit) const { return result(unit).tag; }
    float confidence(int32_t unit) const { return result(unit).confidence; }

protected:
    void forgetResult() override { results.clear(); }

private:
    const Judgement& result(int32_t unit) const;

    std::vector<Judgement> results;  ///< one for each stroke, once they were analysed
};

const Judgement& AnalyzerInput::result(int32_t unit) const {
    // Before a run there are no results, so every index fails.
    if (unit < 0 || unit >= resultCount())
        throw Failure{error::indexOutOfBounds};
    return results[unit];
}

/// A page of strokes, seen against the size of its letters.
class Page {
public:
    Page(const std::vector<Stroke>& strokes, const AnalyzerKnowledge& knowledge);

    Judgement judge(size_t stroke) const;

private:
    struct Outline {
        Box box;
        bool isStraight, isClosed;

        // A square box counts as not wide.
        bool isWide() const { return box.width() > box.height(); }
    };

    bool isInTable(const Outline& line) const;

    // Not a copy, so the knowledge must outlive the page.
    const AnalyzerKnowledge& knowledge;
    std::vector<Outline> outlines;
    std::vector<Outline> lines;  ///< the straight ones that are longer than letters
    float letterHeight = 1;
};

// Needs at least one stroke, as median does, and at least one point in each stroke.
Page::Page(const std::vector<Stroke>& strokes, const AnalyzerKnowledge& knowledge)
    : knowledge(knowledge) {
    std::vector<float> heights, sizes;  // lines say little about the height of letters
    for (const Stroke& stroke : strokes) {
        // The distance between the ends of the stroke, not the width of its box. A stroke is
        // straight when its path is hardly longer than this: with a straightness of 1.1 and ends
        // 10 apart, a path of 10.8 passes and one of 12 does not. It is closed when the ends are
        // close for the size of its box.
        const float width = distance(stroke.front(), stroke.back());
        const Box box = boxOf(stroke);
        outlines.push_back({.box = box,
                            .isStraight = lengthOf(stroke) <= knowledge["straightness"] * width,
                            .isClosed = width <= knowledge["closure"] * box.size()});
        sizes.push_back(box.size());
        if (!outlines.back().isStraight)
            heights.push_back(box.height());
    }
    // When all strokes are straight, their sizes have to serve instead. A median of 0 leaves the
    // height at 1, which keeps judge from dividing by zero.
    if (const float usual = median(heights.empty() ? sizes : heights); usual > 0)
        letterHeight = usual;
    // A second pass, because the letter height is known only after all strokes have been seen.
    std::ranges::copy_if(outlines, std::back_inserter(lines), [&](const Outline& outline) {
        return outline.isStraight && outline.box.size() >= knowledge["line-size"] * letterHeight;
    });
}

Judgement Page::judge(size_t stroke) const {
    const Outline& outline = outlines[stroke];
    const Box& box = outline.box;
    const float limit = outline.isStraight ? knowledge["line-size"]
                        : outline.isClosed ? knowledge["shape-size"]
                                           : knowledge["drawing-size"];
    // Joined letters are as wide as they please.
    const float size = outline.isStraight || outline.isClosed ? box.size() : box.height();
    // Reaches one half just when the size is the limit times the letter height, and 1 at twice
    // that. With a limit of 3 and letters 10 high, a size of 15 gives 0.25, so text with
    // confidence 0.75; 30 gives 0.5 and is no longer text; 60 and more give 1.
    const float noText = std::min(size / (2 * limit * letterHeight), 1.F);
    if (noText < 0.5F)
        return {text, 1 - noText};
    if (!outline.isStraight)
        return {outline.isClosed ? shape : drawing, noText};
    // Asked before flatness, since a horizontal line of a table is flat too and would pass for an
    // underline.
    if (isInTable(outline))
        return {tableLine, noText};
    // Multiplying instead of dividing lets a line of height 0 count as flat.
    const bool isFlat = box.width() >= knowledge["underline-flatness"] * box.height();
    return {isFlat ? underline : drawing, noText};
}

/// Whether a line of the other direction touches it.
bool Page::isInTable(const Outline& line) const {
    // Lines drawn by hand may miss each other a little. With letters 10 high, boxes that are up to
    // 5 apart still touch.
    const float margin = letterHeight / 2;
    return std::ranges::any_of(lines, [&](const Outline& other) {
        // The line is itself among the lines, but the test for the other direction rules it out.
        return other.isWide() != line.isWide() && other.box.left <= line.box.right + margin &&
               other.box.right >= line.box.left - margin &&
               other.box.top <= line.box.bottom + margin &&
               other.box.bottom >= line.box.top - margin;
    });
}

class Analyzer : public AttachmentTarget {
public:
    Analyzer() : AttachmentTarget(type::analyzer) {}

    void run(Reference input, kxProgressCallback* progress, void* user);
    void setProperty(int32_t property, const void* value, size_t size) override;

protected:
    bool isUseful(const Object& object) const override {
        return dynamic_cast<const AnalyzerKnowledge*>(&object);
    }
};

void Analyzer::run(Reference reference, kxProgressCallback* callback, void* user) {
    auto& input = objectOf<AnalyzerInput>(reference);
    runReported(
        callback, user, [&] { input.setResults({}); },
        [&](Progress& progress) {
            // Looked up before the strokes are, so a run without knowledge fails even on an empty
            // input.
            const auto& knowledge = needed<AnalyzerKnowledge>(error::missingAnalyzerKnowledge);
            // A page cannot be built without strokes. The run still succeeds, with no results.
            if (input.strokes().empty())
                return;
            const Page page(input.strokes(), knowledge);
            progress.report(50);
            std::vector<Judgement> results;
            for (size_t i = 0; i < input.strokes().size(); ++i)
                results.push_back(page.judge(i));
            // Handed over only when complete; a cancel at 50 leaves the input without results.
            input.setResults(std::move(results));
        });
}

void Analyzer::setProperty(int32_t property, const void* value, size_t size) {
    if (property == property::analyzerLevel)
        valueOf<int32_t>(value, size);  // there is only one
    else
        AttachmentTarget::setProperty(property, value, size);
}

constexpr TypeEntry types[] = {
    {.number = type::analyzer, .create = create<Analyzer>},
    {.number = type::analyzerInput, .create = create<AnalyzerInput>},
};

constexpr engineapi::AnalyzerInputInterface inputInterface = {
    .clear = operation<&AnalyzerInput::clear>,
    .addStroke = operation<&AnalyzerInput::addStroke>,
    .resultCount = operation<&AnalyzerInput::resultCount>,
    .tag = operation<&AnalyzerInput::tag>,
    .confidence = operation<&AnalyzerInput::confidence>,
};

constexpr engineapi::AnalyzerInterface analyzerInterface = {
    .run = operation<&Analyzer::run>,
};

constexpr InterfaceEntry interfaces[] = {
    interfaceOf<AnalyzerInput>(inputInterface),
    interfaceOf<Analyzer>(analyzerInterface),
};

}  // namespace

extern const Module analyzerModule;
const Module analyzerModule = {types, interfaces};

}  // namespace kelantor
