/*
 * Checks how a field is cut into pieces, around a range of ink or at one location, and how spaces
 * are set at given places. Expected pieces are written as texts with bars, and their ink is
 * compared with that of the field, since labels alone would not show a lost stroke. cutAround()
 * gives pieces outside and inside the range by turns, beginning outside, so an empty first piece
 * means that the range starts with the field. cutAt() gives two pieces, either of which may be
 * empty.
 */
#include "support/inkbuilders.h"

#include <gtest/gtest.h>

#include "ink/inkdump.h"
#include "support/collectedlog.h"

using kx::Candidate;
using kx::InkField;
using kx::InkItem;
using kx::InkLocation;
using kx::InkRange;
using kx::Segment;

namespace {

/// The texts of the fields, such as "ab|cd".
nivu::String labels(const nivu::List<InkField>& fields) {
    nivu::String text;
    // By reference, because the first field is told by its address.
    for (const InkField& field : fields)
        text += (&field == &fields.first() ? "" : "|") + field.selectedLabel();
    return text;
}

/// The ink of the characters that are marked in `marks`, which stands below the field's text.
InkRange marked(const InkField& field, const char* marks) {
    InkRange ink;
    // The marks move on with each character, marked or not, and spaces and line breaks count too.
    // The string therefore needs at least as many signs as the field has characters.
    for (const Segment& character : field.segments(Candidate::Char))
        if (*marks++ == '^')
            ink.append(character.inkRange());
    return ink;
}

InkField isolated(InkField field) {
    kx::InkLayout layout;
    layout.setModifiers(kx::InkLayout::Iso);
    field.setInkLayout(layout);
    return field;
}

InkRange allInk(const nivu::List<InkField>& fields) {
    InkRange ink;
    for (const InkField& field : fields)
        ink.append(field.topLevelSegment().inkRange());
    return ink;
}

}  // namespace

TEST(InkFieldCutting, CutsAroundARange) {
    // Whitespace between two marked words has no ink to part them, so marking "ab" and "cd" gives
    // one piece with the space inside. At the edge of a range the space stays outside.
    const struct {
        const char* text;
        const char* range;
        const char* pieces;
    } cases[] = {
        {"ab cd ef", "   ^^   ", "ab |cd| ef"},
        {"ab cd ef", "^^ ^^   ", "|ab cd| ef"},
        {"ab cd ef", "^^ ^^ ^^", "|ab cd ef|"},
        {"ab cd ef", "        ", "ab cd ef"},
        {"ab cd ef", "^^    ^^", "|ab| cd |ef|"},
        {"ab cd ef", " ^ ^    ", "a|b c|d ef"},
        {"abcd", " ^ ^", "a|b|c|d|"},
        {"ab\ncd\nef", "   ^^   ", "ab\n|cd|\nef"},
    };
    for (const auto& c : cases) {
        InkField field = support::field(c.text);
        // Pending strokes go to the first piece, even when it is empty. The check below counts on
        // true and false comparing as 1 and 0.
        const InkItem pending = support::stroke({{1, 2}}, 99000);
        field.setPendingStrokes({pending});
        const nivu::List<InkField> pieces = field.cutAround(marked(field, c.range));
        EXPECT_EQ(labels(pieces), c.pieces);
        EXPECT_EQ(allInk(pieces), field.topLevelSegment().inkRange());
        for (const InkField& piece : pieces)
            EXPECT_EQ(piece.pendingStrokes().size(), &piece == &pieces.first());
    }
}

TEST(InkFieldCutting, DirectionalMarksStayBesideTheirWords) {
    support::Pen pen;
    nivu::List<Segment> words;
    // The marks are made from their labels and not by the pen, so they have no ink and a cut has
    // to place them by their neighbours.
    for (const char* label : {"ab", "\u202b", "אב", "\u202c", "cd", "\u200e"})
        words.append(nivu::String(label).firstChar().is(nivu::Char::BidiMarker)
                         ? Segment::fromLabel(label).promoted()
                         : pen.word(label));
    const InkField field = InkField::fromWordSegmentList(words);
    EXPECT_EQ(labels(field.cutAround(words[4].inkRange())), "ab\u202bאב\u202c|cd|\u200e");
    EXPECT_EQ(labels(field.cutAround(words[2].inkRange())), "ab\u202b|אב|\u202ccd\u200e");
    const nivu::List<InkField> halves = field.cutAt(words[2].begin());
    EXPECT_EQ(labels(halves), "ab\u202b|אב\u202ccd\u200e");
    EXPECT_EQ(allInk(halves), field.topLevelSegment().inkRange());
}

TEST(InkFieldCutting, IsolatedFieldsKeepTheirSpaces) {
    // In a field that is not isolated the space would stay in front of cd, as in "ab |cd| ef"
    // above.
    const InkField field = isolated(support::field("ab cd"));
    const nivu::List<InkField> pieces = field.cutAround(marked(field, "   ^^"));
    EXPECT_EQ(labels(pieces), "ab|cd| ") << "what has no ink stays with the rest";
}

TEST(InkFieldCutting, WordsWithoutCharactersAreCutAsAWhole) {
    // Labels at word level with no characters beneath them, so there is nothing finer to cut at.
    nivu::List<Segment> words;
    for (const char* label : {"ab", "cd", "ef"})
        words.append(Segment::fromLabel(label, Candidate::Word));
    const InkField field = InkField::fromWordSegmentList(words);
    EXPECT_EQ(labels(field.cutAround(words[1].inkRange())), "ab|cd|ef");
    EXPECT_EQ(labels(field.cutAt(words[1].begin())), "ab|cdef");
}

TEST(InkFieldCutting, DividesCharactersByTheirPoints) {
    const InkField field = support::field("abc");
    const InkItem b = field.topLevelSegment().items()[1];
    support::CollectedLog log(nivu::Log::StrokeLoss);
    // Point ranges include their end, so 0 to 3 are four points. The rest of the stroke falls to
    // another piece and the stroke is counted twice: 3 strokes before, 4 after, which the log
    // reports as -1 lost.
    const nivu::List<InkField> pieces = field.cutAround(kx::ItemRange(b, kx::IntegerRange(0, 3)));
    EXPECT_EQ(labels(pieces), "a|b|c");
    EXPECT_EQ(pieces[1].topLevelSegment().inkRange().length(), 4);
    EXPECT_TRUE(allInk(pieces).contains(field.topLevelSegment().inkRange()));
    EXPECT_NE(log.text().find("Stroke loss in InkField::cutAround(): ERROR, -1  strokes lost !"),
              std::string::npos)
        << log.text();
}

TEST(InkFieldCutting, ASpaceStaysBeforeACharacterThatIsDivided) {
    const InkField field = support::field("ab cd");
    // Spaces have no items, so index 2 is c.
    const InkItem c = field.topLevelSegment().items()[2];
    InkRange range = marked(field, "^^   ");
    range.append(kx::ItemRange(c, kx::IntegerRange(0, 3)));
    EXPECT_EQ(labels(field.cutAround(range)), "|ab c|d");
}

TEST(InkFieldCutting, ManyStretchesGiveThePiecesOfFew) {
    std::string text, marks, pieces;
    // The 80 bars stand for 81 pieces, the first of them empty.
    for (int i = 0; i < 40; ++i) {
        text += "ab cd ";
        marks += "^^    ";
        pieces += "|ab| cd ";
    }
    const InkField field = support::field(text);
    const nivu::List<InkField> cut = field.cutAround(marked(field, marks.c_str()));
    EXPECT_EQ(labels(cut), pieces);
    EXPECT_EQ(allInk(cut), field.topLevelSegment().inkRange());
}

TEST(InkFieldCutting, ManyCutsThroughStrokesAreTheSameWithTheLogOn) {
    const InkField field = support::field("ab cd ef gh ij kl mn");
    InkRange range;
    for (const InkItem& item : field.items())
        range.append(kx::ItemRange(item, kx::IntegerRange(0, 2)));
    // Has to run before the log exists, as this is the quiet cut that the logged one is held
    // against.
    const nivu::List<InkField> quiet = field.cutAround(range);

    support::CollectedLog log(nivu::Log::InkFields);
    const nivu::List<InkField> logged = field.cutAround(range);
    ASSERT_EQ(quiet.size(), logged.size());
    for (int i = 0; i < quiet.size(); ++i)
        EXPECT_EQ(quiet[i].topLevelSegment(), logged[i].topLevelSegment()) << i;
    const std::string text = log.text();
    int records = 0;
    // Stepping past each hit keeps find() from returning the same one forever. One record per
    // border is expected, one less than there are pieces.
    for (size_t at = 0; (at = text.find("CutAround range=", at)) != std::string::npos; ++at)
        ++records;
    EXPECT_EQ(records, logged.size() - 1);
}

TEST(InkFieldCutting, CutsInTwoAtALocation) {
    const InkField field = support::field("ab cd");
    const nivu::List<InkItem> items = field.topLevelSegment().items();
    const auto insideOf = [&](int item) {
        InkLocation location(items[item]);
        location.setInsideStrokeAtPoint(2);
        return location;
    };
    // A place inside a character does not divide it: the whole character stays in the first piece,
    // so the middle of b gives "ab| cd". At the start of an item the cut falls before it. A stroke
    // the field does not hold leaves everything in the first piece.
    const struct {
        InkLocation location;
        const char* pieces;
    } cases[] = {
        {InkLocation(items[0]), "|ab cd"}, {InkLocation(items[1]), "a|b cd"},
        {insideOf(1), "ab| cd"},           {InkLocation(items[2]), "ab |cd"},
        {insideOf(3), "ab cd|"},           {InkLocation(support::stroke({{0, 0}}, 5)), "ab cd|"},
    };
    for (const auto& c : cases) {
        const nivu::List<InkField> pieces = field.cutAt(c.location);
        EXPECT_EQ(labels(pieces), c.pieces);
        EXPECT_EQ(allInk(pieces), field.topLevelSegment().inkRange());
    }
}

TEST(InkFieldSpaces, AreSetAtTheEndsOfWordsAndInside) {
    const InkField latin = support::field("ab cd");
    const InkField arabic = support::field("بب بب");
    enum Where { Begin, Inside, End };
    struct Wish {
        int character;
        Where where;
        int count;
    };
    // A count replaces the spaces at its place rather than adding to them: 2 after b gives "ab| |
    // |cd". Inside a character means behind it. The end of b and the start of c are one gap, so a
    // wish for 1 at both gives one space, and -1 counts as 0. In Arabic, 0 at the start of the
    // second word joins the two, while 0 at the end of the first removes just the space.
    const struct {
        const InkField& field;
        std::vector<Wish> wishes;
        const char* words;
    } cases[] = {
        {latin, {{1, End, 2}}, "ab| | |cd"},
        {latin, {{1, End, 0}}, "ab|cd"},
        {latin, {{0, Begin, 1}}, " |ab| |cd"},
        {latin, {{3, Begin, 0}}, "ab|cd"},
        {latin, {{3, Begin, 3}}, "ab| | | |cd"},
        {latin, {{0, Inside, 1}}, "a| |b| |cd"},
        {latin, {{1, Begin, 2}}, "a| | |b| |cd"},
        {latin, {{0, Inside, 0}}, "ab| |cd"},
        {latin, {{1, End, 1}, {3, Begin, 1}}, "ab| |cd"},
        {latin, {{0, Inside, 1}, {3, Inside, 2}, {4, End, 1}}, "a| |b| |c| | |d| "},
        {latin, {{3, Begin, -1}}, "ab|cd"},
        {arabic, {{3, Begin, 0}}, "بببب"},
        {arabic, {{1, End, 0}}, "بب|بب"},
    };
    for (const auto& c : cases) {
        nivu::List<InkLocation> locations;
        nivu::List<int> counts;
        for (const Wish& wish : c.wishes) {
            const Segment character = c.field.segments(Candidate::Char)[wish.character];
            InkLocation inside = character.begin();
            inside.setInsideStrokeAtPoint(2);
            locations.append(wish.where == Begin ? character.begin()
                             : wish.where == End ? character.end()
                                                 : inside);
            counts.append(wish.count);
        }
        locations.append(locations.first());  // without a count of its own
        const InkField spaced = c.field.formattedExplicitSpaces(locations, counts);
        EXPECT_EQ(support::partLabels(spaced.topLevelSegment().selectedCandidate()), c.words);
        EXPECT_EQ(spaced.topLevelSegment().inkRange(), c.field.topLevelSegment().inkRange());
    }
    // One space is there already, so nothing changes and the same data comes back.
    EXPECT_TRUE(
        latin
            .formattedExplicitSpaces({latin.segments(Candidate::Char)[1].end()}, nivu::List<int>{1})
            .sharesDataWith(latin));
}
