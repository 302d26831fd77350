/*
 * Checks which fields the isolated input method accepts and how it behaves with an unsuitable
 * alphabet. The first test feeds hand-made fields to one live method and compares its error state
 * and message; boxed() builds them with one word per character. The second shows that a method
 * without suitable knowledge stays silent when ink arrives.
 */
#include "im/isolated/isolatedinputmethod.h"

#include <gtest/gtest.h>

#include "support/boxes.h"
#include "support/livewriting.h"

namespace {

using kx::InkField;
using kx::InkItem;
using Error = kx::InputMethod::Error;

// An empty outer list gives a field without words but with the isolated layout.
InkField boxed(const nivu::List<nivu::List<InkItem>>& characters) {
    nivu::List<kx::Segment> words;
    for (const nivu::List<InkItem>& items : characters) {
        kx::Segment character = kx::Segment::fromLabel("a");
        for (const InkItem& item : items)
            character.append(kx::ItemRange(item));
        words.append(character.promoted());
    }
    InkField field = InkField::fromWordSegmentList(words);
    // Without this layout a field would be refused like the first two cases, whatever its segments
    // look like.
    field.setInkLayout(support::BoxRow{0}.field("").inkLayout());
    return field;
}

TEST(IsolatedInputMethod, TakesOnlyFieldsThatCanBeWrittenIn) {
    const nivu::Rect rect(0, 0, 80, 80);
    const InkItem guideBox = InkItem::createGuideBox(rect), stroke = support::straightStroke(5);
    const InkItem charBox = InkItem::createCharBox(rect);
    // The label is given at word level, so there is no character segment below the word.
    InkField wordInABox = InkField::fromItemList({guideBox, stroke}, "a", 60, kx::Candidate::Word);
    wordInABox.setInkLayout(support::BoxRow{0}.field("").inkLayout());
    const struct {
        InkField field;
        // Null when the field is accepted. Guide boxes are needed in all characters or in none: a
        // lone stroke passes, but not beside a character that has a box.
        const char* fault;
    } cases[] = {
        {support::field("a"), "IsolatedOutput modifier flag is not set in the field's inkLayout"},
        {InkField(), "IsolatedOutput modifier flag is not set in the field's inkLayout"},
        {boxed({}), nullptr},
        {boxed({{stroke}}), nullptr},
        {boxed({{guideBox, stroke}, {InkItem::createGuideBox(rect), charBox}}), nullptr},
        {boxed({{guideBox}, {stroke}}), "Found a character segment without guide box item"},
        {wordInABox, "Found a word without character segments"},
        {boxed({{stroke, charBox}}),
         "Found a character segment composed of a mixture of ink stroke and boxed character items"},
        {boxed({{charBox, InkItem::createCharBox(rect)}}),
         "Found a character segment composed of more than one boxed character item"},
        {boxed({{guideBox, InkItem::createGuideBox(rect)}}),
         "Found a character segment composed of more than one guide box item"},
    };
    // The same method takes the cases in turn. The third is accepted right after two refusals, so
    // setField() must also clear an earlier error.
    support::LiveWriting<kx::IsolatedInputMethod> live("en_US-ak-iso");
    for (const auto& c : cases) {
        live.inputMethod.setField(c.field);
        EXPECT_EQ(live.inputMethod.failed(), c.fault != nullptr) << live.inputMethod.errorString();
        EXPECT_TRUE(live.inputMethod.errorString().contains(c.fault ? c.fault : "No error"));
    }
}

TEST(IsolatedInputMethod, NeedsAnAlphabetForBoxes) {
    support::LiveWriting<kx::IsolatedInputMethod> live("en_US-ak-cur");
    EXPECT_EQ(live.inputMethod.errorCode(), Error::UnsuitableAlphabetKnowledge);
    live.inputMethod.setField(support::BoxRow{2}.field("__"));
    live.put(live.writer.write("a"));
    // The one call stems from the configuration; neither the field nor the ink may lead to
    // another.
    EXPECT_EQ(live.listener.calls(), std::vector<std::string>{"configured 8"});
}

}  // namespace
