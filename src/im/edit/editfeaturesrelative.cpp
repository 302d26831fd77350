/*
 * Measures how wet ink lies against dry ink, with most distances scaled by the midline shift and y
 * growing downward. The wetInk tests and inksAreCloseInTime answer yes or no about order, line,
 * overlap and time. computeRelativeFeatures runs on the features of the dry ink and fills them
 * with the shares of its zones that the wet ink covers, adding crossings on request.
 * computeInBetweenFeatures runs the other way round: it is called on the wet ink and writes into
 * one of the two neighbouring words.
 */
#include <algorithm>
#include <cmath>

#include "im/edit/editfeatures.h"
#include "im/edit/editgeometry.h"
#include "ink/inkdebug.h"
#include "ink/shapedata.h"

namespace kx {

namespace {

float area(const nivu::Rect& rect) {
    return rect.getWidth() * rect.getHeight();
}

/// Halved first, since an undefined baseline is the largest float.
float mean(float a, float b) {
    return 0.5f * a + 0.5f * b;
}

/// The place of an exact arc whose ink is only a piece of it; zero for other shapes.
nivu::Rect arcCenterBox(const Segment& segment) {
    const Candidate reading = segment.selectedCandidate();
    const auto* const arc = dynamic_cast<const ArcData*>(reading.typeParams().get());
    return arc ? nivu::Rect(arc->center().x(), arc->center().y(), 1, 1) : nivu::Rect();
}

/// How much the wet ink's box and the word's have in common, in the best of three views.
float mutualCoverage(const nivu::Rect& word, const nivu::Rect& letterZone, const nivu::Rect& wet) {
    const float quarter = 0.25f * word.getWidth();
    const nivu::Rect core = word.adjusted(quarter, 0, -quarter, 0);
    // The last view asks how much of the wet ink falls on the middle half of the word. A small
    // mark there covers little of the word and still gives 1.
    return std::max({ratio(area(word.intersected(wet)), area(word)),
                     ratio(area(letterZone.intersected(wet)), area(letterZone)),
                     ratio(area(core.intersected(wet)), area(wet))});
}

/// Whether the character is too small to tell where its line is.
bool isSmallMark(const nivu::String& label) {
    return label.length() == 1 && label.containsOneCharOf(".,_;:");
}

/// The lines that stand for a character without strokes.
nivu::List<nivu::Path> boxStrokes(const nivu::Rect& box, const nivu::String& label) {
    if (label.isUnicodeChar(nivu::Char::squareRoot_unicode))
        return {nivu::Path({box.bottomLeft(), box.topLeft(), box.topRight()})};
    return {nivu::Path({box.bottomLeft(), box.topRight()}),
            nivu::Path({box.bottomRight(), box.topLeft()})};
}

/// The place between two words, one of which may be missing.
struct Gap {
    nivu::Rect left;   ///< box of the word before
    nivu::Rect right;  ///< box of the word after
    float baseline;
    float shift;  ///< of the midline
    bool strokesOnly;

    // Negative when the boxes overlap; computeInBetweenFeatures then looks for no link, as its
    // test compares the ink's length with four times this width.
    float width() const { return right.getLeft() - left.getRight(); }
    /// Across both words.
    nivu::Rect band(float top, float height) const {
        return nivu::Rect(left.getLeft(), top, right.getRight() - left.getLeft(), height);
    }
    nivu::Rect onlyBetween(const nivu::Rect& band) const {
        return nivu::Rect(left.getRight(), band.getY(), width(), band.getHeight());
    }
};

// A missing word is replaced by the other one's box moved 80 midline shifts away, 800 at a shift
// of 10, so later steps can treat both sides alike. At least one pointer must be set, which the
// caller checks. A midlineShift of -1 is unknown and becomes 1.
Gap gapBetween(const EditFeatures* before, const EditFeatures* after, float midlineShift) {
    constexpr float missingWordDistance = 80;  // in midline shifts
    const float shift = midlineShift == -1 ? 1 : midlineShift;
    const Segment& left = (before ? before : after)->segment;
    const Segment& right = (after ? after : before)->segment;
    Gap gap{inkBox(left), inkBox(right), mean(left.baseline(), right.baseline()), shift,
            left.is(InkItem::Stroke) && right.is(InkItem::Stroke)};
    if (!before)
        gap.left.translate(-missingWordDistance * shift, 0);
    if (!after)
        gap.right.translate(missingWordDistance * shift, 0);
    return gap;
}

/// Where a link from word to word is drawn: around the baseline and below it, across both words.
nivu::Rect linkZone(const Gap& gap, bool narrowTop, bool deepBottom) {
    const float depth = deepBottom ? 3 : gap.strokesOnly ? 0.5f : 1;  // in midline shifts
    const float top = gap.baseline - (narrowTop ? 0.25f : 0.5f) * gap.shift;
    // Takes the higher of the two bottoms, so a descender in just one word does not push the zone
    // down. With baseline 200, shift 10, bottoms 205 and 215, a gap of 100, both flags off and
    // strokesOnly false, the zone runs from 195 to 205 + max(10, 20) = 225.
    const float lowest =
        std::max(gap.baseline, std::min(gap.left.getBottom(), gap.right.getBottom()));
    return gap.band(top, lowest + std::max(depth * gap.shift, gap.width() / 5) - top);
}

bool beginsRightToLeft(const nivu::String& label) {
    const nivu::Char first = label.firstChar();
    return first.isArabicLetter() || first.isArabicDigit() || first.isArabicPunctuation() ||
           first.isHebrewLetter();
}

}  // namespace

bool EditFeatures::wetInkIsAfterDryInk(const Segment& wet, const Segment& dry,
                                       InkLayout::Direction direction, float) {
    const nivu::Rect wetBox = inkBox(wet);
    const nivu::Rect dryBox = inkBox(dry);
    return direction == InkLayout::LtoR ? wetBox.getLeft() > dryBox.getRight()
                                        : dryBox.getLeft() > wetBox.getRight();
}

// Compares heights only, however far apart the inks are sideways. The dry band grows by one shift
// upward and by one or, if wide, two downward, and the wet box must lie wholly outside it.
bool EditFeatures::wetInkIsOnADifferentLineFromDryInk(const Segment& wet, const Segment& dry,
                                                      bool wide) {
    if (dry.inkRange().has(InkItem::GuideBox))
        return false;
    const float shift = dry.midlineShift();
    const nivu::Rect line =
        adjustedToSegMidHeight(inkBox(dry), dry).adjusted(0, -shift, 0, wide ? 2 * shift : shift);
    const nivu::Rect wetBox = inkBox(wet);
    return line.getTop() > wetBox.getBottom() || wetBox.getTop() > line.getBottom();
}

bool EditFeatures::wetInkIsOnAStrictDifferentLineFromDryInk(const Segment& wet,
                                                            const Segment& dry) {
    const nivu::Rect dryBox = inkBox(dry);
    const nivu::Rect wetBox = inkBox(wet);
    const float baseline = dry.baseline();
    // Ink that the dry baseline runs through is never on another line. Otherwise all three
    // distances must reach the larger of the dry height and two midline shifts, 30 for a height of
    // 30 and a shift of 10, so one distant edge is not enough.
    if (wetBox.getTop() < baseline && baseline < wetBox.getBottom())
        return false;
    const float least = std::max(dryBox.getHeight(), 2 * dry.midlineShift());
    return std::abs(dryBox.center().y() - wetBox.center().y()) >= least &&
           std::abs(dryBox.getBottom() - wetBox.getTop()) >= least &&
           std::abs(baseline - wetBox.center().y()) >= least;
}

// Takes the pause from the dry time stamp to the start of the wet ink: stamps of 5000 and 3500 and
// a wet duration of 800 give 700, close for a limit of 1000. A wet start before the dry stamp
// gives a negative pause and counts as close.
bool EditFeatures::inksAreCloseInTime(const Segment& wet, const Segment& dry, int milliseconds) {
    const nivu::TimeStamp wetStart = wet.timeStamp().shifted(-std::int64_t{wet.duration()});
    return wetStart - dry.timeStamp() < milliseconds;
}

bool EditFeatures::wetInkOverlapsDryInk(const Segment& wet, const Segment& dry, bool wide,
                                        bool shape) {
    const float shift = dry.midlineShift();
    nivu::Rect zone = extendedToSegMidHeight(realInkBox(dry), dry)
                          .adjusted(0, -shift, 0, wide ? 2 * shift : shift);
    if (shape) {
        // The margin follows the longer side, so a flat zone of 200 by 50 still gains 10 above and
        // below.
        const float margin = 0.05f * std::max(zone.getWidth(), zone.getHeight());
        zone = zone.adjusted(-margin, -margin, margin, margin);
        if (!dry.is(InkItem::Stroke))
            zone = zone.united(arcCenterBox(dry));
    }
    return realInkBox(wet).intersects(zone);
}

// The shares describe this call alone, but insideRect, touchesMidBand and differentBaseline are
// only added to: they build on what they held before.
void EditFeatures::computeRelativeFeatures(const EditFeatures& wet, bool withIntersections) {
    const float shift = segment.midlineShift();
    const float baseline = segment.baseline();
    const nivu::String label = segment.selectedCandidate().label();
    const nivu::Rect box = inkBox(segment);
    const nivu::Rect real = realInkBox(segment);
    const nivu::Rect wetBox = realInkBox(wet.segment);
    const auto widthShare = [&wet](const nivu::Rect& zone) {
        return ratio(wet.insideWidth(zone), zone.getWidth());
    };
    const auto heightShare = [&wet](const nivu::Rect& zone) {
        return ratio(wet.insideHeight(zone), zone.getHeight());
    };

    const nivu::Rect body =
        nivu::Rect(mean(real.getX(), box.getX()), mean(real.getY(), box.getY()),
                   mean(real.getWidth(), box.getWidth()), mean(real.getHeight(), box.getHeight()))
            .adjusted(0, -0.2f * shift, 0, 0.2f * shift);
    const nivu::Rect aboveBaseline =
        extendedToSegMidHeight(real, segment).adjusted(0, -0.2f * shift, 0, 0);
    const nivu::Rect midBand = adjustedToSegMidHeight(real, segment);
    BHSR = widthShare(body);
    // Wet ink centred more than one shift below the baseline lies under the word, so its width is
    // not counted as covering it.
    HSR = wetBox.center().y() > baseline + shift ? 0 : widthShare(aboveBaseline);
    // The reverse view: how much of the wet ink's width falls on the box. For other items, or ink
    // no wider than a fifth of the shift, RHSR keeps its value.
    if (segment.is(InkItem::CharBox) && wetBox.getWidth() > shift / 5)
        RHSR = ratio(wet.insideWidth(aboveBaseline), wetBox.getWidth());
    EXHSR = widthShare(midBand.adjusted(0, -shift, 0, shift));
    UHSR = widthShare(midBand.adjusted(0, 0.8f * shift, 0, 2 * shift));
    VSR = heightShare(real.adjusted(-0.2f * shift, 0, 0.2f * shift, 0));
    MSR = std::max(widthShare(real), heightShare(real));

    for (const nivu::Path& part : insideSubPathList(wetBox))
        insideRect = insideRect.united(part.boundingRect());
    const nivu::Rect letter = extendedToSegMidWidth(body, segment);
    CV = ratio(area(real.intersected(wetBox)), area(real));
    MCV = mutualCoverage(real,
                         label.firstChar().isCJKFullSizeCharacter()
                             ? extendedToSegMidHeight(letter, segment)
                             : adjustedToSegMidHeight(letter, segment),
                         wetBox);

    for (const InkItem& item : wet.segment.items())
        touchesMidBand = touchesMidBand || item.boundingRect().intersects(midBand);
    if (std::abs(baseline - wet.segment.baseline()) > shift && !isSmallMark(label))
        differentBaseline = true;
    if (withIntersections)
        computeIntersections(wet);

    if (HSR != 0 || BHSR != 0 || EXHSR != 0 || UHSR != 0 || VSR != 0 || CV != 0 || NI != 0 ||
        MCV != 0)
        nivu::logFmt(nivu::Log::InputMethods,
                     "Feat '%s': HSR=%3.2f BHSR=%3.2f RHSR=%3.2f EXHSR=%3.2f UHSR=%3.2f VSR=%3.2f "
                     "MSR=%3.2f CV=%3.2f MCV=%3.2f NI=%4d\n",
                     label.c_str(), HSR, BHSR, RHSR, EXHSR, UHSR, VSR, MSR, CV, MCV, NI);
}

void EditFeatures::computeIntersections(const EditFeatures& wet) {
    const nivu::Rect box = inkBox(segment);
    if (!box.intersects(inkBox(wet.segment)))
        return;
    const bool isBox = segment.is(InkItem::CharBox) || segment.is(InkItem::GuideBox);
    const nivu::List<nivu::Path> own = isBox ? boxStrokes(box, segment.selectedCandidate().label())
                                             : segment.inkRange().extractPaths();
    const nivu::List<nivu::Path> wetPaths = wet.segment.inkRange().extractPaths();
    // Reset only once the boxes are known to meet; the return above leaves NI as it was. Boxes
    // have no strokes of their own, so the lines from boxStrokes are crossed in their stead.
    NI = 0;
    for (const nivu::Path& path : own)
        for (const nivu::Path& wetPath : wetPaths)
            NI += path.intersections(wetPath).size();
}

void EditFeatures::computeInBetweenFeatures(EditFeatures* before, EditFeatures* after,
                                            float midlineShift, bool narrowTop,
                                            bool deepBottom) const {
    if (!before && !after)
        return;
    const Gap gap = gapBetween(before, after, midlineShift);
    const float bandHeight = 1.5f * gap.shift;
    const auto heightShare = [&](float top) {
        return ratio(insideHeight(gap.band(top, bandHeight)), bandHeight);
    };
    // Two bands of the same height in different places: at baseline 200 and shift 10, upcut looks
    // from 185 to 200 and undcut from 190 to 205.
    const float upcut = heightShare(gap.baseline - bandHeight);
    const float undcut = heightShare(gap.baseline - gap.shift);
    float undjoin = 0;
    float linkCoverage = 0;
    if (before && after && length <= 4 * gap.width()) {
        const nivu::Rect zone = linkZone(gap, narrowTop, deepBottom);
        // Ink across two thirds of the gap already gives 1, and ink across all of it 1.5.
        undjoin = 1.5f * ratio(insideWidth(gap.onlyBetween(zone)), gap.width());
        if (undjoin != 0 && inkBox(segment).getTop() > zone.getTop())
            linkCoverage = ratio(2 * insideWidth(zone), gap.shift);
    }
    // Returning here leaves both words with the values they had, rather than writing zeros.
    if (undjoin == 0 && upcut == 0 && undcut == 0) {
        InkDebug(nivu::Log::InputMethods) << "No inbetweenfeatures computed";
        return;
    }

    const nivu::String beforeLabel = labelOf(before);
    // The word after the gap receives the results, unless it is missing or the word before begins
    // from right to left. The check on entry ensures that keeper is not null.
    EditFeatures* const keeper =
        !after || (before && beginsRightToLeft(beforeLabel)) ? before : after;
    keeper->space = gap.width() > 2 * gap.shift / 3;
    keeper->upcutR = upcut;
    keeper->undcutR = undcut;
    keeper->undjoinR = undjoin;
    keeper->undCV = linkCoverage;
    InkDebug(nivu::Log::InputMethods).nospace()
        << "Feat '" << beforeLabel.c_str() << "'<->'" << labelOf(after).c_str()
        << "': upcutR=" << upcut << " undcutR=" << undcut << " undjoinR=" << undjoin
        << " undCV=" << linkCoverage << " meanWidth=" << gap.shift << " space=" << keeper->space;
}

}  // namespace kx
