/*
 * Checks how an ink field is built from a flat list of items and a label: which items form a
 * character, which letters it gets and which flags it carries. The small cases spell their items
 * as a short string and read the result back character by character. Others pin down how
 * replacement items are shared among parts and when joining is logged. The last test builds random
 * fields both in one go and by grafting character after character, and demands equal trees, so a
 * change to one way must be matched in the other.
 */
#include "support/inkbuilders.h"

#include <gtest/gtest.h>

#include <random>

#include "ink/inkdump.h"
#include "support/collectedlog.h"

using kx::Candidate;
using kx::InkField;
using kx::InkItem;
using kx::Segment;

namespace {

/// Items from letters: s stroke, c char box, g guide box, l line, d dot, digits string holders.
nivu::List<InkItem> itemsOf(const char* kinds) {
    nivu::List<InkItem> items;
    // Times step by 100 from 1000, so no two items of a list share a time stamp.
    for (long long time = 1000; *kinds; ++kinds, time += 100) {
        const nivu::TimeStamp stamp(time);
        const nivu::Rect box(0, 0, 10, 10);
        // A line or a dot keeps the two points of this stroke and changes its type, while boxes
        // and string holders replace it. Whatever is none of the letters ends in the last branch,
        // which expects a digit.
        InkItem item = support::stroke({{0, 0}, {5, 5}}, time);
        if (*kinds == 'c')
            item = InkItem::createCharBox(box, stamp);
        else if (*kinds == 'g')
            item = InkItem::createGuideBox(box, stamp);
        else if (*kinds == 'l')
            item.setType(InkItem::Line);
        else if (*kinds == 'd')
            item.setType(InkItem::Dot);
        else if (*kinds != 's')
            item = InkItem::createStringHolder(*kinds - '0', stamp);
        items.append(item);
    }
    return items;
}

/// Every character with the number of its points, such as "a4 b2".
std::string charactersOf(const InkField& field) {
    std::string text;
    // A character without a label shows its bare number, which is how "6 4" below comes about.
    for (const Segment& character : field.segments(Candidate::Char))
        text += (text.empty() ? "" : " ") + character.selectedCandidate().label().string() +
                std::to_string(character.inkRange().length());
    return text;
}

}  // namespace

TEST(InkFieldFromItems, GroupsItemsAndDealsOutTheLabel) {
    // Each stroke, line or box counts two points, a string holder one per character. Letters and
    // items are dealt evenly and the last character takes the rest: three strokes for "ab" give 3
    // / 2 = 1 stroke to a and two to b, hence "a2 b4". A guide box opens a new character, so
    // "gssgs" falls into g+s+s and g+s, 6 and 4 points.
    const struct {
        const char* items;
        const char* label;
        // Where each character's label starts, in place of even dealing; a label runs to the next
        // start, the last one to the end. With {0, 2} the third box has no start and stays blank.
        // Starts that go down, as in {3, 1, -5}, leave blanks until the last, whose start below
        // zero counts as 0.
        nivu::List<int> positions;
        const char* expected;
    } cases[] = {
        {"sss", "abc", {}, "a2 b2 c2"},
        {"ss", "abc", {}, "a2 bc2"},
        {"ssss", "ab", {}, "a4 b4"},
        {"sss", "ab", {}, "a2 b4"},
        {"scs", "abc", {}, "a2 b2 c2"},
        {"sss", "a", {}, "a6"},
        {"slsl", "a", {}, "a8"},
        {"gssgs", "ab", {}, "a6 b4"},
        {"gssgs", "", {}, "6 4"},
        {"3", "abc", {}, "a1 b1 c1"},
        {"s2", "abc", {}, "a2 b1 c1"},
        {"dd", "abc", {}, "abc0"},
        {"ccc", "abcd", {0, 2}, "ab2 cd2 2"},
        {"ccc", "abcd", {3, 1, -5}, "2 2 abcd2"},
    };
    for (const auto& c : cases) {
        const InkField field =
            InkField::fromItemList(itemsOf(c.items), c.label, 100, Candidate::Char,
                                   Candidate::NoFlags, 0, 10, c.positions);
        EXPECT_EQ(charactersOf(field), c.expected) << c.items;
        EXPECT_EQ(field.topLevelSegment().baseline(), 100);
        EXPECT_EQ(field.topLevelSegment().midlineShift(), 10);
    }
    // Without items the label is dropped as well.
    EXPECT_TRUE(InkField::fromItemList({}, "abc").sharesDataWith(InkField()));
}

TEST(InkFieldFromItems, IdeographsStandAloneExceptInKoreaAndJapan) {
    // Case matters in the locale: "ja_jp" is not taken for Japan, and its ideograph is flagged as
    // in zh_CN.
    const struct {
        const char* locale;
        int flags;
    } cases[] = {{"ko_KR", 0}, {"ja_JP", 0}, {"ja_jp", 1}, {"zh_CN", 1}};
    for (const auto& c : cases) {
        const nivu::List<Segment> characters =
            InkField::fromItemList(itemsOf("cc"), "日a", nivu::String(c.locale))
                .segments(Candidate::Char);
        EXPECT_EQ(characters[0].selectedCandidate().flags(), c.flags) << c.locale;
        EXPECT_EQ(characters[1].selectedCandidate().flags(), 0);
    }
}

TEST(InkFieldFromItems, OneItemMakesOneCharacter) {
    // The caller asks for NoSeamlessGraft, so 1 shows that the request reached the character and 0
    // that it did not.
    const auto flagsOf = [](const char* items, const char* label) {
        const InkField field = InkField::fromItem(itemsOf(items)[0], label, 100, Candidate::Char,
                                                  Candidate::NoSeamlessGraft);
        EXPECT_EQ(field.selectedLabel(), label);
        return field.segments(Candidate::Char)[0].selectedCandidate().flags();
    };
    EXPECT_EQ(flagsOf("s", "ab"), 1);
    EXPECT_EQ(flagsOf("1", "a"), 1);
    EXPECT_EQ(flagsOf("2", "ab"), 0) << "a holder of several characters is a list";
    EXPECT_TRUE(InkField::fromItem(InkItem()).sharesDataWith(InkField()));
}

TEST(InkFieldFromItems, PartsGetTheirShareOfReplacements) {
    // The times 0, 1 and 10, 11 keep the four boxes distinct.
    const auto part = [](int time) {
        nivu::List<InkItem> boxes;
        for (int i = 0; i < 2; ++i)
            boxes.append(
                InkItem::createGuideBox(nivu::Rect(0, 0, 10, 10), nivu::TimeStamp(time + i)));
        return InkField::fromItemList(boxes, "ab");
    };
    const nivu::List<InkField> parts{part(0), part(10)};
    const nivu::List<InkItem> strokes = itemsOf("ssss");
    // One log serves all rounds and nothing empties it, so the round with enough strokes has to
    // come first.
    support::CollectedLog log;
    for (int given : {4, 3, 2}) {
        const InkField field = InkField::fromParts(parts, strokes.mid(0, given));
        nivu::List<InkItem> expected = strokes.mid(0, given);
        EXPECT_EQ(field.selectedLabel(), "abab");
        if (given == 2)  // nothing for the second part, which keeps its boxes
            EXPECT_EQ(field.getGuideBoxes().size(), 2);
        else
            EXPECT_EQ(field.items(), expected);
        EXPECT_EQ(log.entries().empty(), given == 4);
    }
}

TEST(InkFieldFromItems, JoiningIsLoggedOnlyForWholeFields) {
    // Has to exist before the field is built, or the silence expected of fromItemList() would
    // prove nothing.
    support::CollectedLog log(nivu::Log::InkFields);
    const InkField field = InkField::fromItemList(itemsOf("ccc"), "abc");
    EXPECT_EQ(log.text(), "");
    InkField::grafted({field, field}, Candidate::Word);
    EXPECT_EQ(log.entries().size(), 6u);
    EXPECT_EQ(log.text().find("Ink : Grafting:"), 0u);
}

TEST(InkFieldFromItems, GivesWhatGraftingItsCharactersOneByOneGives) {
    const char* const labels[] = {"a", "b", " ", "\n", ",", "1", "\u4E00", "\u05D0"};
    // The fixed seed repeats the same rounds on each run, so a failure can be reproduced.
    std::minstd_rand random(1);
    for (int round = 0; round < 400; ++round) {
        const Candidate::Type types[] = {Candidate::Char, Candidate::Char, Candidate::Word,
                                         Candidate::Terminal};
        const Candidate::Type type = types[round % 4];
        const auto flags = round % 3 == 0 ? Candidate::NoSeamlessGraft : Candidate::NoFlags;
        nivu::List<InkItem> items;
        nivu::List<int> positions;
        nivu::String text;
        InkField expected;
        for (int i = 0; i <= round % 11; ++i) {
            const nivu::Rect box(static_cast<float>(random() % 5), 0, 10, 10);
            // The guide box in front makes fromItemList() start a new character at each pair.
            // Places and times are drawn from a few values, so equal boxes can recur within a
            // field, and both ways must treat them alike.
            const nivu::List<InkItem> character = {
                InkItem::createGuideBox(box, nivu::TimeStamp(std::int64_t{0})),
                InkItem::createCharBox(box, nivu::TimeStamp(std::int64_t(1 + random() % 9)))};
            // About one label in three is empty; the next character then starts at the same
            // position.
            const nivu::String label = random() % 3 ? labels[random() % std::size(labels)] : "";
            const InkField one =
                InkField::fromItemList(character, label, 7, type, flags, 1, 3, {0});
            expected = i == 0 ? one : expected.grafted(one, Candidate::Word);
            items.extend(character);
            // Must come before the label is added: the position is where the label starts.
            positions.append(text.length());
            text += label;
        }
        const InkField built = InkField::fromItemList(items, text, 7, type, flags, 1, 3, positions);
        ASSERT_EQ(built.topLevelSegment(), expected.topLevelSegment()) << text;
    }
}
