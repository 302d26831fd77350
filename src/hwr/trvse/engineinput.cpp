/*
 * Brings ink and known characters into the form and order for the engine's inputs. A stroke
 * becomes two float arrays with its times, and candidates become scored labels, which
 * `labeledCandidates` packs into an engine object. The ordering functions compare only what has a
 * clear order, boxes by position and strokes by time, and treat other pairs as equal.
 */
#include "hwr/trvse/engineinput.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <span>

#include "core/log.h"

namespace kx {
namespace {

/// A character that stands in boxes, with a label.
bool isBoxCharacter(const Segment& character) {
    // The candidate is asked for only when the segment is not empty.
    return !character.isEmpty() && character.is(InkItem::CharBox) &&
           !character.selectedCandidate().label().isEmpty();
}

// Only the first character of the label decides. `isBoxCharacter` has made sure that there is one.
bool isWrittenRightToLeft(const Segment& character) {
    const nivu::Char first = character.selectedCandidate().label().firstChar();
    return first.isArabicLetter() || first.isArabicDigit() || first.isArabicPunctuation() ||
           first.isHebrewLetter();
}

/// Whether a lies further to the right with both of its edges.
bool isRightOf(const Segment& a, const Segment& b) {
    // Boxes inside one another have no order: with 0 to 10 and 2 to 8 neither lies to the right of
    // the other.
    const nivu::Rect boxA = a.inkRange().boundingRect(), boxB = b.inkRange().boundingRect();
    return boxA.getLeft() > boxB.getLeft() && boxA.getRight() > boxB.getRight();
}

/// Four points at a time, which compilers make a few vector instructions of.
void separate(std::span<const nivu::Point> points, float* x, float* y) {
    // Both targets need room for all the points. Ten points make two blocks of four; the pointers
    // have then moved on by eight, so the loop for the remaining two counts from 0 again.
    const nivu::Point* point = points.data();
    for (size_t blocks = points.size() / 4; blocks > 0; --blocks, point += 4, x += 4, y += 4) {
        const float xs[] = {point[0].x(), point[1].x(), point[2].x(), point[3].x()};
        const float ys[] = {point[0].y(), point[1].y(), point[2].y(), point[3].y()};
        std::memcpy(x, xs, sizeof xs);
        std::memcpy(y, ys, sizeof ys);
    }
    for (size_t i = 0; i < points.size() % 4; ++i) {
        x[i] = point[i].x();
        y[i] = point[i].y();
    }
}

}  // namespace

void StrokePoints::assign(const InkItem& item, const IntegerRange& range) {
    // The item's stamp is its end, and the begin lies its duration earlier: 500 and 200 give 300.
    // Both are set before the early return, so they hold for a stroke without points too.
    end = item.timeStamp();
    begin = end.shifted(-static_cast<int64_t>(item.duration()));
    // Clips the range to the points that exist: 5 to 20 on an item with points 0 to 9 leaves 5 to
    // 9, a count of 5.
    const IntegerRange points = range.intersected(item.allPoints());
    pointCount = points.isEmpty() ? 0 : points.length();
    if (pointCount == 0)
        return;
    const auto sent = std::span(item.payload().path.points()).subspan(points.begin(), pointCount);
    // The arrays only grow, and always together, so the size of `x` speaks for `y` and a shorter
    // stroke needs no allocation.
    if (x.size() < sent.size()) {
        x.resize(sent.size());
        y.resize(sent.size());
    }
    separate(sent, x.data(), y.data());
}

std::ostream& operator<<(std::ostream& stream, const StrokePoints& stroke) {
    return stream << "addStroke of " << stroke.count() << " pts [ "
                  << nivu::Log::elapsed(stroke.begin) << " - " << nivu::Log::elapsed(stroke.end)
                  << " ms ]";
}

std::ostream& operator<<(std::ostream& stream, const nivu::List<ScoredLabel>& readings) {
    for (const ScoredLabel& reading : readings)
        stream << '\'' << reading.label.firstChar() << "' ("
               << nivu::String("%1").arg(reading.score, 3, 'f', 2).c_str() << ") ";
    return stream;
}

nivu::List<ScoredLabel> readingsOf(const nivu::List<Candidate>& candidates) {
    nivu::List<ScoredLabel> readings;
    readings.reserve(candidates.size());
    for (const Candidate& candidate : candidates)
        readings.append({getAlternateSmallSizedSymbol(candidate.label()),
                         candidate.normalizedRecognitionScore()});
    return readings;
}

nivu::String getAlternateSmallSizedSymbol(const nivu::String& label) {
    // The first character decides, and a converted label consists of its small form alone.
    const nivu::Char first = label.firstChar();
    if (!first.isCJKPunctuation())
        return label;
    const nivu::Char small = first.toAlternateSized();
    // The other size counts only if it is one of the half-size forms tested here; otherwise the
    // label stays as it was.
    const bool isKnown =
        small.isStretchableHalfSizePunctuation() || small.isStretchableHalfSizeSymbol();
    return isKnown ? nivu::String(small) : label;
}

engineapi::Object labeledCandidates(_kxReference* engine, const nivu::List<ScoredLabel>& readings) {
    engineapi::Object candidates(engine,
                                 kxCreateObject(engine, engineapi::type::labeledCandidates));
    for (const ScoredLabel& reading : readings) {
        const _kxString label = engineapi::argument(reading.label);
        engineapi::call<&engineapi::LabeledCandidatesInterface::add>(
            engine, candidates.get(), nullptr, &label, reading.score);
    }
    return candidates;
}

nivu::List<Segment> sortCharBoxSegments(const nivu::List<Segment>& characters) {
    const auto firstBox = std::ranges::find_if(characters, isBoxCharacter);
    if (firstBox == characters.end())
        return characters;
    // One direction holds for the whole list, even if later boxes contain another script.
    const bool rightToLeft = isWrittenRightToLeft(*firstBox);
    // Swapping the arguments turns the order round: boxes of equal width at 30, 10 and 20 go to
    // 10, 20, 30, or to 30, 20, 10 from right to left.
    return characters.sort([rightToLeft](const Segment& a, const Segment& b) {
        return isBoxCharacter(a) && isBoxCharacter(b) &&
               (rightToLeft ? isRightOf(a, b) : isRightOf(b, a));
    });
}

nivu::List<ItemRange> strokesInTimeOrder(nivu::List<ItemRange> strokes) {
    const auto timeOf = [](const ItemRange& stroke) { return stroke.item().timeStamp(); };
    // Looks for a neighbour that is not strictly later. Stamps 1, 2, 3 return as they are; 1, 1, 2
    // go on, because equal stamps may be parts of one stroke that need joining.
    if (std::ranges::adjacent_find(strokes, std::greater_equal(), timeOf) == strokes.end())
        return strokes;
    // Stable, so that parts of one stroke, which share its stamp, keep the order in which they
    // came.
    std::ranges::stable_sort(strokes, {}, timeOf);
    nivu::List<ItemRange> joined;
    joined.reserve(strokes.size());
    for (ItemRange& stroke : strokes) {
        // Parts A1 at 5, B at 7 and A2 at 5 are now A1, A2, B; A2 goes into A1's range and two
        // ranges remain.
        if (!joined.isEmpty() && joined.last().item() == stroke.item())
            joined.last().append(stroke.ranges());
        else
            joined.append(std::move(stroke));
    }
    return joined;
}

bool strokeWrittenBefore(const Segment& a, const Segment& b) {
    return a.is(InkItem::Stroke) && b.is(InkItem::Stroke) && a.timeStamp() < b.timeStamp();
}

}  // namespace kx
