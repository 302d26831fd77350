/*
 * Has the engine read the part of a field that new ink may change, and joins the result with the
 * rest. recognize() cuts the field into what lies before, what is read and what comes after, by
 * means of the OutOfContext tag, and grafts the three together again. A second, optional
 * recognizer deals with a single handwritten character: autoIsoSegment finds it, autoIsoRecognize
 * reads it and autoIsoMerge puts the reading back. Apart from these, bracketsAsSeen mirrors
 * brackets whose label does not fit their shape or the direction of the text. The constructor
 * creates the recognizers, and init() has to succeed before they are used.
 */
#include "im/cursive/cursiverecognizer.h"

#include <algorithm>
#include <functional>
#include <string_view>

#include "bidi/bidi.h"
#include "hwr/factory.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "ink/inkfinder.h"

namespace kx {

namespace {

using Words = nivu::List<Segment>;

constexpr int autoIsoSpeedQuality = 221;

// U+FFFD is the label that CursiveOracle gives to new ink.
bool isUnread(const Segment& word) {
    return word.selectedCandidate().label().string() == std::string_view("\uFFFD");
}

bool isPlainSpace(const Segment& word) {
    return word.isWhitespace() && !word.isLineBreak();
}

/// Which words of a text the engine gets: those that new ink may change, with a neighbour or two.
class Context {
public:
    Context(const Words& words, const InkRange& outOfContext);

    Words before() const { return words.mid(0, begin); }
    Words read() const;
    Words after() const;

private:
    bool isOut(const Segment& word);
    void leaveOutFirstWords();
    void leaveOutLastWords();
    // Spaces beside a line break go with the line that is read; blanks alone are not left out.
    void trimFirstWords();
    void trimLastWords();

    // A reference, so the list has to outlive the Context. It is declared before the indices,
    // whose initial values are taken from it.
    const Words& words;
    InkFinder outOfContext;
    // The engine gets the words from `begin` up to `end`, and those from newBegin up to newEnd
    // when they lie behind.
    int begin = 0;
    int end = words.size();
    /// New ink among the last words, with the space before it. The engine gets it after the others
    /// and finds its place.
    int newBegin = words.size();
    int newEnd = words.size();
};

Context::Context(const Words& words, const InkRange& outOfContext)
    : words(words), outOfContext(outOfContext) {
    // The order counts: the search from the back stops at the `begin` that the first one found,
    // and the trimming then moves the borders that both have set.
    leaveOutFirstWords();
    leaveOutLastWords();
    trimFirstWords();
    trimLastWords();
}

Words Context::read() const {
    Words context = words.mid(begin, end - begin);
    // Take "a", space, "b", space, new ink, space, "c", where all but "a" and the ink is out of
    // context. Then `end` is 1 and the new range is 3 to 5, so the engine gets "a", space, new
    // ink.
    if (newBegin >= end)
        context.extend(words.mid(newBegin, newEnd - newBegin));
    return context;
}

Words Context::after() const {
    if (newBegin < end)
        return words.mid(end);
    // In the example of read() this gives space, "b", space, "c": the words that were skipped
    // before the new ink, then those behind it. Together, before(), read() and after() hold each
    // word once.
    Words rest = words.mid(end, newBegin - end);
    rest.extend(words.mid(newEnd));
    return rest;
}

bool Context::isOut(const Segment& word) {
    if (word.isEmpty())
        return true;
    // A word with ink but without a baseline has no place on a line yet, so it is read even when
    // the tag covers it.
    const bool isPlaced = word.baseline() != Segment::baselineUndefined || word.isWhitespace();
    return isPlaced && outOfContext.intersects(word.inkRange());
}

void Context::leaveOutFirstWords() {
    while (begin < words.size() && !isUnread(words[begin]) && isOut(words[begin]))
        ++begin;
}

void Context::leaveOutLastWords() {
    for (; end > begin; --end) {
        const Segment& word = words[end - 1];
        const bool hasNew = newBegin < newEnd;
        // The first unread word from the back is noted and passed, so that the words between it
        // and the remaining context can be left out too.
        if (isUnread(word) && !hasNew) {
            newEnd = end;
            newBegin = end - 1;
        } else if (isUnread(word) || !isOut(word) || (hasNew && word.isLineBreak())) {
            // Stops at a second unread word, at a word in context or, once new ink is found, at a
            // line break. The words skipped in between are thus on the line of the new ink.
            break;
        }
    }
    // When newBegin equals `end`, the space before the ink is in the main range already and must
    // not be added twice.
    if (newBegin > end && newBegin < newEnd && isPlainSpace(words[newBegin - 1]))
        --newBegin;
}

void Context::trimFirstWords() {
    // With "a", break, space, "b" and `begin` at "b", the space is taken back in and `begin`
    // becomes 2. The break itself stays outside.
    int lineEnd = begin;
    while (lineEnd > 0 && isPlainSpace(words[lineEnd - 1]))
        --lineEnd;
    if (lineEnd > 0 && words[lineEnd - 1].isLineBreak())
        begin = lineEnd;
    // If nothing but blanks would be left out, the text is read from its start.
    if (std::all_of(words.begin(), words.begin() + begin, std::mem_fn(&Segment::isBlank)))
        begin = 0;
}

void Context::trimLastWords() {
    // If only spaces and new ink lie between `end` and the line break, the line is read to its
    // end. The new ink is then inside the main range, and read() and after() no longer treat it
    // apart.
    int lineStart = end;
    while (lineStart < words.size() &&
           (isPlainSpace(words[lineStart]) || isUnread(words[lineStart])))
        ++lineStart;
    if (lineStart < words.size() && words[lineStart].isLineBreak())
        end = lineStart;
    // The same at the end of the text: for "a", space, new ink, `end` moves from 1 to 3 and all is
    // read in its order.
    if (std::all_of(words.begin() + end, words.end(),
                    [](const Segment& word) { return word.isBlank() || isUnread(word); }))
        end = words.size();
}

/// A field of these words, with the layout and the tags of the one that they are from.
InkField partOf(const InkField& field, Words words) {
    // A field made from words alone has neither the layout nor the tags, so both are copied.
    InkField part = InkField::fromWordSegmentList(std::move(words));
    part.setInkLayout(field.inkLayout());
    return CursiveRecognizer::transferTags(field, part);
}

bool isLoneBracket(const Segment& word) {
    const nivu::String label = word.selectedCandidate().label();
    return label.length() == 1 && label.firstChar().isPairedBracketSymbol();
}

/// Whether a bracket drawn along the path has its ends on the right, as "(" has. The end that lies
/// nearer to a side decides.
bool opensToTheRight(const nivu::Path& path) {
    // For a "(" in a box from 0 to 10, drawn from x = 9 to x = 10, the distances to left and right
    // are 9 and 1 for the first end, 10 and 0 for the last. The last is nearer to a side and has
    // the right one closer, so the result is true. The path must have at least one point.
    const nivu::Rect box = path.boundingRect();
    const auto distances = [&](const nivu::Point& end) {
        return std::pair(end.x() - box.getLeft(), box.getRight() - end.x());
    };
    const auto nearness = [](const std::pair<float, float>& distance) {
        return std::min(distance.first, distance.second);
    };
    const auto first = distances(path.elementAt(0));
    const auto last = distances(path.lastElement());
    const auto& [toLeft, toRight] = nearness(first) < nearness(last) ? first : last;
    return toRight < toLeft;
}

}  // namespace

CursiveRecognizer::CursiveRecognizer(const nivu::String& name, const InputMethodConfig* config,
                                     InputMethodRecognizerListener* listener)
    : InputMethodRecognizer(name, Cursive, config, listener) {
    // Without it no recognizer is created, and recognize() and autoIsoRecognize() return empty
    // fields.
    if (!joinedEngine)
        return;
    Engine* const engine = engineFactory.engine();
    engineRecognizer = engine->createHandwritingRecognizer();
    if (config->autoIso())
        autoIsoRecognizer = engine->createHandwritingRecognizer();
    const nivu::String language = config->locale().mid(0, 2);
    cjLocale = language == "zh" || language == "ja";
}

bool CursiveRecognizer::init() {
    // Reported here because the base class is not asked to set up anything when the second
    // recognizer is missing.
    if (config->autoIso() && !autoIsoRecognizer) {
        listener->recognizerConfigured(this, InputMethod::Error::ThreadNotStarted, nivu::String());
        return false;
    }
    if (!InputMethodRecognizer::init())
        return false;
    // A failure in there does not make init() fail; the field is then read without the second
    // recognizer.
    if (autoIsoRecognizer)
        initAutoIso();
    return true;
}

InkField CursiveRecognizer::recognize(const InkField& field) {
    if (!engineRecognizer)
        return InkField();
    InkField before;
    InkField after;
    const InkField context = filterOutOfContext(field, before, after);
    const InkField reading = engineRecognizer->recognize(context);
    // With the other words it would pass for a result, and what was to be read would be gone.
    return reading.isEmpty() ? reading : restoreOutOfContext(reading, before, after);
}

InkField CursiveRecognizer::filterOutOfContext(const InkField& field, InkField& before,
                                               InkField& after) const {
    // Both are emptied first, since restoreOutOfContext takes two empty fields to mean that the
    // reading is whole.
    before = after = InkField();
    const InkRange outOfContext = field.tagRange(InkTag::OutOfContext);
    if (outOfContext.isEmpty())
        return field;
    const Words words = field.segments(Candidate::Word);
    const Context context(words, outOfContext);
    before = partOf(field, context.before());
    after = partOf(field, context.after());
    const InkField read = partOf(field, context.read());
    const auto report = [this](const char* what, const InkField& part) {
        InkDebug(nivu::Log::InputMethods) << *this << what << part;
    };
    report("Filtered before reco context:", before);
    report("Current         reco context:", read);
    report("Filtered after  reco context:", after);
    return read;
}

InkField CursiveRecognizer::restoreOutOfContext(const InkField& reading, const InkField& before,
                                                const InkField& after) const {
    if (before.isEmpty() && after.isEmpty())
        return reading;
    // The parts are joined in this order, and all take the layout of the reading first, so that
    // they agree.
    nivu::List<InkField> parts{before, reading, after};
    for (InkField& part : parts)
        part.setInkLayout(reading.inkLayout());
    const InkField restored = InkField::grafted(parts, Candidate::Word);
    InkDebug(nivu::Log::InputMethods) << *this << "Out of context restoration gives:" << restored;
    return restored;
}

InkField CursiveRecognizer::transferTags(const InkField& from, const InkField& to) {
    InkField tagged = to;
    for (const InkTag& tag : from.tags())
        tagged = tagged.taggedWith(tag);
    return tagged;
}

Segment CursiveRecognizer::autoIsoSegment(const InkField& field) const {
    Segment found;
    for (const Segment& word : field.segments(Candidate::Word)) {
        const Candidate reading = word.selectedCandidate();
        for (const Segment& character : reading.segments()) {
            if (!character.inkRange().has(InkItem::Stroke))
                continue;
            // Gives up at a second handwritten character, or when the character is the whole word.
            // In "cat" with only the "a" handwritten, "a" is returned; with "a" and "t"
            // handwritten, or for a lone "a", the result is empty.
            if (!found.isEmpty() || reading.label().length() == 1)
                return Segment();
            found = character;
        }
    }
    return found;
}

InkField CursiveRecognizer::autoIsoRecognize(const Segment& character) const {
    InkDebug(nivu::Log::InputMethods)
        << *this << "Auto-iso recognition with detected char" << character;
    if (!autoIsoRecognizer)
        return InkField();
    // The character is read without its neighbours, so its own baseline and midline shift stand in
    // for the lines of the field. Undefined values are left unset.
    InkLayout line;
    if (character.baseline() != Segment::baselineUndefined)
        line.setGuidelines(character.baseline());
    if (character.midlineShift() != Segment::midlineShiftUndefined)
        line.setMidlineShift(character.midlineShift());
    InkField field = InkField::fromSegment(character);
    field.setInkLayout(line);
    InkField reading = autoIsoRecognizer->recognize(field);
    // The layout was made for this one reading and must not go into the field with it.
    reading.setInkLayout(InkLayout());
    return reading;
}

InkField CursiveRecognizer::autoIsoMerge(const InkField& field, const InkField& reading) const {
    InkDebug(nivu::Log::InputMethods) << *this << "Auto-iso merge with detected char" << reading;
    nivu::List<InkField> parts = field.cutAround(reading.topLevelSegment().inkRange());
    // With fewer than two parts there is no piece to replace, and the field stays as it was.
    // Otherwise the piece at index 1 is the character's ink, which gives way to the reading.
    if (parts.size() < 2)
        return field;
    parts[1] = reading;
    return InkField::grafted(parts, Candidate::Word);
}

nivu::List<CursiveRecognizer::RunType> CursiveRecognizer::listWordsRunDirections(
    const Words& words) {
    const int count = words.size();
    std::vector<int> classes;
    for (const Segment& word : words) {
        const nivu::String label = word.selectedCandidate().label();
        // The first character speaks for the whole word. Spaces and words without a label count as
        // neutral, so that they follow their neighbours: a space between two Hebrew words runs
        // from right to left.
        const int bidiClass = label.isEmpty() ? bidi::ON : label.firstChar().bidiClass();
        classes.push_back(bidiClass == bidi::S || bidiClass == bidi::WS ? bidi::ON : bidiClass);
    }
    std::vector<int> levels(classes.size());
    std::vector<int> text(classes.size());  // to be reordered, and not needed
    int baseLevel = -1;
    // Works through the words paragraph by paragraph. The pointers lead into the two vectors, so
    // the levels arrive at the index of their word, and the length returned tells where the next
    // paragraph begins.
    for (int begin = 0; begin < count;) {
        int* const paragraph = classes.data() + begin;
        int* const paragraphLevels = levels.data() + begin;
        const int length = BidiParagraph(baseLevel, paragraph, paragraphLevels, count - begin);
        BidiLines(baseLevel, text.data(), paragraph, paragraphLevels, length, nullptr);
        begin += length;
    }
    std::vector<RunType> directions;
    // Odd levels run from right to left. There is one direction for each word, which
    // bracketsAsSeen relies on when it uses the same index for both.
    for (int level : levels)
        directions.push_back(level % 2 == 1 ? bidi::UnicodeDatabase::RightToLeft
                                            : bidi::UnicodeDatabase::LeftToRight);
    return directions;
}

Segment CursiveRecognizer::fixStrokeRightToLeftBrackets(const Segment& word) {
    // The test for emptiness also guards the access to the first item below.
    if (!isLoneBracket(word) || !word.is(InkItem::Stroke) || word.isEmpty())
        return word;
    const bool isOpening = word.selectedCandidate().label().firstChar().isOpeningBracketSymbol();
    // The drawn shape is compared with the label: a "(" whose ends lie on the left is mirrored,
    // one whose ends lie on the right stays.
    if (opensToTheRight(word.items().first().path()) == isOpening)
        return word;
    InkDebug(nivu::Log::InputMethods) << "Bidi : mirroring wetWord" << word;
    return word.mirrored();
}

Segment CursiveRecognizer::fixCharBoxRightToLeftBrackets(const Segment& word, RunType direction) {
    // A typeset bracket has no drawn path to look at, so the direction of its run decides.
    if (!isLoneBracket(word) || !word.is(InkItem::CharBox) || word.isEmpty() ||
        direction != bidi::UnicodeDatabase::RightToLeft)
        return word;
    const Segment mirrored = word.mirrored();
    InkDebug(nivu::Log::InputMethods)
        << "Bidi : mirroring dryWord" << word << "to become " << mirrored;
    return mirrored;
}

nivu::List<Segment> CursiveRecognizer::bracketsAsSeen(const nivu::List<Segment>& words) {
    // Found once, from the words as they came, so that mirroring one bracket cannot change the
    // direction of another.
    const nivu::List<RunType> directions = listWordsRunDirections(words);
    Words seen;
    for (int i = 0; i < words.size(); ++i)
        seen.append(
            fixCharBoxRightToLeftBrackets(fixStrokeRightToLeftBrackets(words[i]), directions[i]));
    return seen;
}

void CursiveRecognizer::initAutoIso() {
    const nivu::String language = config->locale().mid(0, 2);
    autoIsoRecognizer->setId("auto-iso");
    autoIsoRecognizer->setSpeedQualityCompromise(autoIsoSpeedQuality);
    if (config->chineseCharsAsWords())
        autoIsoRecognizer->setModifier(Recognizer::ChineseCharactersAsWords, language == "zh");
    autoIsoRecognizer->setSpecialCharactersEnabled(false);
    autoIsoRecognizer->setCircledCharactersEnabled(language != "hi");
    autoIsoRecognizer->setCharactersEnabled("|", false);
    autoIsoRecognizer->setCoordinateResolution(config->coordinateResolution());
    // Without the recognizer autoIsoRecognize returns an empty field. Resources are loaded after
    // this point, so a failure here loads none.
    if (!autoIsoRecognizer->init()) {
        autoIsoRecognizer.reset();
        return;
    }
    // The engine is shared through the factory, so the lock is held until all resources are loaded
    // and attached. A path that gives no resource is skipped.
    const std::lock_guard<std::recursive_mutex> lock(engineFactory.resourcesMutex());
    for (const nivu::String& path : config->resources())
        if (nivu::TRVResource* resource = engineFactory.engine()->loadResourceFromFile(path))
            autoIsoRecognizer->attachResource(resource);
}

}  // namespace kx
