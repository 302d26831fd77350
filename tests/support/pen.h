#pragma once

// Pen strokes as a person would write them: letters, formulas, gestures and figures.

#include <cstdint>
#include <map>
#include <random>
#include <string>
#include <string_view>
#include <vector>

namespace support {

struct Formula;

struct PenPoint {
    float x, y;    ///< y grows downwards
    int64_t time;  ///< milliseconds since the pen began
};

using PenStroke = std::vector<PenPoint>;
using PenInk = std::vector<PenStroke>;

struct PenBox {
    float left, top, right, bottom;

    PenBox(float left, float top, float right, float bottom)
        : left(left), top(top), right(right), bottom(bottom) {}
    /// Around all points; the ink must have some.
    PenBox(const PenInk& ink);

    float width() const { return right - left; }
    float height() const { return bottom - top; }
    float centerX() const { return (left + right) / 2; }
    float centerY() const { return (top + bottom) / 2; }
};

/// Writes as a person does, with the letters that the engine's alphabets know, and draws the
/// gestures that edit what was written. The same calls always give the same strokes.
///
///     Writer writer({.x = 50, .baseline = 200});
///     const PenInk hello = writer.write("hello "), world = writer.write("world");
///     writer.wait(1000);
///     const PenStroke gone = writer.strikeThrough(world);
///
/// Gestures take the ink that they are about, or its box.
class Writer {
public:
    struct Hand {
        std::string alphabet = "en_US-ak-cur";
        float x = 100, baseline = 100;  ///< where the first letter begins
        float xHeight = 20;             ///< the height of an "x"
        float lineGap = 80;             ///< from one baseline to the next
        float shake = 0.02F;            ///< how far points stray, in x-heights
        /// Writes letters in one stroke where the alphabet has them joined ("he", "an").
        bool joined = false;
        uint32_t seed = 1;
    };

    explicit Writer(Hand hand);
    Writer() : Writer(Hand()) {}

    /// Goes on where the last text ended; "\n" begins a line below the first letter. Fails on a
    /// character that the alphabet lacks. Text of a right-to-left alphabet comes in reading order.
    PenInk write(std::string_view text);
    /// Goes on with a formula, in the notation of `formula.h`: fractions about the height of a
    /// minus, roots with a roof over their radicand, scripts and indexes at 0.6 of the size.
    PenInk writeFormula(std::string_view formula);
    /// Writes in the middle of a guide box.
    PenInk writeIn(const PenBox& guideBox, std::string_view text);
    void moveTo(float x, float baseline);
    /// Time between the last stroke and the next.
    void wait(int64_t milliseconds) { time += milliseconds; }

    PenStroke strikeThrough(const PenBox& text);
    PenStroke scratchOut(const PenBox& text);
    PenStroke underline(const PenBox& text);
    PenStroke circle(const PenBox& text);
    PenStroke tap(const PenBox& text);
    /// The loop that deletes a letter.
    PenStroke pigTail(const PenBox& letter);
    /// From top to bottom between two texts: makes room for more.
    PenStroke cutDown(const PenBox& before, const PenBox& after);
    /// From bottom to top between two texts: joins them.
    PenStroke cutUp(const PenBox& before, const PenBox& after);
    /// The arc under a gap that joins the texts beside it.
    PenStroke joinLink(const PenBox& before, const PenBox& after);

    // Where the next letter would be
    PenStroke space();
    PenStroke backspace();
    PenStroke lineReturn();

    /// A stroke through these points (x, y, x, y ...), as they are.
    PenStroke draw(const std::vector<float>& coordinates);
    /// The same with all points straying; one stroke for each list.
    PenInk sketch(const std::vector<std::vector<float>>& strokes);

private:
    struct Vertex {
        float x, y;
    };
    using Outline = std::vector<Vertex>;

    struct Glyph {
        std::vector<Outline> strokes;  ///< in x-heights from the baseline; y grows upwards
        float left, right;
    };

    struct FormulaBlock;

    void readAlphabet();
    const Glyph& nextGlyph(std::string_view& text) const;
    PenInk writeGlyph(const Glyph& glyph);
    FormulaBlock blockOf(const Formula& formula) const;
    PenStroke gesture(const char* label);
    PenStroke stroke(const Outline& path);
    float stray();

    Hand hand;
    std::map<std::string, Glyph> glyphs;
    bool rightToLeft = false;
    float lineStart;
    int64_t time = 0;
    std::minstd_rand random;
};

/// Points along an ellipse, for a writer to draw; angles are in degrees and grow from x to y.
struct Ellipse {
    float x, y;  ///< the centre
    float radiusX, radiusY;
    float turned = 0;

    std::vector<float> arc(float start = 0, float sweep = 360) const;
};

}  // namespace support
