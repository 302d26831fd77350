/*
 * Tests a recognizer for handwritten formulas, from ink to a tree of segments. Helpers write or
 * draw strokes, wrap them as unread input or as boxed symbols, and flatten the resulting tree into
 * a short string. SentItems sits between recognizer and engine, notes the input that passes and
 * can make runs fail, so that the tests see what is sent again, what is only remembered and what
 * happens after a failure. The recognizer keeps its input from call to call; tests therefore pass
 * an empty field to recognize() when they need a fresh start.
 */
#include <filesystem>

#include "ink/inkdump.h"
#include "support/enginehook.h"
#include "support/inkbuilders.h"
#include "support/recognizertest.h"
#include "support/scratchfile.h"

using engineapi::MathInputInterface;
using engineapi::Reference;
using kx::Candidate;
using kx::InkField;
using kx::InkItem;
using kx::InkRange;
using kx::InkTag;
using kx::Segment;
using support::PenInk;
using support::Writer;

namespace {

class EquationRecognizer : public support::RecognizerTest {
protected:
    EquationRecognizer() : RecognizerTest(&kx::Engine::createCalcRecognizer) {
        EXPECT_TRUE(recognizer->init());
        attach("math-ak");
        attach("math-grm");
    }
};

/// Strokes that nobody has read yet, as an input method hands them over.
InkField newInk(const nivu::List<InkItem>& strokes) {
    // No test expects the label "#", so a "?" in a result comes from the recognizer and not from
    // the input.
    return InkField::fromItemList(strokes, "#", Segment::baselineUndefined, Candidate::Terminal);
}
InkField newInk(const PenInk& ink) {
    return newInk(support::strokes(ink));
}

/// Text by a steady hand.
PenInk written(const std::string& text, float x, float baseline = 100, float xHeight = 20) {
    return Writer({.alphabet = "math-ak",
                   .x = x,
                   .baseline = baseline,
                   .xHeight = xHeight,
                   .shake = 0})
        .write(text);
}

PenInk drawn(const std::vector<float>& coordinates) {
    return {Writer().draw(coordinates)};
}

PenInk together(const std::vector<PenInk>& parts) {
    PenInk all;
    for (const PenInk& part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

/// A symbol as a result is laid out.
InkField boxed(const nivu::String& label, const std::vector<nivu::Rect>& boxes) {
    InkRange ink;
    for (const nivu::Rect& box : boxes)
        ink.append(InkRange(InkItem::createCharBox(box)));
    Segment symbol = Segment::fromLabel(label, Candidate::Terminal);
    symbol.setInkRange(ink);
    return InkField::fromSegment(symbol);
}

/// The symbols, with the type and the parts of what is more than a row: "12(x 2)" is a power.
std::string structure(const Segment& segment) {
    const Candidate candidate = segment.selectedCandidate();
    if (candidate.type() == Candidate::Terminal)
        return candidate.label().c_str();
    std::string parts;
    for (const Segment& part : candidate.segments())
        parts += structure(part) + (candidate.type() == Candidate::HorizontalPair ? "" : " ");
    // Each part of a composite adds a space, and the last one is cut off: "x 2 " becomes "12(x
    // 2)". Rows are joined without spaces, as in "7(( x+1 ))". A composite without parts gives
    // empty brackets, because size() - 1 then wraps round to the largest length.
    return candidate.type() == Candidate::HorizontalPair
               ? parts
               : std::to_string(candidate.type()) + '(' + parts.substr(0, parts.size() - 1) + ')';
}

/// Notes what goes into the engine's input: "~" for a stroke, "[7]" for a known character, "!" when
/// it is emptied. The first runs can be made to fail.
class SentItems {
public:
    explicit SentItems(Reference engine) {
        text.clear();
        failures = 0;
        MathInputInterface& input = hook.operations<MathInputInterface>(engine);
        // A copy from before the replacements; with a reference, ownInput.clear would be the
        // lambda below and call itself forever.
        ownInput = input;
        input.clear = [](Reference engine, Reference input) {
            text += '!';
            return ownInput.clear(engine, input);
        };
        input.addStroke = [](Reference engine, Reference input, const float* x, int32_t strideX,
                             const float* y, int32_t strideY, int32_t count) {
            text += '~';
            return ownInput.addStroke(engine, input, x, strideX, y, strideY, count);
        };
        input.hasResult = [](Reference engine, Reference input) {
            // Takes one failure off per call, so failures = 2 makes two questions for a result
            // fail and the third reach the engine. The count then runs on below zero, which
            // changes nothing.
            return failures-- > 0 ? 0 : ownInput.hasResult(engine, input);
        };
        auto& candidates = hook.operations<engineapi::LabeledCandidatesInterface>(engine);
        ownCandidates = candidates;
        candidates.add = [](Reference engine, Reference candidates, Reference charset,
                            const _kxString* label, float score) {
            text += '[' + std::string(label->bytes, label->byteCount) + ']';
            return ownCandidates.add(engine, candidates, charset, label, score);
        };
    }

    static inline std::string text;
    static inline int failures;

private:
    static inline MathInputInterface ownInput;
    static inline engineapi::LabeledCandidatesInterface ownCandidates;
    support::EngineHook hook;
};

}  // namespace

TEST_F(EquationRecognizer, ReadsWhatAPersonWrites) {
    const PenInk bar = drawn({50, 90, 100, 90});
    const PenInk root = drawn({50, 85, 58, 80, 65, 104, 80, 55, 120, 55});
    // The numbers in structure are values of the candidate's type, so renumbering those types
    // breaks these strings. A fraction without a lower part takes the baseline of its upper part,
    // 80, and one without an upper part that of its lower part, 125. A power takes the baseline of
    // its base, 100, not that of the raised 2, 78.
    const struct {
        const char* structure;
        PenInk ink;
        float baseline, midlineShift;
    } cases[] = {
        {"12+3=", written("12+3=", 50), 99.4f, 14.9f},
        {"8(1 - x)", together({written("1", 70, 80), bar, written("x", 65, 125)}), 101.7f, 14.2f},
        {"10(1 -)", together({written("1", 70, 80), bar}), 80, 15},
        {"9(- x)", together({written("x", 65, 125), bar}), 125, 13.3f},
        {"11(√ x)+1", together({root, written("x", 90), written("+1", 130)}), 100, 13.9f},
        {"12(x 2)", together({written("x", 50), written("2", 80, 78, 12)}), 100, 13.3f},
        {"7(( x+1 ))", written("(x+1)", 50), 100, 13.9f},
        {"14(x 1 2)",
         together({written("x", 50), written("1", 80, 116, 12), written("2", 80, 78, 12)}), 100,
         13.3f},
        {"17(x 1 2)",
         together({written("x", 50), written("1", 55, 122, 10), written("2", 53, 74, 10)}), 95.2f,
         9.4f},
    };
    for (const auto& c : cases) {
        const InkField field = newInk(c.ink);
        const InkField read = recognizer->recognize(field);
        const Segment formula = read.topLevelSegment();
        EXPECT_EQ(structure(formula), c.structure);
        EXPECT_NEAR(formula.baseline(), c.baseline, 0.1f) << c.structure;
        EXPECT_NEAR(formula.midlineShift(), c.midlineShift, 0.1f) << c.structure;
        EXPECT_EQ(formula.inkRange(), field.topLevelSegment().inkRange()) << c.structure;
        EXPECT_TRUE(read.inkLayout().modifiers().has(kx::InkLayout::Calc));
    }
}

TEST_F(EquationRecognizer, SendsOnlyWhatIsNew) {
    const InkField twelve = newInk(written("12", 50));
    const InkField more = newInk(written("+3", 100)).timeShifted(1000);
    InkField rest = twelve.grafted(more);
    rest.remove(InkRange(rest.items().first()));
    const InkField half = newInk(nivu::List<InkItem>{twelve.items().first()});
    // Two boxes each, yet every symbol is sent as one known character.
    const InkField boxes = boxed("√", {{50, 60, 20, 40}, {70, 60, 40, 5}})
                               .grafted(boxed("7", {{80, 70, 16, 30}, {80, 72, 16, 10}}));
    InkField calculated = boxes.grafted(boxed("5", {{200, 70, 16, 30}}));
    // The 5 counts as a calculated result by its Transient tag: it is not sent, leaves the label
    // alone and is missing from the ink range of the reading.
    calculated.setTag(InkTag(InkTag::Transient, calculated.items().last()));
    // The cases build on each other, as the recognizer remembers what it sent; their order
    // matters. Ink in a new segment is added to what is there: "+3" costs three strokes. A missing
    // stroke forces "!" and everything again, four strokes for "2+3". So does going from one
    // stroke of a segment to both, which gives "!~~" and not "~".
    const struct {
        const char* what;
        InkField field;
        const char* sent;
        const char* label;
    } cases[] = {
        {"two strokes", twelve, "~~", "12"},
        {"the same again", twelve, "", "12"},
        {"three strokes more", twelve.grafted(more), "~~~", "12+3"},
        {"one stroke less", rest, "!~~~~", "2+3"},
        {"half a symbol", half, "!~", "1"},
        {"all of it", twelve, "!~~", "12"},
        {"characters in several boxes", boxes, "![√][7]", "√7"},
        {"the result of a calculation", calculated, "", "√7"},
    };
    const SentItems sent(engine());
    for (const auto& c : cases) {
        const InkField read = recognizer->recognize(c.field);
        EXPECT_EQ(std::exchange(SentItems::text, ""), c.sent) << c.what;
        EXPECT_EQ(read.selectedLabel(), c.label) << c.what;
        EXPECT_EQ(
            read.topLevelSegment().inkRange(),
            c.field.topLevelSegment().inkRange().substracted(c.field.tagRange(InkTag::Transient)))
            << c.what;
    }
}

TEST_F(EquationRecognizer, KeepsInkThatItCantRead) {
    const InkField one = newInk(written("1", 50)), two = newInk(drawn({80, 70, 84, 73}));
    // The first try sends new ink as strokes. If it fails, the input is emptied and the old
    // strokes go in again, with the new ink as the known character "?", which makes "~!~[?]" and
    // the reading "1?". If that fails too, or if there is not both old and new ink, everything
    // becomes a single "?".
    const struct {
        const char* what;
        InkField known, field;
        int failures;
        const char* sent;
        const char* label;
    } cases[] = {
        {"new ink alone", {}, one, 1, "~!", "?"},
        {"new ink beside old", one, one.grafted(two), 1, "~!~[?]", "1?"},
        {"all in the second try, too", one, one.grafted(two), 2, "~!~[?]!", "?"},
        {"old ink alone", one, one, 1, "!", "?"},
        {"nothing", {}, {}, 1, "!", "?"},
    };
    for (const auto& c : cases) {
        // Forgets the previous case, so that c.known alone is what the recognizer has seen.
        recognizer->recognize({});
        recognizer->recognize(c.known);
        SentItems sent(engine());
        SentItems::failures = c.failures;
        const InkField read = recognizer->recognize(c.field);
        EXPECT_EQ(SentItems::text, c.sent) << c.what;
        EXPECT_EQ(read.selectedLabel(), c.label) << c.what;
        EXPECT_EQ(read.topLevelSegment().inkRange(), c.field.topLevelSegment().inkRange())
            << c.what;
    }
}

TEST_F(EquationRecognizer, TriesNoSymbolTwiceThatItCantRead) {
    const InkField one = newInk(written("1", 50));
    const InkField two = newInk(written("2", 80)).timeShifted(1000);
    recognizer->recognize(one);
    const SentItems sent(engine());
    SentItems::failures = 1;
    InkField read = recognizer->recognize(one.grafted(two));
    // What is left is the unread 2, labelled "?" in the result. Passed back in, it goes to the
    // engine as that character and not as strokes; the "!" comes from the removed 1.
    read.remove(one.topLevelSegment().inkRange());
    SentItems::text.clear();
    EXPECT_EQ(recognizer->recognize(read).selectedLabel(), "?");
    EXPECT_EQ(SentItems::text, "![?]");
}

TEST_F(EquationRecognizer, ReadsAgainWhatComesBackAsNew) {
    const InkField one = newInk(written("1", 50));
    const InkField x = newInk(written("x", 80)).timeShifted(1000);
    const InkField half = newInk(nivu::List<InkItem>{x.items().first()});
    const struct {
        const char* what;
        InkField unread, field;
        const char* sent;
        const char* label;
    } cases[] = {
        {"all of it", x, one.grafted(x), "!~~~", "1x"},
        {"alone", x, x, "!~~", "x"},
        {"with more", half, one.grafted(x), "!~~~", "1x"},
    };
    for (const auto& c : cases) {
        recognizer->recognize({});
        recognizer->recognize(one);
        const SentItems sent(engine());
        SentItems::failures = 1;
        EXPECT_EQ(recognizer->recognize(one.grafted(c.unread)).selectedLabel(), "1?") << c.what;
        // Next the original ink comes back, not the earlier result, so its segments do not bear
        // the "?" and all strokes of the field are sent again: one for the 1 and two for the x.
        SentItems::text.clear();
        EXPECT_EQ(recognizer->recognize(c.field).selectedLabel(), c.label) << c.what;
        EXPECT_EQ(SentItems::text, c.sent) << c.what;
    }
}

TEST_F(EquationRecognizer, SurvivesAnswersThatMakeNoSense) {
    using namespace engineapi;
    // A fraction, 1 over 2x; its label is flat, with "-" for the bar.
    const InkField field =
        newInk(together({written("1", 70, 80), drawn({50, 90, 100, 90}), written("2x", 55, 130)}));
    const struct {
        const char* what;
        void (*change)(support::EngineHook& hook, Reference engine);
        const char* label;
    } cases[] = {
        {"unknown items",
         [](support::EngineHook& hook, Reference engine) {
             hook.operations<MathTerminalNodeInterface>(engine).item =
                 [](Reference, Reference, int32_t index, _kxMathItem* item) {
                     // Alternates between both ends of the integer range; neither may spoil the
                     // reading.
                     item->item = index % 2 ? INT32_MAX : INT32_MIN;
                     return true;
                 };
         },
         "1-2x"},
        {"endless lists of items",
         [](support::EngineHook& hook, Reference engine) {
             // Nothing may allocate or loop by this count; the reading has to come out as usual.
             hook.operations<MathTerminalNodeInterface>(engine).itemCount =
                 [](Reference, Reference) { return INT32_MAX; };
         },
         "1-2x"},
        {"a label that is too long",
         [](support::EngineHook& hook, Reference engine) {
             hook.operations<MathTerminalNodeInterface>(engine).label =
                 [](Reference, Reference, int32_t, Reference, _kxString* label) {
                     label->byteCount = 1000;
                     return true;
                 };
         },
         "?"},
        {"a rule that nobody knows",
         [](support::EngineHook& hook, Reference engine) {
             hook.operations<MathRuleNodeInterface>(engine).name = [](Reference, Reference,
                                                                      Reference, _kxString* name) {
                 name->byteCount = 1;
                 name->bytes[0] = '#';
                 return true;
             };
         },
         "?"},
        {"too few parts",
         [](support::EngineHook& hook, Reference engine) {
             hook.operations<MathRuleNodeInterface>(engine).childCount = [](Reference, Reference) {
                 return 0;
             };
         },
         "?"},
        {"parts that are missing",
         [](support::EngineHook& hook, Reference engine) {
             hook.operations<MathRuleNodeInterface>(engine).child =
                 [](Reference, Reference, int32_t) { return Reference(); };
         },
         "?"},
        {"no choice",
         [](support::EngineHook& hook, Reference engine) {
             hook.operations<MathChoiceNodeInterface>(engine).selectedAlternative =
                 [](Reference, Reference) { return -1; };
         },
         "?"},
        {"a tree that holds itself",
         [](support::EngineHook& hook, Reference engine) {
             hook.operations<MathRuleNodeInterface>(engine).child = [](Reference engine,
                                                                       Reference node, int32_t) {
                 // Each child is the rule node itself, so following children never reaches a leaf,
                 // and the walk has to end some other way for the "?" to come back.
                 return kxAcquireObject(engine, node);
             };
         },
         "?"},
    };
    for (const auto& c : cases) {
        // Emptied first, because a field that is already known sends nothing new; each case needs
        // a run that asks the engine for everything.
        recognizer->recognize(InkField());
        support::EngineHook hook;
        c.change(hook, engine());
        const InkField read = recognizer->recognize(field);
        EXPECT_EQ(read.selectedLabel(), c.label) << c.what;
        EXPECT_EQ(read.topLevelSegment().inkRange(), field.topLevelSegment().inkRange()) << c.what;
    }
}

TEST_F(EquationRecognizer, StopsWhenItIsTold) {
    // Static, as the callback captures nothing and its user pointer already carries the
    // recognizer.
    static int runsLeft;
    const InkField one = newInk(written("1", 50));
    const InkField more = one.grafted(newInk(written("2", 80)).timeShifted(1000));
    recognizer->setProgressCallback(
        [](int done, int, void* recognizer) {
            // A report with done == 0 marks the beginning of a run, so runsLeft = 2 cancels at the
            // start of the second. Once past zero, the counter goes negative and cancels nothing
            // more.
            if (done == 0 && --runsLeft == 0)
                static_cast<kx::Recognizer*>(recognizer)->cancel();
        },
        recognizer.get());
    runsLeft = 1;
    EXPECT_EQ(recognizer->recognize(one).selectedLabel(), "?") << "nothing was known before";
    for (const int run : {1, 2}) {
        recognizer->recognize(one);
        const SentItems sent(engine());
        SentItems::failures = 1;  // so that there is a second run
        runsLeft = run;
        // Cancelled in the first run, the new field gets an empty label; cancelled in the second,
        // after one failure, all of its ink is "?".
        EXPECT_EQ(recognizer->recognize(more).selectedLabel(), run == 1 ? "" : "?");
        // A run cancelled before its result may leave the failure unused; it must not hit the next
        // call, which has to read everything.
        SentItems::failures = 0;
        EXPECT_EQ(recognizer->recognize(more).selectedLabel(), "12") << run;
    }
}

TEST_F(EquationRecognizer, CountsItselfAsUserOfWhatIsAttached) {
    nivu::TRVResource* const alphabet = recognizer->getAlphabetKnowledge();
    nivu::TRVResource* const grammar = recognizer->getGrammar();
    ASSERT_TRUE(alphabet && grammar);
    recognizer->attachResource(nullptr);
    nivu::TRVResource* const shapes = attach("shape");
    // Replaces math-ak as the alphabet, but the older one keeps its user until detachResources().
    nivu::TRVResource* const letters = attach("en_US-ak-cur");
    EXPECT_EQ(recognizer->getAlphabetKnowledge(), letters) << "the last one counts";
    EXPECT_EQ(recognizer->getGrammar(), grammar);
    EXPECT_EQ(recognizer->getMode(), kx::Recognizer::Equation);
    for (const nivu::TRVResource* resource : {alphabet, grammar, shapes, letters})
        EXPECT_EQ(resource->users, 1) << resource->path;
    // The second round shows that detaching twice takes no user away twice: the counts stay at 0
    // instead of falling to -1.
    for (int i = 0; i < 2; ++i) {
        recognizer->detachResources();
        EXPECT_FALSE(recognizer->getAlphabetKnowledge() || recognizer->getGrammar());
        for (const nivu::TRVResource* resource : {alphabet, grammar, shapes, letters})
            EXPECT_EQ(resource->users, 0) << resource->path;
    }
}

TEST_F(EquationRecognizer, WritesItsInputForTheCurious) {
    const support::ScratchFile file;
    nivu::Log::enableSerialization(file.path);
    recognizer->recognize(boxed("7", {{80, 70, 16, 30}}).grafted(newInk(written("1", 50))));
    nivu::Log::disableSerialization();
    const std::string input = support::contentOf(file.path + "000.input");
    // The box is written as left, top, right and bottom: 80 + 16 = 96 and 70 + 30 = 100.
    EXPECT_NE(input.find("CHARACTER 80 70 96 100\nLABEL 7 1\n"), std::string::npos) << input;
    EXPECT_NE(input.find("STROKE"), std::string::npos);
}
