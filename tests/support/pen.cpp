#include "support/pen.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <numbers>
#include <regex>
#include <sstream>
#include <stdexcept>

namespace support {

namespace {

// In x-heights
constexpr float xHeightInFile = 10;
constexpr float letterGap = 0.3F;
constexpr float blank = 1.2F;
constexpr float pointGap = 0.15F;

// In milliseconds
constexpr int64_t pointTime = 8;
constexpr int64_t strokeGap = 60;

size_t byteCountOfFirst(std::string_view text) {
    size_t count = 1;
    while (count < text.size() && (text[count] & 0xC0) == 0x80)
        ++count;
    return count;
}

/// Numbers are written from left to right in any text.
std::string withNumbersReversed(const std::string& text) {
    static const std::regex number("[0-9]+([.,:/][0-9]+)*");
    std::string result = text;
    for (std::sregex_iterator match(text.begin(), text.end(), number), end; match != end; ++match)
        std::reverse(result.begin() + match->position(),
                     result.begin() + match->position() + match->length());
    return result;
}

}  // namespace

PenBox::PenBox(const PenInk& ink) : PenBox(HUGE_VALF, HUGE_VALF, -HUGE_VALF, -HUGE_VALF) {
    for (const PenStroke& stroke : ink) {
        for (const PenPoint& point : stroke) {
            left = std::min(left, point.x);
            top = std::min(top, point.y);
            right = std::max(right, point.x);
            bottom = std::max(bottom, point.y);
        }
    }
}

Writer::Writer(Hand givenHand) : hand(std::move(givenHand)), lineStart(hand.x), random(hand.seed) {
    readAlphabet();
}

PenInk Writer::write(std::string_view text) {
    std::string inOrder(text);
    if (rightToLeft)
        inOrder = withNumbersReversed(inOrder);
    const float forward = rightToLeft ? -hand.xHeight : hand.xHeight;
    PenInk ink;
    for (std::string_view rest = inOrder; !rest.empty();) {
        if (rest.front() == '\n') {
            moveTo(lineStart, hand.baseline + hand.lineGap);
            rest.remove_prefix(1);
        } else if (rest.front() == ' ') {
            hand.x += blank * forward;
            rest.remove_prefix(1);
        } else {
            for (PenStroke& stroke : writeGlyph(nextGlyph(rest)))
                ink.push_back(std::move(stroke));
            hand.x += letterGap * forward;
        }
    }
    return ink;
}

PenInk Writer::writeIn(const PenBox& guideBox, std::string_view text) {
    float width = -letterGap;
    for (std::string_view rest = text; !rest.empty();) {
        const Glyph& glyph = nextGlyph(rest);
        width += glyph.right - glyph.left + letterGap;
    }
    const float half = width * hand.xHeight / 2;
    moveTo(guideBox.centerX() + (rightToLeft ? half : -half),
           guideBox.centerY() + hand.xHeight / 2);
    return write(text);
}

void Writer::moveTo(float x, float baseline) {
    hand.x = lineStart = x;
    hand.baseline = baseline;
}

PenStroke Writer::strikeThrough(const PenBox& text) {
    const float over = hand.xHeight / 4;
    return draw({text.left - over, text.centerY(), text.right + over, text.centerY()});
}

PenStroke Writer::scratchOut(const PenBox& text) {
    constexpr int passes = 8;
    std::vector<float> path;
    for (int i = 0; i <= passes; ++i) {
        path.push_back(i % 2 == 0 ? text.left : text.right);
        path.push_back(text.top + text.height() * static_cast<float>(i) / passes);
    }
    return draw(path);
}

PenStroke Writer::underline(const PenBox& text) {
    const float y = text.bottom + hand.xHeight / 4;
    return draw({text.left, y, text.right, y});
}

PenStroke Writer::circle(const PenBox& text) {
    constexpr int corners = 32;
    const float margin = hand.xHeight / 4;
    const float radiusX = text.width() * std::numbers::sqrt2_v<float> / 2 + margin;
    const float radiusY = text.height() * std::numbers::sqrt2_v<float> / 2 + margin;
    std::vector<float> path;
    for (int i = 0; i <= corners; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / corners;
        path.push_back(text.centerX() - radiusX * std::sin(angle));
        path.push_back(text.centerY() - radiusY * std::cos(angle));
    }
    return draw(path);
}

PenStroke Writer::tap(const PenBox& text) {
    const float size = hand.xHeight / 20;
    return draw({text.centerX(), text.centerY(), text.centerX() + size, text.centerY() + size});
}

PenStroke Writer::pigTail(const PenBox& letter) {
    constexpr int corners = 24;
    constexpr float turns = 1.5F;
    const float radius = hand.xHeight / 2;
    std::vector<float> path;
    for (int i = 0; i <= corners; ++i) {
        const float part = static_cast<float>(i) / corners;
        const float angle = 2 * std::numbers::pi_v<float> * turns * part;
        path.push_back(letter.centerX() + radius * (std::sin(angle) + 4 * part));
        path.push_back(letter.centerY() - radius * (1 - std::cos(angle)));
    }
    return draw(path);
}

PenStroke Writer::cutDown(const PenBox& before, const PenBox& after) {
    const float x = (before.right + after.left) / 2;
    return draw({x, std::min(before.top, after.top) - hand.xHeight, x,
                 std::max(before.bottom, after.bottom) + hand.xHeight});
}

PenStroke Writer::cutUp(const PenBox& before, const PenBox& after) {
    const float x = (before.right + after.left) / 2;
    return draw({x, std::max(before.bottom, after.bottom) + hand.xHeight, x,
                 std::min(before.top, after.top) - hand.xHeight});
}

PenStroke Writer::joinLink(const PenBox& before, const PenBox& after) {
    constexpr int corners = 8;
    const float bottom = std::min(before.bottom, after.bottom);
    std::vector<float> path;
    for (int i = 0; i <= corners; ++i) {
        const float part = static_cast<float>(i) / corners;
        path.push_back(std::lerp(before.right, after.left, part));
        path.push_back(bottom + 0.4F * hand.xHeight * std::sin(std::numbers::pi_v<float> * part));
    }
    return draw(path);
}

PenStroke Writer::space() {
    return gesture(rightToLeft ? "\\u{F0002}" : "\\u{F0003}");
}

PenStroke Writer::backspace() {
    return gesture(rightToLeft ? "\\u{F0003}" : "\\u{F0002}");
}

PenStroke Writer::lineReturn() {
    return gesture(rightToLeft ? "\\u{F0008}" : "\\u{F0004}");
}

PenStroke Writer::draw(const std::vector<float>& coordinates) {
    Outline path;
    for (size_t i = 0; i + 1 < coordinates.size(); i += 2)
        path.push_back({coordinates[i], coordinates[i + 1]});
    return stroke(path);
}

PenInk Writer::sketch(const std::vector<std::vector<float>>& strokes) {
    PenInk ink;
    for (const std::vector<float>& coordinates : strokes) {
        PenStroke& stroke = ink.emplace_back(draw(coordinates));
        for (PenPoint& point : stroke) {
            point.x += stray();
            point.y += stray();
        }
    }
    return ink;
}

void Writer::readAlphabet() {
    const std::string path = std::string(ENGINE_RESOURCES) + "/" + hand.alphabet + ".res";
    std::ifstream file(path);
    Glyph* glyph = nullptr;
    for (std::string line; std::getline(file, line);) {
        std::istringstream fields(line);
        std::string kind, label;
        fields >> kind;
        if (kind == "DIRECTION") {
            rightToLeft = true;
        } else if (kind == "G") {
            fields >> label;
            const auto [entry, isNew] = glyphs.try_emplace(label, Glyph{{}, HUGE_VALF, -HUGE_VALF});
            glyph = isNew ? &entry->second : nullptr;
        } else if (kind == "S" && glyph) {
            Outline& outline = glyph->strokes.emplace_back();
            for (Vertex vertex; fields >> vertex.x >> vertex.y;) {
                outline.push_back({vertex.x / xHeightInFile, vertex.y / xHeightInFile});
                glyph->left = std::min(glyph->left, outline.back().x);
                glyph->right = std::max(glyph->right, outline.back().x);
            }
        }
    }
    if (glyphs.empty())
        throw std::invalid_argument("no alphabet in " + path);
}

const Writer::Glyph& Writer::nextGlyph(std::string_view& text) const {
    const size_t first = byteCountOfFirst(text);
    const Glyph* longest = nullptr;
    size_t length = 0;
    for (const auto& [label, glyph] : glyphs) {
        const std::string_view written = label == "\\\\" ? "\\" : std::string_view(label);
        const bool isJoined = written.size() > first;
        if (written.size() > length && text.starts_with(written) && (hand.joined || !isJoined)) {
            longest = &glyph;
            length = written.size();
        }
    }
    if (!longest)
        throw std::invalid_argument(hand.alphabet + " has no \"" +
                                    std::string(text.substr(0, first)) + "\"");
    text.remove_prefix(length);
    return *longest;
}

PenInk Writer::writeGlyph(const Glyph& glyph) {
    const float width = (glyph.right - glyph.left) * hand.xHeight;
    const float left = rightToLeft ? hand.x - width : hand.x;
    PenInk ink;
    for (const Outline& outline : glyph.strokes) {
        Outline path;
        for (const Vertex& vertex : outline) {
            path.push_back({left + (vertex.x - glyph.left) * hand.xHeight + stray(),
                            hand.baseline - vertex.y * hand.xHeight + stray()});
        }
        ink.push_back(stroke(path));
    }
    hand.x = rightToLeft ? left : left + width;
    return ink;
}

PenStroke Writer::gesture(const char* label) {
    const Hand before = hand;
    hand.xHeight *= 2;  // larger than any letter
    PenStroke drawn = writeGlyph(glyphs.at(label)).front();
    hand = before;
    return drawn;
}

PenStroke Writer::stroke(const Outline& path) {
    PenStroke points;
    const auto add = [&](float x, float y) {
        points.push_back({x, y, time});
        time += pointTime;
    };
    add(path.front().x, path.front().y);
    for (size_t i = 1; i < path.size(); ++i) {
        const Vertex from = path[i - 1], to = path[i];
        const float length = std::hypot(to.x - from.x, to.y - from.y);
        const int steps = std::max(1, static_cast<int>(length / (pointGap * hand.xHeight)));
        for (int k = 1; k <= steps; ++k) {
            const float part = static_cast<float>(k) / static_cast<float>(steps);
            add(std::lerp(from.x, to.x, part), std::lerp(from.y, to.y, part));
        }
    }
    time += strokeGap;
    return points;
}

float Writer::stray() {
    const float part = static_cast<float>(random()) / static_cast<float>(random.max());
    return (2 * part - 1) * hand.shake * hand.xHeight;
}

std::vector<float> Ellipse::arc(float start, float sweep) const {
    constexpr int corners = 48;
    const float radian = std::numbers::pi_v<float> / 180;
    const float cosine = std::cos(turned * radian), sine = std::sin(turned * radian);
    std::vector<float> path;
    for (int i = 0; i <= corners; ++i) {
        const float angle = (start + sweep * static_cast<float>(i) / corners) * radian;
        const float along = radiusX * std::cos(angle), across = radiusY * std::sin(angle);
        path.push_back(x + along * cosine - across * sine);
        path.push_back(y + along * sine + across * cosine);
    }
    return path;
}

}  // namespace support
