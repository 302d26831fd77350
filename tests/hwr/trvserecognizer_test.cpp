/*
 * Checks what the recogniser hands to the handwriting engine, not what the engine makes of it.
 * Fields built from a small text notation go through `recognize`, while replaced engine entry
 * points write what they receive into one static text in nearly the same notation. Each case
 * compares that text with its expectation. The fixture sets up the shared engine and, when a test
 * ends, checks that its resources and objects have been given back. The recogniser is initialised
 * before the entry points are replaced, and `SentInput` has to live until the last case is done.
 */
#include "hwr/recognizer.h"

#include <gtest/gtest.h>

#include "hwr/factory.h"
#include "support/enginehook.h"
#include "support/inkbuilders.h"

using kx::engineFactory;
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
    // The last bracket seen decides the ink of what follows. A closing bracket matches neither '['
    // nor '<', so in "[a]b" the a gets a box and the b keeps its strokes.
    char ink = ' ';
    const auto finishWord = [&] {
        // Without this test two blanks in a row, or one at the start, would put an empty word into
        // the sentence.
        if (!word.isEmpty())
            sentence.append(Segment::fromCandidate(word));
        word = kx::Candidate();
    };
    for (const char c : text) {
        if (std::string("[]<>").find(c) != std::string::npos) {
            ink = c;
        } else if (c == ' ' || c == '\n') {
            finishWord();
            // The blank is a word of its own in the sentence, placed after the word that it ends.
            sentence.append(pen.word(c));
        } else {
            Segment character = pen.character(c);
            // The box takes the bounds of the strokes it replaces, so the character keeps its
            // place and size.
            if (ink == '[')
                character.setInkRange(InkItem::createCharBox(character.inkRange().boundingRect()));
            else if (ink == '<')
                character.setInkRange(InkItem::createStringHolder(1));
            word.append(character);
        }
    }
    // No blank follows the last word, so it is still waiting here.
    finishWord();
    InkField field;
    field.setTopLevelSegment(Segment::fromCandidate(sentence));
    return field;
}

/// A text recogniser of the shared engine.
class TextRecognizer : public testing::Test {
protected:
    TextRecognizer() {
        EXPECT_TRUE(engineFactory.createEngine());
        recognizer.reset(engineFactory.engine()->createHandwritingRecognizer());
    }
    ~TextRecognizer() override {
        // The recogniser has to go first, because it uses the engine's resources and would be
        // counted as a user below.
        recognizer.reset();
        EXPECT_TRUE(engineFactory.engine()->releaseResources()) << "resources with users";
        // Starts at -1, so that a query which writes nothing is not taken for a count of zero.
        int32_t count = -1;
        kxGetTypeProperty(engine(), engineapi::type::userObjects,
                          engineapi::property::userObjectCount, &count, sizeof count);
        EXPECT_EQ(count, 0) << "objects that nobody released";
        // Comes last because the count above still needs the engine's handle.
        engineFactory.releaseEngine();
    }

    static _kxReference* engine() { return engineFactory.engine()->handle(); }

    nivu::TRVResource* attach(const std::string& name) {
        const std::lock_guard lock(engineFactory.resourcesMutex());
        nivu::TRVResource* const resource = engineFactory.engine()->loadResourceFromFile(
            std::string(ENGINE_RESOURCES) + "/" + name + ".res");
        recognizer->attachResource(resource);
        return resource;
    }

    std::unique_ptr<kx::Recognizer> recognizer;
};

/// What the engine gets, in the form that `written` reads: "~" for a stroke, in [ ] the labels of a
/// known character, in < > a text, before the components of a unit its type.
class SentInput {
public:
    explicit SentInput(_kxReference* engine) {
        using namespace engineapi;
        // The text is static and may still hold what an earlier object collected.
        text.clear();
        auto& input = hook.operations<TextInputInterface>(engine);
        input.startUnit = [](Reference, Reference, uint32_t unit) {
            text += text.empty() ? "" : " ";
            text += unit == unit::character ? "char:" : unit == unit::textLine ? "line:" : "text:";
            return true;
        };
        // No expectation contains "#", so a guide box makes a case fail.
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
        // Closes a known character: the labels collected by `add` since the last one go into the
        // brackets, and the exchange empties them for the next.
        input.addCharacter = [](Reference, Reference, Reference, float, float, float, float) {
            ((text += '[') += std::exchange(labels, "")) += ']';
            return true;
        };
        hook.operations<LabeledCandidatesInterface>(engine).add =
            [](Reference, Reference, Reference, const _kxString* label, float) {
                // Several labels of one character run together, so "a" and "b" would show as
                // "[ab]".
                labels.append(label->bytes, label->byteCount);
                return true;
            };
    }

    // Static because the hooks capture nothing and could not reach a member. Two objects at a time
    // would therefore mix their input.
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
    const auto laidOut = [](InkField field, InkLayout::Modifier modifier) {
        InkLayout layout;
        layout.setModifiers(modifier);
        field.setInkLayout(layout);
        return field;
    };
    // A blank is sent only where known text needs it. In "ab\nc" the line feed is left out and
    // three strokes remain, between two boxes the space goes as a known character, and beside
    // pasted text as a string.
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
        {"strokes that freeze", tagged(written("ab"), InkTag::Freezing), "text:[a][b]"},
        {"what the alphabet lacks", tagged(written("@<#>"), InkTag::Alien), "text:[8]<8>"},
        {"Latin letters are tried all the same", tagged(written("a"), InkTag::Alien), "text:[a]"},
        {"one character after the other", written("[a][b]c[d]"), "char:[a] char:[b] char:~[d]",
         kx::Recognizer::Isolated},
    };
    ASSERT_TRUE(recognizer->init());
    const SentInput sent(engine());
    for (const auto& c : cases) {
        // Set for every case, as the cases share one recogniser and would inherit the mode of the
        // one before.
        recognizer->setMode(c.mode);
        recognizer->recognize(c.field);
        // The exchange also empties the text, so the next case starts without a leading blank.
        EXPECT_EQ(std::exchange(SentInput::text, ""), c.sent) << c.what;
    }
}
