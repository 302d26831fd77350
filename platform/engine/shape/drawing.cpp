#include "shape/drawing.h"

#include <optional>

namespace kelantor {

namespace {

struct Line {
    std::vector<int32_t> strokes;  ///< none once the line is part of an arrow
    Outline outline;
};

/// One of the two ends of a line.
struct End {
    size_t line;
    bool isFirst;

    End other() const { return {line, !isFirst}; }
    bool operator==(const End&) const = default;
};

class Drawing {
public:
    Drawing(std::vector<Line> lines, const ShapeKnowledge& knowledge)
        : lines(std::move(lines)), knowledge(knowledge) {}

    /// Gives lines the heads that were drawn to their ends.
    void takeArrowHeads();
    std::vector<DrawnShape> shapes() const;

private:
    const Point& pointAt(End end) const;
    bool isFree(End end) const;
    void takeArrowHead(End end);
    bool areMeeting(End a, End b) const;
    bool isLoose(End end) const;
    std::optional<End> onlyMeeting(End end) const;
    std::optional<End> goingOn(End end) const;
    std::vector<End> chainThrough(size_t line) const;
    std::optional<DrawnShape> readAsOne(std::span<const End> chain) const;

    std::vector<Line> lines;
    const ShapeKnowledge& knowledge;
};

void Drawing::takeArrowHeads() {
    for (size_t line = 0; line < lines.size(); ++line) {
        takeArrowHead({line, true});
        takeArrowHead({line, false});
    }
}

std::vector<DrawnShape> Drawing::shapes() const {
    std::vector<DrawnShape> shapes;
    std::vector<bool> isRead(lines.size());
    for (size_t line = 0; line < lines.size(); ++line) {
        if (isRead[line] || lines[line].strokes.empty())
            continue;
        const std::vector<End> chain = chainThrough(line);
        for (const End part : chain)
            isRead[part.line] = true;
        if (auto whole = readAsOne(chain)) {
            shapes.push_back(std::move(*whole));
            continue;
        }
        for (const End part : chain) {
            const auto& [strokes, outline] = lines[part.line];
            shapes.push_back({strokes, readShape(outline, knowledge)});
        }
    }
    std::sort(shapes.begin(), shapes.end(), [](const DrawnShape& a, const DrawnShape& b) {
        return a.strokes.front() < b.strokes.front();
    });
    return shapes;
}

const Point& Drawing::pointAt(End end) const {
    const Stroke& corners = lines[end.line].outline.corners;
    return end.isFirst ? corners.front() : corners.back();
}

/// Whether something may be drawn to this end.
bool Drawing::isFree(End end) const {
    const auto& [strokes, outline] = lines[end.line];
    return !strokes.empty() && !outline.isClosed &&
           !(end.isFirst ? outline.hasFirstArrowHead : outline.hasLastArrowHead);
}

/// A head is one stroke with its corner at the tip, or two that begin or end there. Sides of a
/// figure that meet a diagonal go on in others; barbs end loose.
void Drawing::takeArrowHead(End end) {
    if (!isFree(end))
        return;
    Outline& shaft = lines[end.line].outline;
    const Point tip = pointAt(end);
    const Point from = end.isFirst ? shaft.corners[1] : shaft.corners[shaft.corners.size() - 2];
    // The side of the shaft on which a line from `start` to `stop` is a barb
    const auto sideOf = [&](Point start, Point stop) {
        const bool isAtTip = distance(start, tip) <= knowledge["barb-gap"] * distance(start, stop);
        return isAtTip ? barbSide(from, tip, stop, knowledge) : 0;
    };
    std::optional<size_t> barbs[2];  // by side
    for (size_t i = 0; i < lines.size(); ++i) {
        const Stroke& corners = lines[i].outline.corners;
        if (i == end.line || !isFree({i, true}) || !isFree({i, false}) || corners.size() > 3)
            continue;
        const auto barbTo = [&](End stop, const Point& start) {
            const int side = sideOf(start, pointAt(stop));
            return side != 0 && isLoose(stop) ? side : 0;
        };
        const int first = barbTo({i, true}, corners[1]);
        const int second = barbTo({i, false}, corners[corners.size() - 2]);
        if (corners.size() == 2) {
            if (first != 0 || second != 0)
                barbs[first + second > 0] = i;
        } else if (first * second < 0) {
            barbs[0] = barbs[1] = i;
            break;
        }
    }
    if (!barbs[0] || !barbs[1])
        return;
    for (const auto& barb : barbs) {
        std::vector<int32_t>& strokes = lines[end.line].strokes;
        const std::vector<int32_t> taken = std::exchange(lines[*barb].strokes, {});
        strokes.insert(strokes.end(), taken.begin(), taken.end());
        std::sort(strokes.begin(), strokes.end());
    }
    (end.isFirst ? shaft.hasFirstArrowHead : shaft.hasLastArrowHead) = true;
}

bool Drawing::areMeeting(End a, End b) const {
    const float size = std::min(lines[a.line].outline.size(), lines[b.line].outline.size());
    return isFree(b) && distance(pointAt(a), pointAt(b)) <= knowledge["joint"] * size;
}

bool Drawing::isLoose(End end) const {
    for (size_t line = 0; line < lines.size(); ++line) {
        if (line != end.line && (areMeeting(end, {line, true}) || areMeeting(end, {line, false})))
            return false;
    }
    return true;
}

/// Nothing where several ends meet this one: which of them goes on is anybody's guess.
std::optional<End> Drawing::onlyMeeting(End end) const {
    std::optional<End> only;
    for (size_t line = 0; line < lines.size(); ++line) {
        for (const End other : {End{line, true}, End{line, false}}) {
            if (other == end || !areMeeting(end, other))
                continue;
            if (only)
                return {};
            only = other;
        }
    }
    return only;
}

/// Where the line goes on that ends here.
std::optional<End> Drawing::goingOn(End end) const {
    if (!isFree(end))
        return {};
    const std::optional<End> next = onlyMeeting(end);
    return next && onlyMeeting(*next) == end ? next : std::nullopt;
}

/// The lines that go on in each other, each by the end at which it begins then.
std::vector<End> Drawing::chainThrough(size_t line) const {
    std::vector<End> chain = {{line, true}};
    // Back to where the chain begins, which is here when it is closed
    while (const std::optional<End> before = goingOn(chain.front())) {
        chain.front() = before->other();
        if (before->line == line)
            break;
    }
    while (const std::optional<End> next = goingOn(chain.back().other())) {
        if (next->line == chain.front().line)
            break;
        chain.push_back(*next);
    }
    return chain;
}

/// Nothing when its lines make more sense one by one.
std::optional<DrawnShape> Drawing::readAsOne(std::span<const End> chain) const {
    if (chain.size() == 1)
        return {};
    std::vector<int32_t> strokes;
    std::vector<Outline> parts;
    bool hasRoundPart = false;
    for (const End begin : chain) {
        const Line& line = lines[begin.line];
        strokes.insert(strokes.end(), line.strokes.begin(), line.strokes.end());
        parts.push_back(begin.isFirst ? line.outline : reversed(line.outline));
        hasRoundPart |= readShape(line.outline, knowledge).kind == ShapeReading::Round;
    }
    std::sort(strokes.begin(), strokes.end());
    const Outline whole = joined(parts, knowledge);
    ShapeReading reading = readShape(whole, knowledge);
    const bool makesSense = reading.kind == ShapeReading::Round ||
                            (reading.kind == ShapeReading::Cornered && !hasRoundPart) ||
                            (reading.kind == ShapeReading::Straight && !whole.isClosed);
    if (!makesSense)
        return {};
    return DrawnShape{std::move(strokes), std::move(reading)};
}

}  // namespace

std::vector<DrawnShape> findShapes(std::span<const Stroke> strokes, const ShapeKnowledge& knowledge,
                                   Progress& progress) {
    std::vector<Line> lines;
    for (const Stroke& stroke : strokes) {
        progress.report(static_cast<uint32_t>(100 * lines.size() / strokes.size()));
        lines.push_back({{static_cast<int32_t>(lines.size())}, outlineOf(stroke, knowledge)});
    }
    Drawing drawing(std::move(lines), knowledge);
    drawing.takeArrowHeads();
    return drawing.shapes();
}

}  // namespace kelantor
