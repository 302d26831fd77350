/*
 * Gathers the ink that should stay active around a word: its neighbours, and the pieces of an
 * e-mail or web address. Finding and gathering both go through the word list with WordWalk, which
 * counts the boundaries crossed. For an address, its sign or prefix is first sought on both sides
 * of the word, and the ink is then gathered from there. The ranges returned are ink to keep; no
 * tag is changed here.
 */
#include "im/text/textoracle.h"

#include <algorithm>

#include "hwr/factory.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "ink/tree/reading.h"

namespace kx {

namespace {

using Words = nivu::List<Segment>;

// A word with no label counts as a gap, as a blank does.
bool isRealWord(const Segment& word) {
    const Candidate reading = word.selectedCandidate();
    return !reading.label().isEmpty() && !reading.isWhitespace();
}

/// Whether the word at the position is there, has ink and shows a hyphen to its neighbour.
bool showsHyphen(const Words& words, int position, nivu::Char (nivu::String::*side)() const) {
    // Lets callers ask beyond either end of the list.
    if (position < 0 || position >= words.size() || words[position].isEmpty())
        return false;
    return (labelOf(words[position]).*side)() == '-';
}

/// Goes from word to word. What lies between two words is a boundary, unless a hyphen touches it;
/// an ideograph is a word of its own.
class WordWalk {
public:
    WordWalk(const Words& words, int start, int count, int step, bool stopAtLineBreak)
        : words(words), at(start), budget(count), step(step), stopAtLineBreak(stopAtLineBreak) {}

    bool isOnWord() const {
        // With a budget of 1 over "a b c", the walk visits a, a blank, b and the second blank:
        // reaching b uses up the budget, and the boundary then pending stops it before c.
        return at >= 0 && at < words.size() && (budget > 0 || (budget == 0 && !boundaryPending));
    }
    int position() const { return at; }
    const Segment& word() const { return words[at]; }

    void goOn() {
        // Set before the charge below, so an ideograph costs one boundary with or without a blank
        // before it.
        if (labelOf(word()).firstChar().isCJCharacter())
            boundaryPending = true;
        // A negative budget ends the walk whatever is pending; the word with the break has still
        // been visited.
        if (stopAtLineBreak && word().isLineBreak())
            budget = -1;
        if (isRealWord(word())) {
            // Charged when the next real word is reached, so several blanks in a row cost one
            // boundary.
            budget -= boundaryPending;
            boundaryPending = false;
        } else if (!touchesHyphen()) {
            boundaryPending = true;
        }
        at += step;
    }

    bool touchesHyphen() const {
        return showsHyphen(words, at - 1, &nivu::String::lastChar) ||
               showsHyphen(words, at + 1, &nivu::String::firstChar);
    }

private:
    const Words& words;
    int at;
    int budget;  ///< how many boundaries may still be crossed
    const int step;
    const bool stopAtLineBreak;
    bool boundaryPending = false;
};

}  // namespace

TextOracle::TextOracle(const InputMethodConfig* config, EditListener* listener)
    : EditOracle(config, listener) {
    if (joinedEngine)
        recognizer = engineFactory.engine()->createHandwritingRecognizer();
}

// Starts at the given word itself, so a hit there is found in either direction.
int TextOracle::surroundingWordsFind(const nivu::String& text, const Words& words, int start,
                                     int count, int step, bool stopAtLineBreak) const {
    for (WordWalk walk(words, start, count, step, stopAtLineBreak); walk.isOnWord(); walk.goOn())
        if (labelOf(walk.word()).contains(text))
            return walk.position();
    return -1;
}

// Leaves out the word at the index; the address searches below add it themselves.
InkRange TextOracle::surroundingWordsRange(const Words& words, int index, int count, int step,
                                           bool stopAtLineBreak,
                                           const nivu::String& directionName) const {
    InkRange ink;
    InkRange gap;
    for (WordWalk walk(words, index + step, count, step, stopAtLineBreak); walk.isOnWord();
         walk.goOn()) {
        const Segment& word = walk.word();
        if (!isRealWord(word)) {
            if (walk.touchesHyphen())
                InkDebug(nivu::Log::InputMethods) << *this << "Skipped semantic bounds around -";
            gap.append(word.inkRange());
            continue;
        }
        // A gap joins once a real word follows it, so blanks at the end of the walk are left out.
        // A gap of guide boxes is dropped.
        if (!gap.is(InkItem::GuideBox))
            ink.append(gap);
        gap = InkRange();
        ink.append(keptActive(word, directionName));
    }
    return ink;
}

InkRange TextOracle::surroundingEmailRange(const Words& words, int index,
                                           bool stopAtLineBreak) const {
    InkRange ink;
    for (const int step : {-1, 1}) {
        const int sign =
            surroundingWordsFind("@", words, index, step == -1 ? 3 : 2, step, stopAtLineBreak);
        if (sign == -1)
            continue;
        // Reaches 3 boundaries back from the sign and 2 onwards, whichever side of the word it was
        // found on.
        ink.append(surroundingWordsRange(words, sign, 3, -1, stopAtLineBreak, "email"));
        ink.append(keptActive(words[sign], "email"));
        ink.append(surroundingWordsRange(words, sign, 2, 1, stopAtLineBreak, "email"));
    }
    return ink;
}

InkRange TextOracle::surroundingURLRange(const Words& words, int index,
                                         bool stopAtLineBreak) const {
    InkRange ink;
    for (const int step : {-1, 1}) {
        int start = surroundingWordsFind("http", words, index, 2, step, stopAtLineBreak);
        // Sought only when no word in reach has the other prefix, so an address with both is
        // gathered from its "http".
        if (start == -1)
            start = surroundingWordsFind("www", words, index, 2, step, stopAtLineBreak);
        if (start == -1)
            continue;
        ink.append(keptActive(words[start], "URL"));
        // Goes forward only, as the prefix opens the address.
        ink.append(surroundingWordsRange(words, start, 2, 1, stopAtLineBreak, "URL"));
    }
    return ink;
}

bool TextOracle::shouldFreezeLine(int line, bool wholeLines) const {
    const nivu::List<float>& written = context->pendingStrokeLines;
    if (!wholeLines ||
        std::find(written.begin(), written.end(), static_cast<float>(line)) != written.end())
        return false;
    InkDebug(nivu::Log::InputMethods) << *this << "Freezing line" << line;
    return true;
}

InkRange TextOracle::keptActive(const Segment& word, const nivu::String& reason) const {
    // The reason goes into the log and has no say in the ink returned.
    InkDebug(nivu::Log::InputMethods)
        << *this << "Keeping" << reason.c_str() << "word" << word << "active";
    return word.inkRange();
}

}  // namespace kx
