/*
 * Checks how brushes are described, named and stored. Descriptions go through configure and back,
 * while records go through getSerializedParameterizedBrush and are read again from a stream. Key
 * and record are compared with fixed bytes, because stored pages hold them. The reader must take
 * exactly one record, or else leave the brush alone and fail the stream.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "brush/parameterizedbrush.h"

using nivu::Brush;
using nivu::ParameterizedBrush;
using namespace std::string_literals;

namespace {

// Built from both iterators, the string keeps the zero bytes of the record.
std::string recordOf(const ParameterizedBrush& brush) {
    const std::vector<char> record = brush.getSerializedParameterizedBrush();
    return {record.begin(), record.end()};
}

}  // namespace

// Equality covers the texture, so configure must find it from the description alone. The joined
// text also pins the order and number of the presets.
TEST(Brush, EveryOfferedPresetComesBackFromItsDescription) {
    std::string descriptions;
    for (const Brush& preset : nivu::Brushes().getBrushes()) {
        descriptions += preset.getBrushDescription().string() + " " + preset.getTextureName() + " ";
        Brush again;
        again.configure(preset.getBrushDescription().c_str());
        EXPECT_EQ(again, preset);
    }
    EXPECT_EQ(descriptions,
              "FountainPen quillsmall.png CalligraphicQuill qalamsmall.png CalligraphicBrush "
              "brushsmall.png Qalam qalamsmall.png DrawingPencil dotsmall.png FeltPen dotsmall.png "
              "FeltPen;Dash dotsmall.png ");
}

TEST(Brush, ADescriptionIsReadByItsStart) {
    const struct {
        const char *text, *expected;
    } cases[] = {{"QalamX", "Qalam"},   {"DrawingPencilDash", "DrawingPencil;Dash"},
                 {"xQalam", "FeltPen"}, {"Eraser", "FeltPen"},
                 {"", "FeltPen"},       {nullptr, "FeltPen"}};
    for (const auto& c : cases) {
        Brush brush;
        // Starting from a dashed pen of another type shows that configure replaces both: a text it
        // does not know gives a plain FeltPen, not the former brush.
        brush.configure("FountainPen;Dash");
        brush.configure(c.text);
        EXPECT_EQ(brush.getBrushDescription().string(), c.expected);
    }
}

TEST(Brush, ALongTextureNameIsCutBetweenCharacters) {
    Brush brush;
    brush.setTextureName(std::string(100, 'a'));
    EXPECT_EQ(brush.getTextureName(), std::string(30, 'a') + "small.png");
    // The euro sign has three bytes in UTF-8. 28 + 3 passes the limit of 30, so it goes as a whole
    // and no half character stays.
    brush.setTextureName(std::string(28, 'a') + "€");
    EXPECT_EQ(brush.getTextureName(), std::string(28, 'a') + "small.png");
}

TEST(ParameterizedBrush, KeyAndRecordAreThoseOfStoredPages) {
    ParameterizedBrush brush;
    EXPECT_EQ(brush.getHash().string(), "102686513407100");
    // The suffix s keeps the zeros inside the literal. The bytes 0C 00 00 00 at offset 12 are the
    // length of "dotsmall.png".
    EXPECT_EQ(recordOf(brush),
              "\xA0\x20\xF0\xFF\0\0\x20\x41\1\0\0\0\x0C\0\0\0dotsmall.png\x40\0\0\0"
              "\0\0\0\x41\0\0\x80\x3F\0\0\xC0\x40\0\0\0\0\0\0\0\0"s);
    brush.setWidth(2.5f);
    brush.setBrushColor(nivu::Color::Black);
    brush.setSmoothingType(ParameterizedBrush::Smoothing::None);
    brush.configureBrush(Brush::BrushType::FountainPen, 40);
    EXPECT_EQ(brush.getHash().string(), "2.5255010");
}

TEST(ParameterizedBrush, ComesBackFromItsRecordAsItWas) {
    nivu::List<Brush> presets = nivu::Brushes().getBrushes();
    // 21 + 9 characters make a name of 30, longer than those of the presets.
    presets.last().setTextureName(std::string(21, 'a') + "small.png");
    for (const Brush& preset : presets) {
        ParameterizedBrush written(preset), read;
        written.setBrushColor(nivu::Color(1, 2, 3, 4));
        written.setWidth(0.3f);
        written.setSmoothingType(ParameterizedBrush::Smoothing{-7});
        // The mark behind the record must be the next character read, as more data may follow a
        // brush in the stream.
        std::istringstream stream(recordOf(written) + "!");
        read.setSerializedParametrizedBrush(stream);
        EXPECT_EQ(read, written);
        EXPECT_EQ(recordOf(read), recordOf(written));
        EXPECT_EQ(stream.get(), '!');
    }
}

TEST(ParameterizedBrush, ABrokenRecordChangesNothingAndFailsTheStream) {
    ParameterizedBrush other(nivu::Brushes().getBrushes().first());
    other.setWidth(3);
    const std::string whole = recordOf(other);
    // The name's length at offset 12 becomes -1 and then 2147483647, which even 200 more bytes
    // cannot fill. The loop below adds each shorter beginning of the record, the empty one
    // included.
    std::vector<std::string> broken = {
        std::string(whole).replace(12, 4, "\xFF\xFF\xFF\xFF"),
        std::string(whole).replace(12, 4, "\xFF\xFF\xFF\x7F") + std::string(200, 'x')};
    for (std::size_t size = 0; size < whole.size(); ++size)
        broken.push_back(whole.substr(0, size));
    for (const std::string& record : broken) {
        ParameterizedBrush brush;
        std::istringstream stream(record);
        brush.setSerializedParametrizedBrush(stream);
        EXPECT_TRUE(stream.fail()) << record.size();
        // The written brush differs from a new one in its texture, so a reader that stored fields
        // before it knew the whole record would show here.
        EXPECT_EQ(brush, ParameterizedBrush()) << record.size();
    }
}
