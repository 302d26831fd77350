#pragma once

#include <optional>
#include <vector>

#include "im/edit/editfeatures.h"

// What scratches out, and what only looks like it. Letters, symbols and figures go to and fro too,
// those of each kind of writing in their own way.

namespace kx {

/// How surely wet ink is a scribble by its shape, from 0 to 1; its absolute features are known.
float scribbleRating(const EditFeatures& wet);
/// The same for a scribble on a sketch that erases nothing. Against the lines of a drawing any
/// zigzag counts as straight; by itself it must be, or it is a spring or a wave.
float missedScribbleRating(EditFeatures wet);

// Strokes are judged one by one too, before it is known which belong together.

/// The old letters or symbols under and beside the strokes.
struct Letters {
    const nivu::List<EditFeatures*>& list;
    float midlineShift;  ///< the mean
};

/// A stroke with the few features that the questions below need.
EditFeatures measuredAlone(const InkItem& stroke, WritingKind kind = WritingKind::Text);
/// Whether a stroke goes to and fro as no letter does: an "M" and a "W" are zigzags too.
bool isScribble(const EditFeatures& stroke, const Letters& letters);
/// Whether a stroke that follows a scribble erases too, and begins no new text.
bool goesOnErasing(const EditFeatures& stroke, const Letters& letters);
/// Whether the strokes scratch out in one go or in several.
bool isScratchOut(const nivu::List<InkItem>& strokes, const Letters& letters);
/// Whether they do so even over a word that is still being written. Over a single letter it may be
/// the pen that goes round again, makes it bolder or fills it.
bool isScratchOutOfNewWord(const nivu::List<InkItem>& strokes, const Letters& letters);
/// Whether a stroke strikes old letters out, or old digits of a calculation, whatever comes next.
/// The bar of a "t" may look like that; then the next stroke is the stem.
bool isStrike(const EditFeatures& stroke, const InkItem& next, const Letters& letters);
/// Whether a stroke that comes after an erasing one may be a word of joined letters. That goes up
/// and down like a scratch, but nobody begins it at once.
bool mayBeNewWord(const EditFeatures& stroke, const InkItem& erasing);
/// Mends the scratch-out score of wet ink: that of a zigzag misjudges an "M", and several scratches
/// that are no zigzag together.
void judgeScratchOut(EditFeatures& wet, const Letters& letters);

/// Letters that have just been erased. Many people cross out with several strokes, and the later
/// ones find nothing left.
class Erasure {
public:
    /// Nothing on a sketch, nor where only signs or ideographs were: what is drawn or written there
    /// next may as well begin with a level stroke.
    static std::optional<Erasure> by(const InkItem& stroke, const Letters& letters,
                                     WritingKind kind);
    /// Whether a stroke only erases once more, and is no text. Remembers it then: yet another one
    /// may follow.
    bool goesOnWith(const InkItem& stroke, const std::vector<EditFeatures>& lettersLeft);

private:
    bool isErasing(const EditFeatures& stroke, bool isAtOnce);

    std::vector<EditFeatures> letters;
    float midlineShift = 0;
    WritingKind kind = WritingKind::Text;
    bool isStrike = false;  ///< and no scratch
    InkItem last;           ///< of its strokes
};

}  // namespace kx
