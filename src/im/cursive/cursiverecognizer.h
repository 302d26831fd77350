#pragma once

#include <memory>

#include "im/inputmethodrecognizer.h"

namespace kx {

/// Reads the words that new ink may have changed, and merges the reading into the text.
///
/// What the oracle tagged as out of context is kept from the engine. When a result holds just one
/// new character, a second recogniser may read that character by itself.
class CursiveRecognizer : public InputMethodRecognizer {
public:
    using RunType = bidi::UnicodeDatabase::runType;

    CursiveRecognizer(const nivu::String& name, const InputMethodConfig* config,
                      InputMethodRecognizerListener* listener);

    bool init() override;
    InkField recognize(const InkField& field) override;
    /// Frozen, alien and circled ink keeps the reading that it had in the given field. An empty
    /// result changes nothing.
    InkField merge(const InkField& given, const InkField& result) const override;

    /// Takes the words out that stand before and after the context of the new ink.
    InkField filterOutOfContext(const InkField& field, InkField& before, InkField& after) const;
    InkField restoreOutOfContext(const InkField& reading, const InkField& before,
                                 const InkField& after) const;
    static InkField transferTags(const InkField& from, const InkField& to);

    /// The one character with strokes, if there is just one and it is not a word by itself.
    Segment autoIsoSegment(const InkField& field) const;
    InkField autoIsoRecognize(const Segment& character) const;
    /// The field with that character as it was read alone.
    InkField autoIsoMerge(const InkField& field, const InkField& reading) const;

    /// One per word: right to left or left to right.
    static nivu::List<RunType> listWordsRunDirections(const nivu::List<Segment>& words);
    // Text holds a bracket that opens as "(" in both directions, but from right to left one sees
    // ")". These two give a lone bracket the label of what one sees.
    /// By the side to which the stroke opens.
    static Segment fixStrokeRightToLeftBrackets(const Segment& word);
    /// By the direction of the text around the box.
    static Segment fixCharBoxRightToLeftBrackets(const Segment& word, RunType direction);
    /// Both, for the words of a text.
    static nivu::List<Segment> bracketsAsSeen(const nivu::List<Segment>& words);

protected:
    std::unique_ptr<Recognizer> autoIsoRecognizer;  ///< null when it is not wanted or not ready
    bool cjLocale = false;                          ///< Chinese or Japanese

private:
    void initAutoIso();
    InkField normalizedReading(const InkField& result, bool rightToLeft) const;
    /// Words of settled ink as they were in the text, the others as they were read.
    nivu::List<Segment> mergedWords(const nivu::List<Segment>& read, const InkField& text,
                                    const InkRange& settled, bool bothWays) const;
};

}  // namespace kx
