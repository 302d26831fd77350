#pragma once

#include <cstdint>
#include <ostream>
#include <vector>

#include "hwr/enginecalls.h"
#include "ink/tree/segment.h"

/// Ink and known characters as the engine's inputs take them, and the order in which they go there.

namespace kx {

/// Points of a pen stroke, x and y apart. Prints as the log tells what was sent.
struct StrokePoints {
    StrokePoints() = default;
    explicit StrokePoints(const InkItem& item) : StrokePoints(item, item.allPoints()) {}
    /// The range may reach past the ends of the item.
    StrokePoints(const InkItem& item, const IntegerRange& range) { assign(item, range); }

    /// The same in the room that the last stroke has left.
    void assign(const InkItem& item, const IntegerRange& range);

    int count() const { return pointCount; }

    std::vector<float> x, y;  ///< longer than the count after a longer stroke
    int pointCount = 0;
    nivu::TimeStamp begin{std::int64_t{0}}, end{begin};  ///< of the whole item
};
std::ostream& operator<<(std::ostream& stream, const StrokePoints& stroke);

/// Adds a stroke to an input of any kind: `sendStroke<&TextInputInterface::addStroke>(...)`.
/// Without points it sends nothing.
template <auto AddStroke>
bool sendStroke(_kxReference* engine, _kxReference* input, const StrokePoints& stroke) {
    constexpr int32_t stride = sizeof(float);
    return stroke.count() > 0 &&
           engineapi::call<AddStroke>(engine, input, stroke.x.data(), stride, stroke.y.data(),
                                      stride, stroke.count());
}

/// One reading of a known character. Lists of them print as the log tells what was sent.
struct ScoredLabel {
    nivu::String label;
    float score = 1;
};
std::ostream& operator<<(std::ostream& stream, const nivu::List<ScoredLabel>& readings);

/// The candidates' labels, as the engine knows them, with their recognition scores.
nivu::List<ScoredLabel> readingsOf(const nivu::List<Candidate>& candidates);
/// The half-width form of a label that begins with full-width punctuation, where there is one; the
/// engine knows only that.
nivu::String getAlternateSmallSizedSymbol(const nivu::String& label);
engineapi::Object labeledCandidates(_kxReference* engine, const nivu::List<ScoredLabel>& readings);

/// Adds a known character to an input of any kind, as `sendStroke` does with strokes.
template <auto AddCharacter>
bool sendCharacter(_kxReference* engine, _kxReference* input,
                   const nivu::List<ScoredLabel>& readings, const nivu::Rect& box) {
    const engineapi::Object candidates = labeledCandidates(engine, readings);
    return candidates && engineapi::call<AddCharacter>(engine, input, candidates.get(), box.getX(),
                                                       box.getY(), box.getWidth(), box.getHeight());
}

/// The characters of a word with those in boxes moved into the order of writing, which the first of
/// them tells. Others stay where they are, and no box moves past them.
nivu::List<Segment> sortCharBoxSegments(const nivu::List<Segment>& characters);
/// Strokes, or parts of them, in time order. What there is of one stroke becomes one range.
nivu::List<ItemRange> strokesInTimeOrder(nivu::List<ItemRange> strokes);
/// For `nivu::List::sort`: moves strokes into time order between entries that are no strokes.
bool strokeWrittenBefore(const Segment& a, const Segment& b);

}  // namespace kx
