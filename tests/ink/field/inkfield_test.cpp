/*
 * Checks InkField as a whole: building it from labels and words, splitting, grafting, mapping,
 * shifting in time and replacing guide boxes. A field joins a tree of segments with tags, pending
 * strokes, a layout and a transform, and the tests mostly ask whether these still agree after an
 * operation. Tags name ranges of ink, so whatever changes the ink has to carry the tags along. The
 * inputs come from the builders in the support headers, with made-up strokes and times.
 */
#include "support/inkbuilders.h"

#include <gtest/gtest.h>

#include "ink/inkdump.h"
#include "ink/tree/treewalk.h"
#include "support/collectedlog.h"

using kx::Candidate;
using kx::InkField;
using kx::InkItem;
using kx::InkRange;
using kx::InkTag;
using kx::Segment;

namespace {

// The index counts the space as a segment of its own: in "ab cd" the words are 0 and 2.
InkRange wordInk(const InkField& field, int word) {
    return field.segments()[word].inkRange();
}

nivu::List<InkTag::Name> tagNames(const InkField& field) {
    nivu::List<InkTag::Name> names;
    for (const InkTag& tag : field.tags())
        names.append(tag.name());
    return names;
}

/// "ab cd" with one pending stroke and a tag over each word and one over both.
InkField taggedField() {
    InkField field = support::field("ab cd");
    field.setPendingStrokes({support::stroke({{1, 2}, {3, 4}}, 9000)});
    field.setTag(InkTag(InkTag::Active, wordInk(field, 0)));
    field.setTag(InkTag(InkTag::Error, wordInk(field, 2)));
    field.setTag(InkTag(InkTag::Frozen, field.topLevelSegment().inkRange()));
    return field;
}

}  // namespace

TEST(InkField, TagsStayInOrderAndInsideTheInk) {
    InkField field = support::field("ab cd");
    const InkRange pending(support::stroke({{1, 2}, {3, 4}}, 9000));
    const InkRange ab = wordInk(field, 0), cd = wordInk(field, 2);
    field.setTag(InkTag(InkTag::User, ab));
    field.setTag(InkTag(InkTag::Active, ab));
    // Setting a name again replaces its range, and the range is cut to the ink of the tree. The
    // pending stroke is not in the tree, so of cd and pending just cd remains, and User keeps its
    // place before Active.
    field.setTag(InkTag(InkTag::User, cd.united(pending)));
    EXPECT_EQ(tagNames(field), (nivu::List<InkTag::Name>{InkTag::User, InkTag::Active}));
    EXPECT_EQ(field.tagRange(InkTag::User), cd);
    EXPECT_EQ(field.taggedWith(InkTag(InkTag::User, ab)).tagRange(InkTag::User), ab.united(cd));
    // By default taggedWith unites the new range with the old one, which gave ab and cd above;
    // with false the new range replaces it.
    EXPECT_EQ(field.taggedWith(InkTag(InkTag::User, ab), false).tagRange(InkTag::User), ab);

    // A range wholly outside the tree leaves nothing after the cut. The Error tag is therefore not
    // added, and the User tag that existed already disappears.
    field.setTag(InkTag(InkTag::Error, pending));
    field.setTag(InkTag(InkTag::User, pending));
    EXPECT_EQ(tagNames(field), nivu::List<InkTag::Name>{InkTag::Active});
}

TEST(InkField, BuildersPutASentenceOrARowOnTop) {
    // Text types are wrapped up to a sentence, while a terminal or a line goes into a horizontal
    // pair. A fence stays on top itself, and so do the values 3 and 99, cast here to show that
    // unusual types pass through unchanged.
    const struct {
        Candidate::Type type, top;
    } cases[] = {
        {Candidate::Char, Candidate::Sentence},
        {Candidate::Word, Candidate::Sentence},
        {Candidate::Sentence, Candidate::Sentence},
        {Candidate::Terminal, Candidate::HorizontalPair},
        {Candidate::Fence, Candidate::Fence},
        {Candidate::Line, Candidate::HorizontalPair},
        {static_cast<Candidate::Type>(3), static_cast<Candidate::Type>(3)},
        {static_cast<Candidate::Type>(99), static_cast<Candidate::Type>(99)},
    };
    for (const auto& c : cases) {
        const InkField field = InkField::fromLabel("x", c.type);
        EXPECT_EQ(field.topLevelSegment().selectedCandidate().type(), c.top);
        EXPECT_EQ(field.selectedLabel(), "x");
        EXPECT_EQ(field.topLevelSegment().items().size(), 1);
    }
    // Empty input gives the same shared data as a default field, not merely an equal field.
    EXPECT_TRUE(InkField::fromLabel("").sharesDataWith(InkField()));
    EXPECT_TRUE(InkField::fromWordSegmentList({}).sharesDataWith(InkField()));
}

TEST(InkField, FirstWordWithoutCharactersLeavesTheWordsApart) {
    const InkField field = InkField::fromWordSegmentList(
        {Segment::fromLabel("ab", Candidate::Word), support::Pen().word("cd")});
    EXPECT_EQ(support::partLabels(field.topLevelSegment().selectedCandidate()), "ab|cd");
    EXPECT_EQ(field.segments().size(), 2);
}

TEST(InkField, FindsCircledCharactersAlsoUnderALongerLabel) {
    const InkField field = support::field("a①b②");
    const nivu::List<Segment> characters = field.segments(Candidate::Char);
    EXPECT_EQ(field.getCircledCharactersRange(),
              characters[1].inkRange().united(characters[3].inkRange()));
    // The five letters of "typed" come first in the joined label but have no strokes. Positions in
    // the label therefore cannot serve directly as positions among the written characters.
    EXPECT_EQ(InkField::fromLabel("typed").grafted(field).getCircledCharactersRange(),
              field.getCircledCharactersRange());
    Segment root = field.topLevelSegment();
    Candidate reading = root.selectedCandidate();
    // Six label characters now stand over four character segments, so they cannot be matched one
    // to one, and the result falls back to the ink of the whole root.
    reading.setLabel("①②③④⑤⑥");
    // The reading is a copy, so it has to be put back into the root before a field is built from
    // it.
    root.replaceAt(0, reading);
    EXPECT_EQ(InkField::fromSegment(root).getCircledCharactersRange(), root.inkRange());
}

TEST(InkField, SplitDealsOutInkTagsAndPendingStrokes) {
    const InkField field = taggedField();
    InkField inside, outside;
    // Pending strokes go with the inside part. The Frozen tag lies over both words and is cut in
    // two, while Active and Error each follow the word they cover.
    field.split(wordInk(field, 0), inside, outside);
    EXPECT_EQ(inside.selectedLabel(), "ab");
    EXPECT_EQ(outside.selectedLabel(), " cd");
    EXPECT_EQ(inside.pendingStrokes(), field.pendingStrokes());
    EXPECT_TRUE(outside.pendingStrokes().isEmpty());
    EXPECT_EQ(tagNames(inside), (nivu::List<InkTag::Name>{InkTag::Active, InkTag::Frozen}));
    EXPECT_EQ(tagNames(outside), (nivu::List<InkTag::Name>{InkTag::Error, InkTag::Frozen}));
    EXPECT_EQ(outside.tagRange(InkTag::Frozen), wordInk(field, 2));

    // Both results are overwritten, so nothing of the first split is left in them. With an empty
    // range, inside has no tree but still receives the pending strokes, which is enough to make it
    // not empty.
    field.split(InkRange(), inside, outside);
    EXPECT_TRUE(inside.topLevelSegment().isEmpty());
    EXPECT_FALSE(inside.isEmpty()) << "the pending strokes stay";
    EXPECT_EQ(outside.topLevelSegment(), field.topLevelSegment());

    InkField rest = field;
    // Removing leaves what split puts outside, so the pending strokes go as well.
    rest.remove(wordInk(field, 0));
    EXPECT_EQ(rest.selectedLabel(), " cd");
    EXPECT_TRUE(rest.pendingStrokes().isEmpty());
}

TEST(InkField, SplitLeavesASentenceASentence) {
    support::Pen pen;
    const InkField field = InkField::fromWordSegmentList(
        {pen.word("ab"), Segment::fromLabel("typed", Candidate::Word), pen.word("cd")});
    InkField inside, outside;
    field.split(wordInk(field, 0), inside, outside);
    // The typed word and "cd" must stay two segments. Joining them into one word after "ab" has
    // gone would lose the sentence structure.
    EXPECT_EQ(outside.segments().size(), 2);
}

TEST(InkField, MapsInkTagsAndLayoutTogether) {
    InkField field = taggedField();
    // The field's own transform differs from the mappings below, so that the check further down
    // can show that mapping leaves it as it was.
    field.setTransform(nivu::Transform(3, 3, 0, 0));
    kx::InkLayout layout;
    layout.setGuidelines(100, 50, 3);
    layout.setMidlineShift(10);
    field.setInkLayout(layout);
    EXPECT_TRUE(field.mapped(nivu::Transform()).sharesDataWith(field));

    // The first two numbers scale and the last two move. Scaling y by 2 doubles position, gap and
    // midline shift: 100, 50 and 10 become 200, 100 and 20. Moving by 7 changes the position
    // alone, to 107, because gap and shift are distances.
    const struct {
        nivu::Transform transform;
        float position, gap, midlineShift;
    } cases[] = {
        {nivu::Transform(1, 2, 0, 0), 200, 100, 20},
        {nivu::Transform(1, 1, 5, 7), 107, 50, 10},
    };
    for (const auto& c : cases) {
        const InkField mapped = field.mapped(c.transform);
        EXPECT_EQ(mapped.inkLayout().guidelinePos(), c.position);
        EXPECT_EQ(mapped.inkLayout().guidelineGap(), c.gap);
        EXPECT_EQ(mapped.inkLayout().guidelineCount(), 3);
        EXPECT_EQ(mapped.inkLayout().midlineShift(), c.midlineShift);
        EXPECT_EQ(mapped.transform(), field.transform());
        EXPECT_EQ(mapped.segments()[0].baseline(), c.position);
        // The expected range is taken from the mapped field, as the tag has to name the mapped ink
        // and not the ink it was set on.
        EXPECT_EQ(mapped.tagRange(InkTag::Active), wordInk(mapped, 0));
        EXPECT_EQ(mapped.pendingStrokes()[0].path(),
                  c.transform.map(field.pendingStrokes()[0].path()));
    }
}

TEST(InkField, GraftsTreeTagsAndLayout) {
    support::Pen pen;
    InkField left = InkField::fromSegment(pen.word("ab"));
    InkField right = InkField::fromSegment(pen.word("cd"));
    for (InkField* field : {&left, &right}) {
        field->setPendingStrokes({support::stroke({{1, 2}}, field == &left ? 8000 : 9000)});
        field->setTag(InkTag(InkTag::Active, field->topLevelSegment().inkRange()));
        // A scale of 0 cannot be undone. As both transforms are equal, the ink of the right field
        // must be taken as it is, without a detour through an inverse.
        field->setTransform(nivu::Transform(0, 0, 5, 5));  // equal, without an inverse
    }
    // The right field has guidelines, a midline shift of 10 and NoSnap; the left has no
    // guidelines, a shift of 20 and EDTL. In the result the left shift wins, the missing
    // guidelines come from the right, and the modifiers are united.
    kx::InkLayout layout;
    layout.setGuidelines(100, 50, 3);
    layout.setMidlineShift(10);
    layout.setModifiers(kx::InkLayout::NoSnap);
    right.setInkLayout(layout);
    layout = kx::InkLayout();
    layout.setMidlineShift(20);
    layout.setModifiers(kx::InkLayout::EDTL);
    left.setInkLayout(layout);

    const InkField sentence = left.grafted(right);
    EXPECT_EQ(support::partLabels(sentence.topLevelSegment().selectedCandidate()), "ab|cd");
    EXPECT_EQ(sentence.topLevelSegment().inkRange(),
              left.topLevelSegment().inkRange().united(right.topLevelSegment().inkRange()));
    EXPECT_EQ(sentence.tagRange(InkTag::Active), sentence.topLevelSegment().inkRange());
    EXPECT_EQ(sentence.pendingStrokes().size(), 2);
    EXPECT_EQ(sentence.inkLayout().guidelineCount(), 3);
    EXPECT_EQ(sentence.inkLayout().midlineShift(), 20);
    EXPECT_EQ(sentence.inkLayout().modifiers(), kx::InkLayout::NoSnap | kx::InkLayout::EDTL);

    // Grafted as a word, both parts become one, whereas the call without a type kept "ab" and "cd"
    // apart.
    const InkField word = left.grafted(right, Candidate::Word);
    EXPECT_EQ(support::partLabels(word.topLevelSegment().selectedCandidate()), "abcd");
}

TEST(InkField, AListIsGraftedLikeItsFieldsOneByOne) {
    support::Pen pen;
    const Segment early = pen.word("ab"), middle = pen.word("cd"), late = pen.word("ef");
    // Tags the ink of one word and then puts another word into the tree, so the tag names ink that
    // its own field does not hold.
    const auto tagged = [](const Segment& word, const Segment& formerWord) {
        InkField field = InkField::fromSegment(formerWord);
        field.setTag(InkTag(InkTag::Frozen, formerWord.inkRange()));
        field.setTopLevelSegment(word.promoted());
        return field;
    };
    InkField twoReadings = InkField::fromSegment(middle);
    twoReadings.setTopLevelSegment(support::withReadings(twoReadings.topLevelSegment(), {"ed"}));
    // The empty field contributes nothing. The second field holds late with a tag on early, and
    // the third holds early with a tag on late.
    const nivu::List<InkField> fields{InkField(), tagged(late, early), tagged(early, late),
                                      twoReadings};

    const InkField joined = InkField::grafted(fields, Candidate::Sentence);
    // The last field has the second reading "ed", but its ink is older than that of "ef". As "ef"
    // has a single reading, the joined field has one too.
    EXPECT_EQ(support::readings(joined.topLevelSegment()), nivu::List<nivu::String>{"efabcd"})
        << "the alternatives of what was written last stay";
    EXPECT_EQ(joined.topLevelSegment().strokeCount(), 6);
    // When the second field is joined, early is not in the tree yet and its tag is dropped. When
    // the third is joined, late is there already, so that tag holds. Collecting the tags first and
    // cutting them at the end would wrongly keep both.
    EXPECT_EQ(joined.tagRange(InkTag::Frozen), late.inkRange()) << "no tag on ink that came later";
}

TEST(InkField, CharactersAreThoseOfStrokesOrBoxes) {
    const nivu::List<Segment> parts{
        support::Pen().character("a"), Segment::fromLabel("b"),
        support::boxedWord("c", 0, 0).selectedCandidate().segments()[0]};
    Candidate reading;
    reading.setSegments(parts);
    // The typed "b" has neither strokes nor a box and is left out.
    EXPECT_EQ(InkField().extractCharacters(Segment::fromCandidate(reading)),
              nivu::List<Segment>({parts[0], parts[2]}));
}

TEST(InkField, GraftedOntoNothingStaysWhatItIs) {
    const InkField text = InkField::fromWordSegmentList(
        {Segment::fromLabel("typed", Candidate::Word), support::Pen().word("ab")});
    for (const InkField& field : {text, InkField::fromLabel("x", Candidate::Terminal)})
        EXPECT_EQ(InkField().grafted(field).topLevelSegment(), field.topLevelSegment());
}

TEST(InkField, SimplifiesAndMovesInTimeWithItsTags) {
    const InkField field = taggedField();
    InkField inside, outside;
    const InkItem first = field.topLevelSegment().items()[0];
    // Takes a piece out of the first stroke, so outside starts with a partial item. Simplifying
    // replaces the items, and the Frozen tag must then cover the new ones.
    field.split(kx::ItemRange(first, kx::IntegerRange(0, 1)), inside, outside);
    const InkField simplified = outside.simplified();
    EXPECT_EQ(simplified.topLevelSegment().items()[0].length(), 4);
    EXPECT_EQ(simplified.tagRange(InkTag::Frozen), simplified.topLevelSegment().inkRange());

    const InkField earlier = field.timeShifted(-500);
    EXPECT_EQ(earlier.topLevelSegment().items()[0].timeStamp(), first.timeStamp().shifted(-500));
    EXPECT_EQ(earlier.pendingStrokes()[0].timeStamp(), nivu::TimeStamp(8500));
    EXPECT_EQ(earlier.tagRange(InkTag::Active), wordInk(earlier, 0));
    // Shifting back by the same amount has to restore an equal tree, so no time may be rounded or
    // clipped on the way.
    EXPECT_EQ(earlier.timeShifted(500).topLevelSegment(), field.topLevelSegment());
}

TEST(InkField, GuideBoxesAreReplacedInOrder) {
    const auto box = [](int time) {
        return InkItem::createGuideBox(nivu::Rect(0, 0, 10, 10), nivu::TimeStamp(time));
    };
    support::Pen pen;
    Candidate reading;
    for (int i = 0; i < 3; ++i) {
        Segment character = pen.character("a");
        character.append(kx::ItemRange(box(i)));
        reading.append(character);
    }
    const Segment word = Segment::fromCandidate(reading);
    // Two strokes stand ready for three boxes. The context also holds the counter, which the
    // function moves on with each box it meets, so a context serves one pass.
    kx::ReplaceGuideBoxesContext context{{pen.stroke(), pen.stroke()}};
    const Segment replaced = word.beautified(0, InkField::replaceGuideBoxesFunc, &context);
    EXPECT_EQ(context.nextItem, 3);
    const Candidate newReading = replaced.selectedCandidate();
    // The third box finds no stroke left and takes the last one again, while nextItem still counts
    // up to 3.
    const int owners[] = {0, 1, 1};
    for (int i = 0; i < 3; ++i) {
        const InkRange ink = newReading.segments()[i].inkRange();
        EXPECT_FALSE(ink.has(InkItem::GuideBox));
        EXPECT_TRUE(ink.contains(InkRange(context.replacementItems[owners[i]])));
        // One range is the character's own stroke and the other the replacement.
        EXPECT_EQ(ink.rangeCount(), 2);
    }

    // Without replacement strokes the boxes stay, since dropping them would leave a character
    // without its place.
    kx::ReplaceGuideBoxesContext nothing;
    EXPECT_EQ(word.beautified(0, InkField::replaceGuideBoxesFunc, &nothing).inkRange(),
              word.inkRange());
    // The collector has to exist before the call, because a missing context leaves the ink
    // unchanged but writes a message to the log.
    support::CollectedLog log;
    EXPECT_EQ(word.beautified(0, InkField::replaceGuideBoxesFunc, nullptr).inkRange(),
              word.inkRange());
    EXPECT_NE(log.text().find("src/ink/inkfield"), std::string::npos);
}
