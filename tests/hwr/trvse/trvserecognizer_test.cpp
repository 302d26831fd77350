/*
 * Tests the handwriting recognizer through its interface, with the engine as it is or with single
 * engine functions replaced by hooks. The fields are either bare strokes that still have to be
 * read or known text built from a small notation, and the results are checked for their label,
 * their baselines and, in many tests, for holding the same ink as the field that went in. The
 * fixture's start() initialises the recognizer and then attaches an alphabet, and several tests
 * make their settings before they call it. The hooks share data with the tests through static
 * variables, as they are lambdas without captures.
 */
#include "hwr/recognizer.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "ink/inkdump.h"
#include "support/collectedlog.h"
#include "support/enginehook.h"
#include "support/inkbuilders.h"
#include "support/recognizertest.h"
#include "support/scratchfile.h"

using kx::InkField;
using kx::InkItem;
using kx::InkLayout;
using kx::InkRange;
using kx::InkTag;
using kx::Segment;

namespace {

/// A text written with a pen. What stands in [ ] is in boxes, one for each character, and what
/// stands in < > was pasted.
InkField written(const std::string& text) {
    support::Pen pen;
    kx::Candidate sentence, word;
    char ink = ' ';
    const auto finishWord = [&] {
        // Two separators in a row, as in "\n\n", call this with nothing collected between them,
        // and that must not put an empty word into the sentence.
        if (!word.isEmpty())
            sentence.append(Segment::fromCandidate(word));
        word = kx::Candidate();
    };
    for (const char c : text) {
        // The marks switch the kind of ink and do not end a word: "[a]bc<d>" becomes one word of
        // four characters, one in a box, two in strokes and one pasted. A closing mark is stored
        // like the others, and since only '[' and '<' are asked for below, it brings back the
        // strokes.
        if (std::string("[]<>").find(c) != std::string::npos) {
            ink = c;
        } else if (c == ' ' || c == '\n') {
            // The space or line break becomes a word of its own, so the word before it has to be
            // closed first to keep the order of the text.
            finishWord();
            sentence.append(pen.word(c));
        } else {
            // The additional reading "?" makes visible whether the engine is told one reading or
            // the alternatives as well: frozen ink is sent as "[a]", freezing ink as "[a?]".
            Segment character = support::withReadings(pen.character(c), {"?"});
            // The box replaces the strokes but takes over their bounding rectangle, so the
            // character stays where the pen wrote it.
            if (ink == '[')
                character.setInkRange(InkItem::createCharBox(character.inkRange().boundingRect()));
            else if (ink == '<')
                character.setInkRange(InkItem::createStringHolder(1));
            word.append(character);
        }
    }
    finishWord();
    InkField field;
    field.setTopLevelSegment(Segment::fromCandidate(sentence));
    return field;
}

class TextRecognizer : public support::RecognizerTest {
protected:
    TextRecognizer() : RecognizerTest(&kx::Engine::createHandwritingRecognizer) {}

    // ASSERT_TRUE leaves only the function it stands in. If init() fails, nothing is attached, but
    // the test that called start() goes on.
    void start(const char* alphabet = "en_US-ak-cur") {
        ASSERT_TRUE(recognizer->init());
        attach(alphabet);
    }
};

/// Ink that nobody has read yet.
InkField newInk(const support::PenInk& ink) {
    return InkField::fromItemList(support::strokes(ink));
}

/// Of the words that have ink.
nivu::List<int> baselines(const InkField& field) {
    nivu::List<int> baselines;
    for (const Segment& word : field.segments(kx::Candidate::Word)) {
        if (!word.isEmpty())
            baselines.append(nivu::toInt(word.baseline()));
    }
    return baselines;
}

/// What the engine gets, in the form that `written` reads: "~" for a stroke, in [ ] the labels of a
/// known character, in < > a text, before the components of a unit its type.
class SentInput {
public:
    // The replaced functions write down the call and answer true without passing it on. What
    // recognize() returns in the meantime therefore says nothing about the text, and the test
    // ignores it.
    explicit SentInput(_kxReference* engine) {
        using namespace engineapi;
        text.clear();
        auto& input = hook.operations<TextInputInterface>(engine);
        // Only the second unit and those after it get a space in front, so two units read as
        // "char:[a] char:[b]".
        input.startUnit = [](Reference, Reference, uint32_t unit) {
            text += text.empty() ? "" : " ";
            text += unit == unit::character ? "char:" : unit == unit::textLine ? "line:" : "text:";
            return true;
        };
        input.addGuideBox = [](Reference, Reference, float, float, float, float) {
            text += "#";
            return true;
        };
        input.addStroke = [](Reference, Reference, const float*, int32_t, const float*, int32_t,
                             int32_t) {
            text += "~";
            return true;
        };
        input.addString = [](Reference, Reference, Reference, const _kxString* string) {
            (text += '<').append(string->bytes, string->byteCount) += '>';
            return true;
        };
        // The readings of a character arrive through the hook below before the character itself,
        // so they are gathered in `labels` and taken out here. Emptying `labels` keeps them from
        // appearing again in the next character.
        input.addCharacter = [](Reference, Reference, Reference, float, float, float, float) {
            ((text += '[') += std::exchange(labels, "")) += ']';
            return true;
        };
        hook.operations<LabeledCandidatesInterface>(engine).add =
            [](Reference, Reference, Reference, const _kxString* label, float) {
                labels.append(label->bytes, label->byteCount);
                return true;
            };
    }

    // Static, because the hooks cannot capture anything. Two objects at the same time would write
    // into the same text.
    static inline std::string text;

private:
    static inline std::string labels;
    support::EngineHook hook;
};

}  // namespace

TEST_F(TextRecognizer, SendsKnownTextAsSuchAndNewInkAsStrokes) {
    const auto tagged = [](InkField field, InkTag::Name name) {
        field.setTag(InkTag(name, field.topLevelSegment().inkRange()));
        return field;
    };
    // Keeps the ink and changes only the label. `written` cannot take such characters, because it
    // goes through its text byte by byte and they have several bytes in UTF-8.
    const auto relabelled = [](const InkField& field, const char* label) {
        return InkField::fromItemList(field.items(), label);
    };
    const auto laidOut = [](InkField field, InkLayout::Modifier modifier) {
        InkLayout layout;
        layout.setModifiers(modifier);
        field.setInkLayout(layout);
        return field;
    };
    // EDTL gives each line a unit of its own and puts the line break between them into a text
    // unit. An alien '@' or '#' and a circled letter are sent as "8" in place of their own label.
    // In isolated mode "[a][b]c[d]" makes three units, because the stroke of c shares one with the
    // box of d.
    const struct {
        const char* what;
        InkField field;
        const char* sent;
        kx::Recognizer::Mode mode = kx::Recognizer::Cursive;
    } cases[] = {
        {"strokes: the engine finds the spaces", written("ab\nc"), "text:~~~"},
        {"a space between boxes", written("[a] [b]"), "text:[a][ ][b]"},
        {"a space beside pasted text", written("[a] <b>"), "text:[a]< ><b>"},
        {"strokes between known text", written("[a]bc<d>"), "text:[a]~~<d>"},
        {"several lines", written("<a>\n<b>"), "text:<a><\n><b>"},
        {"single lines", laidOut(written("<a>\n<b>"), InkLayout::EDTL),
         "line:<a> text:<\n> line:<b>"},
        {"boxes as text", laidOut(written("[a] [b]"), InkLayout::NoAddChar), "text:<a>< ><b>"},
        {"frozen strokes", tagged(written("ab"), InkTag::Frozen), "text:[a][b]"},
        {"strokes that freeze", tagged(written("ab"), InkTag::Freezing), "text:[a?][b?]"},
        {"what the alphabet lacks", tagged(written("@<#>"), InkTag::Alien), "text:[8]<8>"},
        {"Latin letters are tried all the same", tagged(written("a"), InkTag::Alien), "text:[a]"},
        {"a circled letter in a box", relabelled(written("[a]"), "ⓐ"), "text:[8]"},
        {"wide punctuation", relabelled(written("[a]"), "，"), "text:[,]"},
        {"one character after the other", written("[a][b]c[d]"), "char:[a] char:[b] char:~[d]",
         kx::Recognizer::Isolated},
    };
    // No alphabet is attached here, since the test looks at what is sent and not at what is read.
    ASSERT_TRUE(recognizer->init());
    const SentInput sent(engine());
    for (const auto& c : cases) {
        // Set for each case, as they share one recognizer and the last one needs another mode than
        // the rest.
        recognizer->setMode(c.mode);
        recognizer->recognize(c.field);
        // std::exchange hands over the text and empties it, so the next case starts from nothing.
        EXPECT_EQ(std::exchange(SentInput::text, ""), c.sent) << c.what;
    }
}

// The strokes carry no label, so the text has to come from the engine. The baselines show the line
// break: two words stand at 100 and the third at 180.
TEST_F(TextRecognizer, ReadsWhatAPersonWrites) {
    start();
    const InkField field = newInk(support::Writer().write("hello world\nink"));
    const InkField read = recognizer->recognize(field);
    EXPECT_EQ(read.selectedLabel(), "hello world\nink");
    EXPECT_EQ(read.topLevelSegment().inkRange(), field.topLevelSegment().inkRange());
    EXPECT_EQ(baselines(read), (nivu::List<int>{100, 100, 180}));
}

TEST_F(TextRecognizer, TellsTheEngineItsSettingsAndGuideLines) {
    // Created before the settings and start(), so that it also collects what is logged while the
    // engine is set up.
    const support::CollectedLog log(nivu::Flags(nivu::Log::Engines) | nivu::Log::Inputs |
                                    nivu::Log::Runs);
    recognizer->prefixReco(true);
    recognizer->setCoordinateResolution(96);
    start();
    // The values that are set decide which function is called. The line distance of 80 is sent
    // with three guide lines but not with one. Without a midline only the baseline is sent, even
    // if the ascender is 35, and the descender of 15 goes along only when midline and ascender are
    // both given. So {3, 20, 35} sends 3, 100, 80, 20, 35 and 15.
    const struct {
        int count;
        float midline, ascender;
        const char* sent;
    } cases[] = {
        {1, 0, 35, "setGuideLines_1 100 "},
        {1, 20, 0, "setGuideLines_2 100 20 "},
        {1, 20, 35, "setGuideLines_3 100 20 35 15 "},
        {3, 0, 0, "setMultipleGuideLines_1 3 100 80 "},
        {3, 20, 0, "setMultipleGuideLines_2 3 100 80 20 "},
        {3, 20, 35, "setMultipleGuideLines_3 3 100 80 20 35 15 "},
    };
    InkField field = newInk(support::Writer().write("ink"));
    for (const auto& c : cases) {
        InkLayout layout;
        layout.setGuidelines(100, 80, c.count);
        layout.setMidlineShift(c.midline);
        layout.setAscenderShift(c.ascender);
        layout.setDescenderShift(15);
        field.setInkLayout(layout);
        EXPECT_EQ(recognizer->recognize(field).selectedLabel(), "ink") << c.sent;
        // The expected texts end in a space, so that a number such as 20 is not found at the
        // beginning of a longer one.
        EXPECT_NE(log.text().find(c.sent), std::string::npos) << c.sent;
    }
    for (const char* line : {"word list size set to 4 ", "coordinate resolution set to 96 "})
        EXPECT_NE(log.text().find(line), std::string::npos) << line;
}

// A hook supplies the label for the written "o". Three spaces must shrink to one, a line break
// must become a space in isolated mode, and a leading NUL must go. Only the Chinese character,
// which counts as a word here, must carry NoSeamlessGraft.
TEST_F(TextRecognizer, TidiesTheLabelsOfTheEngine) {
    using namespace engineapi;
    static std::string said;
    const struct {
        // A std::string with its own length, because one label begins with a NUL. As a C string it
        // would end there and lose the "a".
        std::string said;
        kx::Recognizer::Mode mode;
        const char* read;
    } cases[] = {
        {"   ", kx::Recognizer::Cursive, " "},
        {"\n", kx::Recognizer::Isolated, " "},
        {std::string("\0a", 2), kx::Recognizer::Cursive, "a"},
        {"中", kx::Recognizer::Cursive, "中"},
    };
    recognizer->setModifier(kx::Recognizer::ChineseCharactersAsWords, true);
    start();
    support::EngineHook hook;
    hook.operations<CandidateIteratorInterface>(engine()).label = [](Reference, Reference,
                                                                     Reference, _kxString* label) {
        // Serves a caller that only asks for the length and one that brings a buffer. The buffer
        // must have room for said.size() bytes, so `said` may change between runs but not during
        // one.
        if (label->bytes)
            said.copy(const_cast<char*>(label->bytes), said.size());
        label->byteCount = static_cast<int64_t>(said.size());
        return true;
    };
    const InkField field = newInk(support::Writer().write("o"));
    for (const auto& c : cases) {
        said = c.said;
        recognizer->setMode(c.mode);
        const InkField read = recognizer->recognize(field);
        EXPECT_EQ(read.selectedLabel(), c.read);
        EXPECT_EQ(read.topLevelSegment().inkRange(), field.topLevelSegment().inkRange()) << c.read;
        const int flags = read.segments(kx::Candidate::Char).first().selectedCandidate().flags();
        EXPECT_EQ((flags & kx::Candidate::NoSeamlessGraft) != 0, c.said == "中") << c.read;
    }
}

TEST_F(TextRecognizer, ReadsTheSameTextWithoutWordsOrCharacters) {
    const InkField field = newInk(support::Writer().write("hello world\nink"));
    for (const kx::Candidate::Type type : {kx::Candidate::Char, kx::Candidate::Word}) {
        // The loop does not set the size back, so by the second round both Char and Word have been
        // given the size 0. Each round lets go of the resources first and then initialises and
        // attaches again.
        recognizer->setCandidateListSize(type, 0);
        recognizer->detachResources();
        start();
        EXPECT_EQ(recognizer->recognize(field).selectedLabel(), "hello world\nink") << type;
    }
}

// A line break in the known text moves the baseline by 50, from 100 to 150, and an empty line in
// between makes it 200. The new ink stands at 300 and must not shift the known words or be drawn
// into their lines.
TEST_F(TextRecognizer, KeepsTheLinesOfKnownTextBesideNewInk) {
    start();
    const InkField ink = newInk(support::Writer({.baseline = 300}).write("ink"));
    const struct {
        const char* known;
        nivu::List<int> baselines;
    } cases[] = {
        {"<ab>\n<cd>\n", {100, 150, 300}},
        {"<ab>\n\n<cd>\n", {100, 200, 300}},
        {"[ab]\n\n[cd]\n", {100, 200, 300}},
    };
    for (const auto& c : cases) {
        const InkField field = written(c.known).grafted(ink);
        const InkField read = recognizer->recognize(field);
        EXPECT_EQ(baselines(read), c.baselines) << c.known;
        EXPECT_EQ(read.topLevelSegment().inkRange(), field.topLevelSegment().inkRange());
    }
}

TEST_F(TextRecognizer, LosesNothingOfAStrokeInPieces) {
    start();
    InkField field = newInk(support::Writer().write("ink"));
    // Takes a part out of the last stroke, so that the field holds this item in pieces.
    field.remove(kx::ItemRange(field.items().last(), kx::IntegerRange(10, 15)));
    const InkField read = recognizer->recognize(field);
    InkRange ink;
    for (const Segment& character : read.segments(kx::Candidate::Char)) {
        // Checked before the range is appended, so each character is compared with those before
        // it. Together with the comparison at the end, this means that each piece of ink belongs
        // to exactly one character.
        EXPECT_FALSE(ink.intersects(character.inkRange())) << character;
        ink.append(character.inkRange());
    }
    EXPECT_EQ(ink, field.topLevelSegment().inkRange());
}

TEST_F(TextRecognizer, ReadsOneCharacterInEachBox) {
    start("en_US-ak-iso");
    support::Writer writer;
    nivu::List<InkItem> items;
    for (const char letter : {'a', ' ', 'b'}) {
        // The position grows with the number of items so far, not with the letters. With one
        // stroke for 'a' the boxes begin at 0, 100 and 150, and the box of 'b' is item 3, on which
        // the last check relies.
        const float x = 50.0f * static_cast<float>(items.size());
        items.append(InkItem::createGuideBox(nivu::Rect(x, 0, 50, 50), nivu::TimeStamp(0)));
        // The middle box stays empty and has to be read as a space.
        if (letter != ' ')
            items.extend(support::strokes(writer.writeIn({x, 0, x + 50, 50}, {&letter, 1})));
    }
    const InkField read = recognizer->recognize(InkField::fromItemList(items));
    EXPECT_EQ(read.selectedLabel(), "a b");
    EXPECT_TRUE(read.inkLayout().modifiers().has(InkLayout::Iso));
    const nivu::List<Segment> characters = read.segments(kx::Candidate::Char);
    EXPECT_EQ(characters.last().items(), items.mid(3));
}

TEST_F(TextRecognizer, SurvivesAnswersThatMakeNoSense) {
    using namespace engineapi;
    static SegmentIteratorInterface own;
    static int32_t chosen;
    static int16_t moved;
    start();
    const InkField field = newInk(support::Writer().write("ink"));
    support::EngineHook hook;
    auto& segments = hook.operations<SegmentIteratorInterface>(engine());
    // The copy must be made before the hooks are set: `segments` refers to the live table, so
    // calling inputRange through it would end in the hook itself.
    own = segments;
    segments.selectedCandidate = [](Reference, Reference) { return chosen; };
    segments.inputRange = [](Reference engine, Reference segment, _kxInputRange* range) {
        const bool isRead = own.inputRange(engine, segment, range);
        // A range without elements is left alone. A positive `moved` widens the range at both
        // ends, while a negative one pushes the ends past each other: with -3, a range from 0 to 0
        // becomes 3 to -3.
        for (uint64_t i = 0; range->elements && i < range->count; ++i) {
            _kxRangeElement& element = range->elements[i];
            element.firstUnit -= moved;
            element.firstComponent -= moved;
            element.firstItem -= moved;
            element.lastUnit += moved;
            element.lastComponent += moved;
            element.lastItem += moved;
        }
        return isRead;
    };
    // The first three choose odd candidates and leave the ranges as they are. The others choose
    // candidate 0 and shift the ranges, by up to 30000, which is close to the limit of int16_t.
    // Text and ink must come out as if the answers had been sound.
    const struct {
        int32_t chosen;
        int16_t moved;
    } cases[] = {{-1, 0}, {7, 0}, {INT32_MAX, 0}, {0, 3}, {0, -3}, {0, 30000}, {0, -30000}};
    for (const auto& c : cases) {
        chosen = c.chosen;
        moved = c.moved;
        const InkField read = recognizer->recognize(field);
        EXPECT_EQ(read.selectedLabel(), "ink") << c.chosen << ' ' << c.moved;
        EXPECT_EQ(read.topLevelSegment().inkRange(), field.topLevelSegment().inkRange());
    }
}

// A cancel from the progress callback ends the current run with an empty field and has no effect
// on the next. With setAbortIfNotGesture, text also gives an empty field, while the stroke for a
// space is read as a gesture.
TEST_F(TextRecognizer, StopsWhenItIsTold) {
    start();
    const InkField text = newInk(support::Writer().write("ink"));
    const InkField gesture = newInk({support::Writer().space()});
    recognizer->setProgressCallback(
        [](int, int, void* recognizer) { static_cast<kx::Recognizer*>(recognizer)->cancel(); },
        recognizer.get());
    EXPECT_TRUE(recognizer->recognize(text).isEmpty());
    recognizer->setProgressCallback(nullptr, nullptr);
    EXPECT_EQ(recognizer->recognize(text).selectedLabel(), "ink");
    recognizer->setAbortIfNotGesture(true);
    EXPECT_TRUE(recognizer->recognize(text).isEmpty());
    EXPECT_EQ(recognizer->recognize(gesture).selectedLabel(), nivu::Char::gestureRight);
}

TEST_F(TextRecognizer, TagsTheLinesOfPendingStrokes) {
    recognizer->setTaggingEnabled(true);
    start();
    support::Writer writer;
    const nivu::List<InkItem> lines[] = {support::strokes(writer.write("on\n")),
                                         support::strokes(writer.write("two"))};
    InkField field;
    // The second line is put in first, yet the ranges are expected from the upper line to the
    // lower. The lines must therefore be ordered by their place and not by the order of the
    // strokes.
    nivu::List<InkItem> pending = lines[1];
    pending.extend(lines[0]);
    field.setPendingStrokes(pending);
    nivu::List<kx::Recognizer::HwrTagName> tags;
    nivu::List<InkRange> ranges;
    recognizer->tag(field, tags, ranges);
    // Stops the test unless there are two tags, because the loop below reads two ranges.
    ASSERT_EQ(tags, (decltype(tags){kx::Recognizer::TextLine, kx::Recognizer::TextLine}));
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(ranges[i], InkField::fromItemList(lines[i]).topLevelSegment().inkRange());
}

TEST_F(TextRecognizer, TagsWhatTheAlphabetLacks) {
    const InkField field = support::field("aжb");
    EXPECT_EQ(recognizer->autoTagAlien(field).tags().size(), 0) << "no alphabet";
    start();
    // Only the character in the middle, number 1, is missing from the English alphabet, so the
    // tagged range must be its ink and nothing more.
    EXPECT_EQ(recognizer->autoTagAlien(field).tagRange(InkTag::Alien),
              field.segments(kx::Candidate::Char)[1].inkRange());
}

// An alphabet that comes before init() is not counted. With tagging enabled, one attach counts as
// two users and a second one makes four, and a single detachResources() gives them all back. The
// test relies on attach() returning the same resource for the same name.
TEST_F(TextRecognizer, CountsItselfAsUserOfWhatIsAttached) {
    nivu::TRVResource* const alphabet = attach("en_US-ak-cur");
    recognizer->attachResource(nullptr);
    EXPECT_EQ(alphabet->users, 0) << "there is nothing to attach it to";
    EXPECT_TRUE(recognizer->recognize(support::field("a")).isEmpty());

    recognizer->setTaggingEnabled(true);
    // The later call wins for the letters it names: n stays disabled, while k is enabled again.
    recognizer->setCharactersEnabled("nk", false);
    recognizer->setCharactersEnabled("k", true);
    start();
    EXPECT_EQ(alphabet->users, 2);
    const nivu::String read =
        recognizer->recognize(newInk(support::Writer().write("ink"))).selectedLabel();
    EXPECT_FALSE(read.contains("n")) << read;
    EXPECT_TRUE(read.contains("k")) << read;
    attach("en_US-ak-cur");
    EXPECT_EQ(alphabet->users, 4);
    recognizer->detachResources();
    EXPECT_EQ(alphabet->users, 0);
}

TEST_F(TextRecognizer, WritesItsInputForTheCurious) {
    start();
    const support::ScratchFile file;
    const std::string& path = file.path;
    nivu::Log::enableSerialization(path);
    recognizer->recognize(support::field("a"));
    recognizer->recognize(support::field("b"));
    // From here on no input is written, so the third run must not leave a file with the number
    // 002.
    recognizer->setId("oracle");
    recognizer->recognize(support::field("c"));
    nivu::Log::disableSerialization();
    // remove() tells whether the file was there, so one call checks for it and clears it away.
    EXPECT_TRUE(std::filesystem::remove(path + "000.input"));
    EXPECT_TRUE(std::filesystem::remove(path + "001.input"));
    EXPECT_FALSE(std::filesystem::remove(path + "002.input"));
}

using TextRecognizerThreads = TextRecognizer;

// A run must give either an empty field or the whole text, nothing in between. Once the other
// thread has been joined no further cancel can come, and one that came after the last run must not
// spoil the final reading.
TEST_F(TextRecognizerThreads, CancelComesAtAnyMoment) {
    start();
    const InkField text = newInk(support::Writer().write("ink"));
    std::atomic<bool> isDone = false;
    std::thread canceling([&] {
        while (!isDone)
            recognizer->cancel();
    });
    for (int i = 0; i < 20; ++i) {
        const InkField read = recognizer->recognize(text);
        // An ASSERT would leave the test with the thread still running, and destroying a
        // std::thread that has not been joined ends the program.
        EXPECT_TRUE(read.isEmpty() || read.selectedLabel() == "ink");
    }
    // Must come before join(), which would otherwise wait forever.
    isDone = true;
    canceling.join();
    EXPECT_EQ(recognizer->recognize(text).selectedLabel(), "ink");
}
