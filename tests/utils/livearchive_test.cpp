// Fields as the engine's recognisers make them, through the archive and through test files.

#include "im/cursive/cursiveinputmethod.h"
#include "im/isolated/isolatedinputmethod.h"
#include "ink/inkdump.h"
#include "ink/shapedata.h"
#include "support/archived.h"
#include "support/boxes.h"
#include "support/collectedlog.h"
#include "support/livewriting.h"
#include "support/recognizertest.h"
#include "support/scratchfile.h"
#include "utils/itfreader.h"
#include "utils/itfwriter.h"

namespace {

using kx::Candidate;
using kx::InkField;
using kx::Segment;
using support::archived;

/// What equality of segments leaves out, too.
void expectSameScores(const Segment& a, const Segment& b) {
    EXPECT_EQ(a.baselineSkew(), b.baselineSkew());
    // Indexes the candidates of b by the counts of a with no check of its own, so both segments
    // must already have compared equal. The recursion below relies on the same for nested
    // segments.
    for (int i = 0; i < a.candidates().size(); ++i) {
        const Candidate &x = a.candidates()[i], &y = b.candidates()[i];
        EXPECT_EQ(x.resemblanceScore(), y.resemblanceScore());
        EXPECT_EQ(x.normalizedRecognitionScore(), y.normalizedRecognitionScore());
        // The negations turn both pointers into booleans: only the presence of type parameters is
        // compared here, not their contents.
        EXPECT_EQ(!x.typeParams(), !y.typeParams());
        for (int part = 0; part < x.segments().size(); ++part)
            expectSameScores(x.segments()[part], y.segments()[part]);
    }
}

// Archives the field, reads it back and hands on the copy, so the tests continue from restored
// data, not from the original.
InkField throughArchive(const InkField& field) {
    const support::CollectedLog complaints;
    const std::string bytes = archived(field);
    kx::Archive archive = support::archiveOver(bytes);
    InkField read;
    archive.transfer(read);
    EXPECT_FALSE(archive.failed());
    // Archiving the copy again must give identical bytes, which also covers content that the field
    // comparisons below don't look at.
    EXPECT_EQ(archived(read), bytes);
    EXPECT_EQ(complaints.text(), "");
    EXPECT_EQ(read.tags(), field.tags());
    EXPECT_EQ(read.inkLayout(), field.inkLayout());
    EXPECT_EQ(read.topLevelSegment(), field.topLevelSegment());
    // Differing segments could have fewer candidates and send the score comparison out of range.
    // HasFailure covers the whole running test, so an earlier failure skips it too.
    if (!testing::Test::HasFailure())
        expectSameScores(read.topLevelSegment(), field.topLevelSegment());
    return read;
}

// The result holds four edges, not a width and height: a box at 100, 0 measuring 80 by 80 becomes
// {100, 0, 180, 80}.
support::PenBox penBox(const nivu::Rect& rect) {
    return {rect.getLeft(), rect.getTop(), rect.getRight(), rect.getBottom()};
}

TEST(LiveArchiveThreads, WritingGoesOnInANewInputMethod) {
    support::LiveWriting<kx::CursiveInputMethod> first("en_US-ak-cur"), second("en_US-ak-cur");
    first.put(first.writer.write("hello world "));
    const InkField written = first.inputMethod.field();
    ASSERT_EQ(written.selectedLabel(), "hello world");
    // Without tags in the original, the comparison of tags in throughArchive would prove nothing.
    ASSERT_FALSE(written.tags().isEmpty());

    second.inputMethod.setField(throughArchive(written));
    second.inputMethod.waitIdle();
    EXPECT_EQ(second.inputMethod.field().topLevelSegment(), written.topLevelSegment());
    // The first writer carries on instead of the second's own, so "again" continues the line that
    // "hello world " began.
    second.put(first.writer.write("again"));
    EXPECT_EQ(second.inputMethod.field().selectedLabel(), "hello world again");
}

TEST(LiveArchiveThreads, BoxesAreFilledFurtherInANewInputMethod) {
    support::LiveWriting<kx::IsolatedInputMethod> first("en_US-ak-iso"), second("en_US-ak-iso");
    const support::BoxRow row{4};
    // Four empty boxes. Boxes 0 and 1 are filled before archiving and box 2 after it; box 3 stays
    // empty, hence the underscore in "Hat_".
    first.inputMethod.setField(row.field("____"));
    first.put(first.writer.writeIn(penBox(row.box(0)), "H"));
    first.put(first.writer.writeIn(penBox(row.box(1)), "a"));

    second.inputMethod.setField(throughArchive(first.inputMethod.field()));
    second.put(first.writer.writeIn(penBox(row.box(2)), "t"));
    EXPECT_EQ(support::boxedText(second.inputMethod.field()), "Hat_");
}

class ArchivedEquation : public support::RecognizerTest {
protected:
    ArchivedEquation() : RecognizerTest(&kx::Engine::createCalcRecognizer) {}
};

TEST_F(ArchivedEquation, ComesBackWholeAndIsReadFurther) {
    ASSERT_TRUE(recognizer->init());
    attach("math-ak");
    attach("math-grm");
    support::Writer writer({.alphabet = "math-ak", .shake = 0});
    // Every text gets the same label "#", so the characters expected later must come from reading
    // the strokes.
    const auto unread = [&](const char* text) {
        return InkField::fromItemList(support::strokes(writer.write(text)), "#",
                                      Segment::baselineUndefined, Candidate::Terminal);
    };
    const InkField read = throughArchive(recognizer->recognize(unread("12+3=")));
    EXPECT_EQ(read.selectedLabel(), "12+3=");
    // The 15 is handwriting too, not a computed result: it is grafted onto the restored "12+3="
    // and the whole is recognised again.
    EXPECT_EQ(recognizer->recognize(read.grafted(unread("15"))).selectedLabel(), "12+3=15");
}

class ArchivedShapes : public support::RecognizerTest {
protected:
    ArchivedShapes() : RecognizerTest(&kx::Engine::createShapeRecognizer) {}
};

TEST_F(ArchivedShapes, ComeBackWholeAndAreDrawnFurther) {
    ASSERT_TRUE(recognizer->init());
    attach("shape");
    support::Writer writer;
    InkField field;
    // The path returns to its first point and so closes a rectangle of 200 by 100; the ellipse has
    // equal radii, which makes it a circle.
    field.setPendingStrokes(
        support::strokes(writer.sketch({{100, 100, 300, 100, 300, 200, 100, 200, 100, 100},
                                        support::Ellipse{600, 150, 80, 80}.arc()})));
    field = throughArchive(recognizer->recognize(field));
    // The line is added only after the round trip, so recognition has to keep two restored shapes
    // while reading a new one.
    field.setPendingStrokes(support::strokes(writer.sketch({{100, 500, 400, 500}})));

    std::string shapes;
    for (const Segment& shape :
         throughArchive(recognizer->recognize(field)).segments(Candidate::Shape))
        shapes += dynamic_cast<kx::ShapeData&>(*shape.selectedCandidate().typeParams())
                      .getShapeLabel()
                      .string() +
                  " ";
    EXPECT_EQ(shapes, "rectangle circle line ");
}

// Writes strokes as test file text: a header with the times of the first and last points, then one
// line per point. Each stroke needs at least one point, as front and back are undefined on an
// empty one.
std::string strokeLines(const support::PenInk& ink) {
    std::string lines;
    for (const support::PenStroke& stroke : ink) {
        lines += nivu::String::sprintf("# timestamps %d %d\n# color 255\n# width 2\nAddStroke\n",
                                       int(stroke.front().time), int(stroke.back().time));
        for (const support::PenPoint& point : stroke)
            lines += nivu::String::sprintf("%g %g\n", point.x, point.y);
    }
    return lines;
}

// The name picks both the configuration and the field from the reader, and is also what the input
// method is constructed with.
template <class Method>
InkField recognised(const kx::ItfReader& reader, const char* name) {
    Method inputMethod(name);
    kx::InputMethodConfig config = reader.config(name);
    config.setFreezeTimeout(250);
    inputMethod.setConfig(config);
    // The configuration is set before the field arrives, and the result is looked at only after
    // waitReco, when recognition has had time to finish.
    inputMethod.setField(reader.field(name));
    inputMethod.waitReco();
    EXPECT_FALSE(inputMethod.failed()) << inputMethod.errorString();
    return inputMethod.field();
}

TEST(LiveTestFileThreads, FieldsAreRecognisedWithTheirConfigurations) {
    // Baseline 400 matches the guide line of the greeting field, whose active box spans 300 to 500
    // vertically.
    support::Writer printing({.alphabet = "en_US-ak-iso"}), joining({.baseline = 400});
    std::string text =
        "# a form\n"
        "StartField initials\n"
        "#two boxes\n"
        "AddResource en_US-ak-iso.res\n"
        "StartInputUnit CHAR\n"
        "AddActiveBox 0 0 80 80\n"
        "SetGuideBox 0 0 80 80\n"
        "AddCharacter 10 10 60 60 A 1\n"
        "StartInputUnit CHAR\n"
        "AddActiveBox 100 0 80 80\n"
        "SetGuideBox 100 0 80 80\n"
        "StartField greeting\n"
        "AddResource en_US-ak-cur.res\n"
        "AddActiveBox 0 300 900 200\n"
        "SetGuideLines 1 400 80\n";
    // Both inks follow the greeting field in the text, yet "H" is expected in initials: its
    // position, inside the second box, decides. The first box already holds the character A, which
    // gives "AH".
    text += strokeLines(printing.writeIn({100, 0, 180, 80}, "H"));
    text += strokeLines(joining.write("hello"));
    const support::ScratchFile file(text);
    // The form names its resources without a directory, so they are copied next to it.
    for (const std::string name : {"/en_US-ak-iso.res", "/en_US-ak-cur.res"})
        std::filesystem::copy(ENGINE_RESOURCES + name, file.directory + name);

    const kx::ItfReader reader(file.path);
    ASSERT_FALSE(reader.failed()) << reader.errorString();
    // Comments ahead of the first field are found under "metadata", later ones under their field.
    // The space after the hash sign is kept.
    EXPECT_EQ(reader.comment("metadata"), " a form");
    EXPECT_EQ(reader.comment("initials"), "two boxes");
    EXPECT_EQ(recognised<kx::IsolatedInputMethod>(reader, "initials").selectedLabel(), "AH");
    const InkField greeting = recognised<kx::CursiveInputMethod>(reader, "greeting");
    EXPECT_EQ(greeting.selectedLabel(), "hello");

    kx::ItfWriter writer;
    // The recognised field is stored under a new name with the configuration of greeting. Writing
    // to the same path keeps it beside the copied resources.
    writer.setField(greeting, "again");
    writer.setConfig(reader.config("greeting"), "again");
    writer.write(file.path);
    EXPECT_EQ(recognised<kx::CursiveInputMethod>(kx::ItfReader(file.path), "again").selectedLabel(),
              "hello");
}

}  // namespace
