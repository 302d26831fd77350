/*
 * Runs a cursive input method as a client would, through a harness that joins it to a synthetic
 * writer and a recording listener. Fields enter by setField and ink by put or draw. The tests then
 * read back the label, the stroke count, the error state or the listener's calls. One group checks
 * which fields are taken or refused, and the rest write, overwrite or erase on text that is
 * already there. Where a test calls waitIdle, the field just set has to be settled before the next
 * step touches it.
 */
#include "im/cursive/cursiveinputmethod.h"

#include <gtest/gtest.h>

#include "ink/beautification/formatter.h"
#include "support/archived.h"
#include "support/boxes.h"
#include "support/livewriting.h"

namespace {

using kx::InkField;
using Gesture = kx::InputMethod::Gesture;

TEST(CursiveInputMethod, TakesFieldsWhoseCharactersAreWhole) {
    support::LiveWriting<kx::CursiveInputMethod> live("en_US-ak-cur");
    // Nothing here mixes ink with boxes inside one character: no text at all, ink over two lines,
    // a typed label, and a row of boxes.
    for (const InkField& field : {InkField(), support::field("ab\ncd"), InkField::fromLabel("ef"),
                                  support::BoxRow{3}.field("a b")}) {
        live.inputMethod.setField(field);
        EXPECT_FALSE(live.inputMethod.failed()) << live.inputMethod.errorString();
    }
    // One character gets both a written stroke and a box. This is the mixture that the error text
    // names.
    kx::Segment mixed = support::field("a").segments(kx::Candidate::Char).first();
    mixed.append(kx::InkRange(kx::InkItem::createCharBox(nivu::Rect(0, 0, 10, 10))));
    // Read before the refused call, because a refusal must leave the field of the last accepted
    // call in place.
    const nivu::String text = live.inputMethod.field().selectedLabel();
    live.inputMethod.setField(InkField::fromSegment(mixed));
    EXPECT_TRUE(live.inputMethod.errorString().contains("mixture of ink stroke and boxed"));
    EXPECT_EQ(live.inputMethod.field().selectedLabel(), text);
}

TEST(CursiveInputMethod, RefusesTextThatItWouldLose) {
    using kx::Candidate;
    support::LiveWriting<kx::CursiveInputMethod> live("en_US-ak-cur");
    const auto strokes = support::strokes(live.writer.write("Dear"));
    // The item is as long as the text, with the line break counted: "Dear\nall" makes an item of
    // 8.
    const auto typed = [](const char* text) {
        return kx::InkItem::createStringHolder(strlen(text));
    };
    const struct {
        const char* name;
        InkField field;
        // A word or sentence label with letters in it is refused, since it gives no single
        // characters to keep. The same word without a level is taken, and so are spaces, breaks
        // and marks, which hold no letters that could be lost.
        bool isTaken;
    } cases[] = {
        {"typed word", InkField::fromLabel("Dear", Candidate::Word), false},
        {"typed sentence", InkField::fromLabel("Dear all", Candidate::Sentence), false},
        {"written word", InkField::fromItemList(strokes, "Dear", 100, Candidate::Word), false},
        {"word in a text",
         support::field("a ").grafted(InkField::fromLabel("Dear", Candidate::Word),
                                      Candidate::Sentence),
         false},
        {"typed characters", InkField::fromLabel("Dear"), true},
        {"typed item", InkField::fromItem(typed("Dear\nall"), "Dear\nall"), true},
        {"space", InkField::fromLabel(" ", Candidate::Word), true},
        {"blank lines", InkField::fromLabel("\n \n", Candidate::Sentence), true},
        {"directional mark", InkField::fromLabel(nivu::Char::RLM, Candidate::Word), true},
        {"unread ink", InkField::fromItemList(strokes, "", 100, Candidate::Word), true},
        {"letters", InkField::fromItemList(strokes, "Dear", 100), true},
    };
    for (const auto& c : cases) {
        // Starts each case from an empty field. A refused case can then be compared with an empty
        // label and not with the text of the case before.
        live.inputMethod.setField(InkField());
        live.inputMethod.setField(c.field);
        EXPECT_EQ(live.inputMethod.failed(), !c.isTaken) << c.name;
        EXPECT_EQ(live.inputMethod.field().selectedLabel(),
                  c.isTaken ? c.field.selectedLabel() : "")
            << c.name;
    }
}

TEST(CursiveInputMethodThreads, WriteIntoTypesetText) {
    // The number is an index into the boxes of the characters that have ink. In "some", 1 is the
    // o, so an a written there gives "same". In "so we", 1 is again the o, and the space must
    // survive the change.
    for (const auto& [text, letter, written, expected] : {std::tuple{"some", 1, "a", "same"},
                                                          {"some", 3, "a", "soma"},
                                                          {"so we", 1, "a", "sa we"}}) {
        support::LiveWriting<kx::CursiveInputMethod> live("en_US-ak-cur");
        live.put(live.writer.write(text));
        // The pause sets the new letter clearly apart in time from the text it is written over.
        live.writer.wait(5000);
        const InkField field = live.inputMethod.field();
        nivu::List<nivu::Rect> boxes;
        for (const kx::Segment& character : field.segments(kx::Candidate::Char))
            if (!character.isEmpty())
                boxes.append(character.inkRange().boundingRect());
        // Each box needs its own baseline and midline shift, so both lists are made as long as the
        // list of boxes.
        const nivu::List<float> baselines(std::vector<float>(boxes.vector().size(), 100));
        const nivu::List<float> shifts(std::vector<float>(boxes.vector().size(), 20));
        live.inputMethod.setField(kx::Formatter::fontifyRange(
            field, field.topLevelSegment().inkRange(), boxes, baselines, shifts));
        live.inputMethod.waitIdle();
        // The pen goes to the left edge of the chosen letter, on the baseline of 100 that the
        // typeset text was given.
        live.writer.moveTo(boxes[letter].getLeft(), 100);
        live.put(live.writer.write(written));
        EXPECT_EQ(live.inputMethod.field().selectedLabel(), expected);
    }
}

TEST(CursiveInputMethodThreads, WriteUnderTypedLines) {
    support::LiveWriting<kx::CursiveInputMethod> live("en_US-ak-cur");
    const char* const typed = "one more\nso we can";
    // 18 is the length of the typed text: 8 for the first line, 1 for the break and 9 for the
    // second line.
    live.inputMethod.setField(InkField::fromItem(kx::InkItem::createStringHolder(18), typed));
    live.put(live.writer.write("now"));
    // The written word joins the last typed line after a space, and does not open a line of its
    // own.
    EXPECT_EQ(live.inputMethod.field().selectedLabel(), typed + nivu::String(" now"));
}

TEST(CursiveInputMethodThreads, EraseOnceWhileTheTextIsScrolled) {
    nivu::Transform aLineUp;
    aLineUp.translate(0, -80);
    support::LiveWriting<kx::CursiveInputMethod> live("en_US-ak-cur");
    live.put(live.writer.write("one two\nsix "));
    const support::PenInk word = live.writer.write("ten");
    live.put(word);
    live.put(live.writer.write("\ntwo one"));
    const InkField field = live.inputMethod.field();
    for (int i = 0; i < 5; ++i) {
        // Each round goes back to the complete text, so that "ten" is there to be erased again.
        live.inputMethod.setField(field);
        live.inputMethod.waitIdle();
        live.draw({live.writer.scratchOut(word)});
        // No waitIdle stands between the gesture and this call, so the text moves up by 80 while
        // the erasure may still be under way. The scratch must not strike again at the words that
        // have moved beneath it.
        live.inputMethod.setField(live.inputMethod.field().mapped(aLineUp));
        live.inputMethod.waitIdle();
        EXPECT_EQ(live.inputMethod.field().selectedLabel(), "one two\nsix\ntwo one");
    }
}

/// A changed byte in a stored note gives a stroke another age and place in the order.
TEST(CursiveInputMethodThreads, ComeToRestWithInkOfAnyAge) {
    support::LiveWriting<kx::CursiveInputMethod> live("en_US-ak-cur");
    live.put(live.writer.write("on a cow "));
    const InkField field = live.inputMethod.field();
    const std::string stored = support::archived(field);
    for (const kx::InkItem& stroke : field.topLevelSegment().items()) {
        const std::int64_t time = stroke.timeStamp().milliseconds();
        // The raw bytes of the time serve as the key for finding the stroke's stamp in the
        // archive.
        const std::string stamp(reinterpret_cast<const char*>(&time), sizeof time);
        // Where the low byte comes first, flipping the lowest bit of byte 3 moves the time by 2^24
        // milliseconds, about 4.7 hours. Byte 5 moves it by some 35 years, and byte 7 by far more.
        for (const int changed : {3, 5, 7}) {
            std::string bytes = stored;
            bytes[bytes.find(stamp) + changed] ^= 1;
            InkField read;
            support::archiveOver(bytes).transfer(read);
            live.inputMethod.setField(read);
            live.put(support::Writer(live.writer).write("l"));
            // Exactly one stroke more: the new letter is neither dropped nor taken for a gesture,
            // and no old stroke goes missing.
            EXPECT_EQ(live.inputMethod.field().topLevelSegment().strokeCount(),
                      field.topLevelSegment().strokeCount() + 1);
        }
    }
}

TEST(CursiveInputMethod, WorksAgainOnceItHasItsAlphabet) {
    support::LiveWriting<kx::CursiveInputMethod> live("en_US-ak-cur");
    // With erasing off, the line drawn through the text at the end has to stay as ink.
    live.inputMethod.disableGestures(Gesture::Erase);
    const kx::InputMethodConfig suitable = live.inputMethod.config();
    kx::InputMethodConfig boxed;
    boxed.addResource(ENGINE_RESOURCES "/en_US-ak-iso.res");
    live.inputMethod.setConfig(boxed);
    live.put(live.writer.write("lost"));
    // Ink written under the unsuitable resource leaves no text behind, and "lost" does not come
    // back once the suitable configuration is set.
    EXPECT_EQ(live.inputMethod.field().selectedLabel(), "");
    live.inputMethod.setConfig(suitable);
    const support::PenInk ink = live.writer.write("ab");
    live.put(ink);
    live.writer.wait(5000);
    live.put({live.writer.strikeThrough(ink)});
    EXPECT_EQ(live.inputMethod.field().topLevelSegment().strokeCount(),
              static_cast<int>(ink.size()) + 1);
    // The two entries follow each other directly, so the writing between the two configurations
    // told the listener nothing.
    EXPECT_EQ(live.listener.calls()[1], "configured 8");
    EXPECT_EQ(live.listener.calls()[2], "configured 0");
    EXPECT_EQ(live.listener.count("erase"), 0);
}

}  // namespace
