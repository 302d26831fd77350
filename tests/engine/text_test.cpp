/*
 * Writes texts with a simulated pen, reads them with the text recognizer or tagger, and compares
 * labels, the ink behind them, line shapes and tags. The fixture holds one input as the source for
 * both tools, one alphabet attached to both, and a subset of characters for the recognizer. A test
 * fills the input through begin() and the add methods, then read() runs the recognizer and copies
 * its result into plain Candidate and Segment values, while tags() runs the tagger. Components are
 * numbered in the order they're added, and the expected ranges depend on it.
 */
#include <thread>

#include "engine.h"
#include "support/pen.h"

using namespace engineapi;
using support::PenBox;
using support::PenInk;
using support::PenStroke;
using support::Writer;

namespace {

// Segment and Candidate contain vectors of each other. A vector may be declared with an incomplete
// element type, so this one declaration breaks the circle.
struct Candidate;

// A stretch of the input with its rival readings. In a text a segment is a word, a blank or the
// like; within a word it is a letter.
struct Segment {
    std::vector<_kxRangeElement> range;
    std::vector<Candidate> candidates;
    int32_t selected = 0;

    // The engine gives the index, so at() throws if it's out of range or there are no candidates,
    // and the test fails there.
    const Candidate& best() const { return candidates.at(selected); }
};

// One reading and the parts it divides into. The levels alternate: a text has word segments, the
// best candidate of a word has letter segments.
struct Candidate {
    std::string label;
    float score = 0;
    // Stays empty where a test states a label and a score alone, as in {"1", 1}.
    std::vector<Segment> segments = {};
};

constexpr const char* spaceGesture = "\U000F0003";

/// The components of a range, as "0-2 5".
std::string componentsOf(const std::vector<_kxRangeElement>& range) {
    // First and last are inclusive, and a single component has no dash. Which items of a component
    // belong to the range isn't shown.
    std::string text;
    for (const _kxRangeElement& element : range) {
        if (!text.empty())
            text += ' ';
        text += std::to_string(element.firstComponent);
        if (element.lastComponent != element.firstComponent)
            text += '-' + std::to_string(element.lastComponent);
    }
    return text;
}

/// A recogniser and a tagger with one alphabet and their input, in which a unit for text is open.
struct TextRecognition : EngineTest {
    // use() attaches the alphabet and opens the first unit. The disabled labels include those of
    // the gestures for space, backspace and line return, so that ordinary ink isn't read as one of
    // them; disable({}) brings them back.
    TextRecognition() {
        use("en_US-ak-cur");
        disable({"\U000F0002", spaceGesture, "\U000F0004", "\U000F0008"});
    }
    ~TextRecognition() override {
        for (const Reference object : {recognizer, tagger, input, alphabet, subset})
            release(object);
    }

    // Changes the alphabet of both tools. It ends with begin(), so ink has to be added after this
    // call, not before.
    void use(const std::string& name) {
        // Null in the first call, from the constructor. Later the old alphabet is detached from
        // both tools before its reference is given up.
        if (alphabet) {
            detach(recognizer, alphabet);
            detach(tagger, alphabet);
            release(alphabet);
        }
        alphabet = loadResource(name);
        attach(recognizer, alphabet);
        attach(tagger, alphabet);
        begin();
    }

    // Each call replaces the former subset instead of adding to it: it starts with all characters
    // enabled and takes out those given. It affects the recognizer, not the tagger.
    void disable(const std::vector<std::string>& characters) {
        const auto& operations = table<SubsetKnowledgeInterface>();
        if (subset) {
            detach(recognizer, subset);
            release(subset);
        }
        subset = create(type::subsetKnowledge);
        EXPECT_TRUE(operations.enableAllCharacters(engine, subset));
        for (const std::string& character : characters) {
            const _kxString label = kxText(character);
            EXPECT_TRUE(operations.disableCharacter(engine, subset, nullptr, &label));
        }
        attach(recognizer, subset);
    }

    void attach(Reference target, Reference object) {
        EXPECT_TRUE(table<AttachmentInterface>().attach(engine, target, object));
    }
    void detach(Reference target, Reference object) {
        EXPECT_TRUE(table<AttachmentInterface>().detach(engine, target, object));
    }
    // The size of the value is passed along, so its type has to be the one the property has.
    // Callers name it, as in set<uint32_t>(..., 3), where the literal alone would be an int.
    template <class Value>
    void set(int32_t property, Value value) {
        EXPECT_TRUE(kx.kxSetProperty(engine, recognizer, property, &value, sizeof value));
    }

    // Clearing comes first, so that components are numbered from 0 again and the new unit is the
    // one that takes what follows.
    void begin(uint32_t unit = unit::text) {
        EXPECT_TRUE(operations.clear(engine, input, nullptr));
        EXPECT_TRUE(operations.startUnit(engine, input, unit));
    }
    void add(const PenStroke& stroke) {
        constexpr int32_t stride = sizeof stroke[0];
        // An empty stroke has no first point to take an address from. This spare one gives valid
        // pointers, and the count of 0 says that nothing is there to read.
        const support::PenPoint none = {};
        const support::PenPoint& first = stroke.empty() ? none : stroke.front();
        EXPECT_TRUE(operations.addStroke(engine, input, &first.x, stride, &first.y, stride,
                                         static_cast<int32_t>(stroke.size())));
    }
    void add(const PenInk& ink) {
        for (const PenStroke& stroke : ink)
            add(stroke);
    }
    // A string is one component, however long, and has no place on the page.
    void addString(const std::string& string) {
        const _kxString label = kxText(string);
        EXPECT_TRUE(operations.addString(engine, input, nullptr, &label));
    }
    // Adds a character that is known, with one or more labels, as a single component. The order of
    // the labels is kept in the result.
    void addCharacter(const std::vector<Candidate>& labels, const PenBox& box) {
        const Reference candidates = create(type::labeledCandidates);
        for (const Candidate& candidate : labels) {
            const _kxString label = kxText(candidate.label);
            EXPECT_TRUE(table<LabeledCandidatesInterface>().add(engine, candidates, nullptr, &label,
                                                                candidate.score));
        }
        EXPECT_TRUE(operations.addCharacter(engine, input, candidates, box.left, box.top,
                                            box.width(), box.height()));
        release(candidates);
    }

    // Sets the source before each run, so recognizer and tagger can take turns on the same input.
    // The outcome is returned unchecked, for tests that expect a failure or cancel.
    bool run(Reference target, kxProgressCallback* progress = nullptr, void* user = nullptr) {
        EXPECT_TRUE(table<SourceInterface>().setSource(engine, target, input));
        return table<RunInterface>().run(engine, target, progress, user);
    }

    /// The result of the last run: its first text, or an empty one.
    Candidate result() {
        // The result object is needed just to get the iterator and is released at once;
        // candidates() releases the iterator.
        const Reference object = table<TextRecognizerInterface>().result(engine, recognizer);
        const Reference texts = table<TextResultInterface>().candidates(engine, object);
        release(object);
        const std::vector<Candidate> found = candidates(texts);
        // A stopped run has no candidates. The empty value lets callers compare its label with "".
        return found.empty() ? Candidate() : found.front();
    }
    Candidate read() {
        EXPECT_TRUE(run(recognizer)) << std::hex << error();
        return result();
    }
    // Starts afresh with a unit for text, so what was added before is dropped. Use read() to keep
    // it.
    Candidate read(const PenInk& ink) {
        begin();
        add(ink);
        return read();
    }

    // Takes over the iterator and releases it at the end. With segments() it copies the tree by
    // mutual recursion, down to candidates that have no segments, so tests can look at it after
    // later runs have changed the engine's own result.
    std::vector<Candidate> candidates(Reference iterator) {
        const auto& found = table<CandidateIteratorInterface>();
        std::vector<Candidate> result;
        for (; !found.isAtEnd(engine, iterator); found.next(engine, iterator)) {
            result.push_back({text([&](_kxString* label) {
                                  return found.label(engine, iterator, nullptr, label);
                              }),
                              found.recognitionScore(engine, iterator),
                              segments(found.segments(engine, iterator))});
        }
        release(iterator);
        return result;
    }
    std::vector<Segment> segments(Reference iterator) {
        const auto& found = table<SegmentIteratorInterface>();
        std::vector<Segment> result;
        for (; !found.isAtEnd(engine, iterator); found.next(engine, iterator)) {
            result.push_back({range([&](_kxInputRange* range) {
                                  return found.inputRange(engine, iterator, range);
                              }),
                              candidates(found.candidates(engine, iterator)),
                              found.selectedCandidate(engine, iterator)});
        }
        release(iterator);
        return result;
    }
    template <class Read>
    static std::vector<_kxRangeElement> range(Read read) {
        _kxInputRange range = {};
        EXPECT_TRUE(read(&range));
        std::vector<_kxRangeElement> elements(range.count);
        range.elements = elements.data();
        EXPECT_TRUE(read(&range));
        return elements;
    }

    // Describes the recognizer's last run, so it has to follow a read.
    std::vector<_kxTextLine> lines() {
        const auto& found = table<TextLinesInterface>();
        std::vector<_kxTextLine> lines(found.count(engine, recognizer));
        for (size_t i = 0; i < lines.size(); ++i)
            EXPECT_TRUE(found.line(engine, recognizer, static_cast<int32_t>(i), &lines[i]));
        return lines;
    }

    /// The tagger's answer, as "0: 0-4" for a line of five components.
    std::vector<std::string> tags() {
        // Runs the tagger itself, on whatever the input holds now.
        EXPECT_TRUE(run(tagger));
        const Reference list = table<TextTaggerInterface>().tags(engine, tagger);
        const Reference iterator = table<TextTagListInterface>().iterator(engine, list);
        release(list);
        const auto& found = table<TextTagIteratorInterface>();
        std::vector<std::string> tags;
        // Each tag becomes its kind and its components: "4: 0-3" is kind 4 for components 0 to 3.
        for (; !found.isAtEnd(engine, iterator); found.next(engine, iterator)) {
            tags.push_back(std::to_string(found.kind(engine, iterator)) + ": " +
                           componentsOf(range([&](_kxInputRange* range) {
                               return found.inputRange(engine, iterator, range);
                           })));
        }
        release(iterator);
        return tags;
    }

    const TextInputInterface& operations = table<TextInputInterface>();
    const Reference recognizer = create(type::textRecognizer);
    const Reference tagger = create(type::textTagger);
    const Reference input = create(type::textInput);
    // These two start as null, which tells use() and disable() in their first call that there is
    // nothing to detach or release.
    Reference alphabet = nullptr;
    Reference subset = nullptr;
};

// Gives the test with a second thread a suite name of its own, by which it can be run or left out.
struct TextRecognitionThreads : TextRecognition {};

using Labels = std::vector<std::string>;

// The selected labels side by side, so that one comparison shows how a text was divided.
Labels labelsOf(const std::vector<Segment>& segments) {
    Labels labels;
    for (const Segment& segment : segments)
        labels.push_back(segment.best().label);
    return labels;
}

}  // namespace

TEST_F(TextRecognition, ReadsWhatThePenWrites) {
    const struct {
        const char *alphabet, *text;
        bool joined = false;
    } cases[] = {
        {"en_US-ak-cur", "a"},
        {"en_US-ak-cur", "o"},  // no circle around nothing
        {"en_US-ak-cur", "The quick brown fox jumps over a lazy dog"},
        {"en_US-ak-cur", "PACK MY BOX WITH FIVE DOZEN LIQUOR JUGS"},
        {"en_US-ak-cur", "0123456789 (a+b)/2 = c-d; [x] {y} <z> 5%"},
        {"en_US-ak-cur", "\"Who?\" 'Me!' #1 @home: 3.50$ & 2,10\u20AC"},
        {"en_US-ak-cur", "~^ *_| a\\b"},
        {"en_US-ak-cur", "then he can hand\nan answer\n\"here\", and there", true},
        {"he_IL-ak-cur", "\u05E9\u05DC\u05D5\u05DD 12,5 \u05D0\u05D1\n\u05DE\u05D4 34"},
    };
    for (const auto& c : cases) {
        use(c.alphabet);
        // Five seeds give five different hands for each text, and each has to be read without a
        // mistake. The writer is made anew, so the seed alone makes the difference.
        for (uint32_t seed = 1; seed <= 5; ++seed) {
            Writer pen({.alphabet = c.alphabet, .shake = 0.03F, .joined = c.joined, .seed = seed});
            EXPECT_EQ(read(pen.write(c.text)).label, c.text);
        }
    }
}

TEST_F(TextRecognition, WritingBesideAStringIsAWordOfItsOwn) {
    Writer pen;
    const PenInk word = pen.write("an");
    // A missing blank is filled in between words, but one that the string brings along isn't
    // doubled: "The" and "The " both give "The an ox". Brackets and full stops cling to the word,
    // as in "(an.".
    for (const auto& [before, after, expected] :
         {std::tuple("The", "ox", "The an ox"), {"The ", " ox", "The an ox"}, {"(", ".", "(an."}}) {
        begin();
        addString(before);
        add(word);
        addString(after);
        EXPECT_EQ(read().label, expected);
    }
}

TEST_F(TextRecognition, KnownNumbersStayApartInAnyText) {
    use("he_IL-ak-cur");
    const PenInk letter = Writer({.alphabet = "he_IL-ak-cur", .x = 0}).write("\u05D0");
    const PenBox left(40, 70, 50, 100), right(100, 70, 110, 100);
    // Hebrew runs from right to left, so the box further right is read first, whichever was added
    // first. With the 1 at x 100 and the 2 at x 40 the text is "1 2" and then the letter at x 0;
    // with the boxes swapped it is "2 1". The blank between has an empty box, and the digits don't
    // merge into one number.
    for (const auto& [first, second, expected] :
         {std::tuple(right, left, "1 2 \u05D0"), {left, right, "2 1 \u05D0"}}) {
        begin();
        addCharacter({{"1", 1}}, first);
        addCharacter({{" ", 1}}, PenBox(0, 0, 0, 0));
        addCharacter({{"2", 1}}, second);
        add(letter);
        EXPECT_EQ(read().label, expected);
    }
}

TEST_F(TextRecognition, TellsWhichInkALetterIs) {
    Writer pen({.joined = true});
    const PenInk ink = pen.write("the an");
    const Candidate text = read(ink);
    ASSERT_EQ(labelsOf(text.segments), Labels({"the", " ", "an"}));
    EXPECT_EQ(componentsOf(text.segments[0].range), "0-2");
    // A blank has no ink, so its range names the last stroke before it, 2, and the first after it,
    // 3.
    EXPECT_EQ(componentsOf(text.segments[1].range), "2 3") << "a blank has its neighbours";

    const std::vector<Segment> letters = text.segments[0].best().segments;
    ASSERT_EQ(labelsOf(letters), Labels({"t", "h", "e"}));
    // Items are the points of a stroke, and the last one is inclusive. The h begins at point 0,
    // the e ends at the last point of ink[2], and the e starts right after the h, so no point is
    // lost or counted twice.
    const _kxRangeElement h = letters[1].range.front(), e = letters[2].range.front();
    EXPECT_EQ(h.firstItem, 0);
    EXPECT_EQ(h.lastItem + 1, e.firstItem) << "both are in one stroke";
    EXPECT_EQ(e.lastItem + 1, static_cast<int>(ink[2].size()));
}

TEST_F(TextRecognition, DividesNoDotBetweenLetters) {
    // Without a full stop the dot can't be a character of its own and has to become part of a
    // letter.
    disable({"."});  // as when it lies too high to be one
    // Twenty heights from 40 to 116 and five slopes make a hundred dots of two points each, to the
    // right of the word.
    for (float y = 40; y < 120; y += 4) {
        for (const float slope : {-4.F, -1.F, 0.F, 1.F, 4.F}) {
            PenInk ink = Writer().write("one");
            ink.push_back({{200, y, 5000}, {204, y + slope, 5010}});
            const Candidate text = read(ink);
            // Two letters sharing the dot would have one point each. One of them would then have a
            // range that ends at item 0, which is what this rules out.
            for (const Segment& letter : text.segments.back().best().segments)
                EXPECT_GT(letter.range.front().lastItem, 0) << text.label << y << " " << slope;
        }
    }
}

TEST_F(TextRecognition, KnownTextKeepsItsPlaceAndItsLabels) {
    Writer pen;
    const PenInk in = pen.write("in ");
    // The o is written to find out where it would stand. Its ink isn't added; its box goes to the
    // known character.
    const PenBox box(pen.write("o"));
    const PenBox nowhere(0, 0, 0, 0);
    begin();
    addCharacter({{"x", 0.5F}, {"y", 0.9F}}, box);
    addCharacter({{" ", 1}}, nowhere);
    // Starts 10 to the right of the first box, so it follows that character in the text.
    addCharacter({{"8", 1}}, PenBox(box.right + 10, box.top, box.right + 20, box.bottom));
    add(in);  // written last, before the others
    addString("\n");
    addString("ab");
    const Candidate text = read();
    // Characters and ink are sorted by place, so "in", the components 3 to 5, comes before
    // component 0. Strings have no place and stay where they were added. Of the two labels the y
    // is selected, for its score of 0.9 against 0.5.
    EXPECT_EQ(labelsOf(text.segments), Labels({"in", " ", "y", " ", "8", "\n", "ab"}));
    const Segment y = text.segments[2].best().segments.front();
    // The candidates keep the order in which they were given; the higher score changes the
    // selection, not the list.
    EXPECT_EQ(y.candidates[0].label + y.candidates[1].label, "xy");
    EXPECT_EQ(componentsOf(text.segments[3].range), "0 2")
        << "so that the system finds component 1";
    EXPECT_EQ(componentsOf(text.segments[6].range), "7");
}

TEST_F(TextRecognition, AUnitForACharacterGivesOne) {
    use("en_US-ak-iso");
    // Drops the unit for text that use() has opened. Calling begin() here would open another one
    // ahead of the boxes.
    EXPECT_TRUE(operations.clear(engine, input, nullptr));
    Writer pen;
    float x = 0;
    // The empty entry is a box without ink, which is read as a blank. Three characters stand for
    // the middle one with a circle around it.
    for (const std::string letter : {"H", "", "\"", ".", "(x)", "(#)"}) {
        const PenBox box(x, 0, x + 50, 50);
        EXPECT_TRUE(operations.startUnit(engine, input, unit::character));
        EXPECT_TRUE(operations.addGuideBox(engine, input, x, 0, 50, 50));
        const bool isCircled = letter.size() == 3;
        PenInk ink;
        // `isCircled` counts as 0 or 1 here: "H" is taken from position 0, the x of "(x)" from
        // position 1.
        if (!letter.empty())
            ink = pen.writeIn(box, letter.substr(isCircled, 1));
        if (isCircled)
            ink.push_back(pen.circle(ink));
        add(ink);
        x += 50;
    }
    const Candidate text = read();
    // The circle is kept as a pair of marks around the x, whereas the circled # comes out as a
    // plain "#".
    EXPECT_EQ(labelsOf(text.segments), Labels({"H", " ", "\"", ".", "\U000F0000x\U000F0001", "#"}));
    // Even the box without ink has a range of one element.
    EXPECT_EQ(text.segments[1].range.size(), 1U);
    // Units for single characters make no lines.
    EXPECT_TRUE(lines().empty());
}

TEST_F(TextRecognition, GesturesAreSeenAtOnce) {
    // Enables the gestures that the fixture has switched off.
    disable({});
    Writer pen;
    const PenInk word = pen.write("an");
    // Puts a stroke behind the word, to show that a gesture is also seen when writing comes before
    // it.
    const auto after = [&](const PenStroke& stroke) {
        PenInk ink = word;
        ink.push_back(stroke);
        return ink;
    };
    const struct {
        PenInk ink;
        const char* label;  // null: writing
    } cases[] = {
        {{pen.space()}, spaceGesture},
        {{pen.backspace()}, "\U000F0002"},
        {{pen.lineReturn()}, "\U000F0004"},
        {after(pen.space()), "an\U000F0003"},
        {word, nullptr},
        {{pen.circle(word)}, nullptr},
        {{pen.scratchOut(word)}, nullptr},
        {{pen.tap(word)}, nullptr},
    };
    for (const auto& c : cases) {
        begin();
        add(c.ink);
        // Goes on at 0 and from 7 percent upwards, and cancels at anything between: 3 of 100 stops
        // the run, 10 of 100 doesn't. A gesture has to be settled without a report from that gap,
        // while ordinary writing makes one and is canceled.
        const auto stopAtWriting = [](uint32_t done, uint32_t total, void*) {
            return done == 0 || static_cast<float>(done) / static_cast<float>(total) >= 0.07F;
        };
        EXPECT_EQ(run(recognizer, stopAtWriting), c.label != nullptr);
        EXPECT_EQ(error(), c.label ? error::none : error::canceled);
        EXPECT_EQ(result().label, c.label ? c.label : "") << "a stopped run has no result";
    }
}

TEST_F(TextRecognition, CircledTextStandsBetweenMarks) {
    Writer pen;
    const PenInk before = pen.write("see  "), letter = pen.write("A");
    PenInk ink = before;
    ink.insert(ink.end(), letter.begin(), letter.end());
    ink.push_back(pen.circle(letter));
    const Candidate text = read(ink);
    ASSERT_EQ(labelsOf(text.segments), Labels({"see", " ", "\U000F0000A\U000F0001"}));
    // Components 0 to 2 are the word before. The circle, added last, is component 5 and belongs to
    // the same segment as the letter inside it.
    EXPECT_EQ(componentsOf(text.segments[2].range), "3-5");
}

TEST_F(TextRecognition, ListsDisabledCharactersAndLexiconsCount) {
    Writer pen;
    const PenInk ink = pen.write("clay");
    set<uint32_t>(property::characterListSize, 3);
    set<uint32_t>(property::wordListSize, 4);
    const Candidate text = read(ink);
    // Each list has exactly the length that was set, four words and three characters.
    EXPECT_EQ(text.segments[0].candidates.size(), 4U);
    for (const Segment& letter : text.segments[0].best().segments) {
        EXPECT_EQ(letter.candidates.size(), 3U);
        // The best score comes first, and none is above 1.
        EXPECT_GE(letter.candidates[0].score, letter.candidates[1].score);
        EXPECT_LE(letter.candidates[0].score, 1);
    }
    // The runner-up of the word list goes into the lexicon, and the same ink must then be read as
    // that word. This shows the lexicon at work without relying on a particular word.
    const std::string second = text.segments[0].candidates[1].label;

    const Reference lexicon = create(type::lexicon);
    const _kxString word = kxText(second);
    EXPECT_TRUE(table<LexiconInterface>().addWord(engine, lexicon, nullptr, &word));
    // Compiled after the word is added and before it's attached.
    EXPECT_TRUE(table<CompilationInterface>().compile(engine, lexicon, nullptr, nullptr));
    attach(recognizer, lexicon);
    EXPECT_EQ(read(ink).label, second);
    // Removed again, so that the last check depends on the disabled character alone.
    detach(recognizer, lexicon);
    release(lexicon);

    disable({"c"});
    EXPECT_NE(read(ink).label[0], 'c');
}

TEST_F(TextRecognition, LinesTellTheirShape) {
    // With a line gap of 100 the first line stands on 200 and the next one the pen writes on 300.
    Writer pen({.baseline = 200, .xHeight = 20, .lineGap = 100});
    const PenInk first = pen.write("a level line\n"), second = pen.write("and another");
    begin();
    add(first);
    addString("\n");
    addString("typed");
    addString("\n");
    addString("more");
    addString("\n");
    add(second);
    EXPECT_EQ(read().label, "a level line\ntyped\nmore\nand another");
    const std::vector<_kxTextLine> level = lines();
    // The two typed lines between the written ones count as one entry, so four lines of text give
    // three.
    ASSERT_EQ(level.size(), 3U);
    EXPECT_NEAR(level[0].baseline, 200, 2);
    // The distance from baseline to midline, which is the x-height of the writer.
    EXPECT_NEAR(level[0].midlineShift, 20, 2);
    EXPECT_EQ(level[1].baseline, 0) << "the lines without strokes";
    EXPECT_NEAR(level[2].baseline, 300, 2);

    // Lifts each point by a tenth of its x, since y grows downwards. The slope is then -0.1, and
    // near x = 0 the baseline stays close to 200.
    PenInk rising = first;
    for (PenStroke& stroke : rising) {
        for (support::PenPoint& point : stroke)
            point.y -= point.x / 10;
    }
    EXPECT_EQ(read(rising).label, "a level line");
    EXPECT_NEAR(lines().at(0).skew, -0.1, 0.01);
    EXPECT_NEAR(lines().at(0).baseline, 200, 5);
}

TEST_F(TextRecognition, TagsLinesAndWhatIsCrossedOut) {
    Writer pen;
    const PenInk first = pen.write("we do\n"), second = pen.write("not go");
    begin();
    add(first);           // 0-3
    addString("string");  // 4
    addString("\n");
    addString("\n");
    add(second);  // 7-12
    addString("end");
    add(pen.write("\nan"));  // 14-15
    // The typed "string" and "end" join the line they were added to. The line breaks, 5 and 6, are
    // in no tag, and the last ink starts a new line by its place alone.
    EXPECT_EQ(tags(), Labels({"0: 0-4", "0: 7-13", "0: 14-15"}));

    begin();
    add(first);
    addString("\n");      // 4
    addString("string");  // 5, no place tells where
    add(pen.tap(first));  // 6
    // The tap comes last but lies on the first line, so it is counted there. The string behind the
    // line break has a line to itself.
    EXPECT_EQ(tags(), Labels({"0: 0-3 6", "0: 5"}));

    begin();
    add(second);
    const PenInk word(second.begin(), second.begin() + 4);  // "t" has two strokes
    // Crosses out the first word, its strokes 0 to 3. The line that does it is stroke 6.
    add(pen.strikeThrough(word));
    // Kind 4 has the strokes that are crossed out, kind 3 the stroke that crosses them, and kind 0
    // the whole line with both.
    EXPECT_EQ(tags(), Labels({"0: 0-6", "4: 0-3", "3: 6"}));
    // Sensitivity 0 turns the kinds 1 to 11 off. The same input then gives the line and nothing
    // else.
    for (int32_t kind = 1; kind < 12; ++kind)
        EXPECT_TRUE(table<TextTaggerInterface>().setSensitivity(engine, tagger, kind, 0));
    EXPECT_EQ(tags(), Labels({"0: 0-6"}));
}

TEST_F(TextRecognition, SaysWhatIsMissing) {
    EXPECT_TRUE(read().label.empty()) << "an empty input is no failure";
    EXPECT_TRUE(lines().empty());
    detach(recognizer, alphabet);
    EXPECT_FALSE(run(recognizer));
    EXPECT_EQ(error(), error::missingAlphabetKnowledge);
    // Put back, so that the source is the one thing missing in the next run.
    attach(recognizer, alphabet);
    EXPECT_TRUE(table<SourceInterface>().clearSource(engine, recognizer, nullptr));
    // Called directly, because the fixture's run() would set the source again.
    EXPECT_FALSE(table<RunInterface>().run(engine, recognizer, nullptr, nullptr));
    EXPECT_EQ(error(), error::missingSource);
}

TEST_F(TextRecognition, StrangeInkIsReadLikeAnyOther) {
    // The largest float is about 3.4e38, so the distance between `huge` and its negative overflows
    // to infinity.
    constexpr float nan = std::numeric_limits<float>::quiet_NaN(), huge = 3e38F;
    Writer pen;
    const PenInk word = pen.write("ink");
    // Not a number, no points, no extent, extreme distance and sheer amount. Two cases add an
    // ordinary stroke, so there is also something to read beside the strange one.
    const struct {
        const char* what;
        PenInk ink;
    } cases[] = {
        {"no numbers", {{{nan, nan, 0}, {nan, 5, 0}}, {{5, nan, 0}}}},
        {"no points", {{}, {}}},
        {"one point, many times", PenInk(50, {{3, 3, 0}})},
        {"far away", {{{huge, huge, 0}, {-huge, -huge, 0}}, {{huge, -huge, 0}}, word[0]}},
        {"a very long stroke", {PenStroke(100000, {1, 1, 0}), word[0]}},
        {"many strokes in one place", PenInk(5000, word[0])},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        for (const uint32_t unit : {unit::text, unit::textLine, unit::character}) {
            begin(unit);
            add(c.ink);
            const Candidate text = read();
            // best() throws for a segment without candidates, so this also demands a reading for
            // each segment.
            for (const Segment& word : text.segments)
                EXPECT_GE(word.best().score, 0);
            tags();
            // Reading again after the tagger has run must give the same label, so neither run may
            // change the input.
            EXPECT_EQ(read().label, text.label);
        }
    }
}

TEST_F(TextRecognitionThreads, RecognisersShareAnAlphabet) {
    Writer pen;
    const PenInk ink = pen.write("shared knowledge");
    // Each thread works with its own recognizer, while the engine, the alphabet and the input are
    // used by both at the same time.
    const auto work = [&](Reference mine, Reference source) {
        const auto& sources = table<SourceInterface>();
        for (int i = 0; i < 20; ++i) {
            EXPECT_TRUE(sources.setSource(engine, mine, source));
            EXPECT_TRUE(table<RunInterface>().run(engine, mine, nullptr, nullptr));
        }
    };
    // The input is filled before the thread starts and isn't touched until both have finished.
    add(ink);
    const Reference other = create(type::textRecognizer);
    attach(other, alphabet);
    std::thread thread(work, other, input);
    work(recognizer, input);
    // The thread still uses `other`, so it has to end before that is released.
    thread.join();
    release(other);
    EXPECT_EQ(result().label, "shared knowledge");
}
