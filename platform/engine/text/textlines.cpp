#include "text/textlines.h"

#include <map>
#include <numeric>

#include "templates.h"

namespace kelantor {

namespace {

constexpr size_t none = -1;

/// Goes through writing from left to right and keeps where each line goes on.
class LineSweep {
public:
    /// The line to which something at this place belongs: one no farther above or below than the
    /// tolerance, or none.
    size_t lineAt(Point place, float tolerance) const {
        constexpr float steepest = 0.15F;  // a line that ended long ago may have risen or fallen
        constexpr size_t most = 8;         // lines on either side
        size_t line = none;
        float best = std::numeric_limits<float>::max();
        const auto consider = [&](const End& end) {
            const float gap = std::abs(end.y - place.y);
            const float cost = gap + steepest * std::max(0.F, place.x - end.x);
            if (gap <= tolerance && cost < best) {
                best = cost;
                line = end.line;
            }
            return gap <= tolerance;
        };
        const size_t below = std::ranges::lower_bound(ends, place.y, {}, &End::y) - ends.begin();
        for (size_t i = 1; i <= std::min(most, below) && consider(ends[below - i]);)
            ++i;
        for (size_t i = below; i < std::min(below + most, ends.size()) && consider(ends[i]);)
            ++i;
        return line;
    }

    /// Also starts a line.
    void goOn(size_t line, Point place) {
        constexpr float weight = 0.4F;  // of the new letter: it may lie high or low
        if (line >= placeOf.size())
            placeOf.resize(line + 1, none);
        size_t i = placeOf[line];
        if (i == none) {
            i = ends.size();
            ends.emplace_back();
        } else {
            place.y = std::lerp(ends[i].y, place.y, weight);
        }
        for (; i > 0 && ends[i - 1].y > place.y; --i)
            put(i, ends[i - 1]);
        for (; i + 1 < ends.size() && ends[i + 1].y <= place.y; ++i)
            put(i, ends[i + 1]);
        put(i, {place.x, place.y, line});
    }

private:
    struct End {
        float x, y;
        size_t line;
    };

    void put(size_t place, End end) {
        ends[place] = end;
        placeOf[end.line] = place;
    }

    std::vector<End> ends;        ///< from top to bottom
    std::vector<size_t> placeOf;  ///< in the ends, by line
};

bool isStraight(const Stroke& points) {
    return !points.empty() && lengthOf(points) <= 1.2F * distance(points.front(), points.back());
}

/// The line of each placed component, none for others; lines have no order yet.
class LineFinder {
public:
    explicit LineFinder(const TextUnit& unit);

    std::vector<size_t> result();

private:
    /// Strokes that touch each other, or a character.
    struct Body {
        Box box;
        size_t component;  ///< the one farthest left
        bool isJoined = false;
        size_t line = none;
    };

    bool isOneLine() const;
    void sortBodies();
    void joinTouching();
    bool isLetter(const Body& body) const { return body.box.height() >= 0.6F * height; }
    template <class IsTaken>
    void findLines(IsTaken isTaken, float tolerance);
    void addMarks();
    void mergeByGuides();

    const TextUnit& unit;
    std::vector<Body> bodies;     ///< from left to right
    std::vector<size_t> leaders;  ///< by component: the one that stands for its body
    float height = 0;             ///< of letters
    size_t lineCount = 0;
};

LineFinder::LineFinder(const TextUnit& unit) : unit(unit), leaders(unit.components.size()) {
    std::iota(leaders.begin(), leaders.end(), 0);
    bodies.reserve(unit.components.size());
    for (size_t i = 0; i < unit.components.size(); ++i) {
        if (const Box& box = unit.components[i].box; !box.isEmpty())
            bodies.push_back({box, i});
    }
    sortBodies();
    joinTouching();
    sortBodies();
    std::vector<Box> boxes;
    boxes.reserve(bodies.size());
    for (const Body& body : bodies)
        boxes.push_back(body.box);
    height = letterHeight(boxes);
}

std::vector<size_t> LineFinder::result() {
    if (isOneLine()) {
        for (Body& body : bodies)
            body.line = 0;
    } else {
        findLines([&](const Body& body) { return isLetter(body); }, 0.95F);
        addMarks();
        findLines([](const Body& body) { return body.line == none; }, 1.2F);
        mergeByGuides();
    }
    std::vector<size_t> lines(unit.components.size(), none);
    for (const Body& body : bodies)
        lines[body.component] = body.line;
    for (size_t i = 0; i < lines.size(); ++i)
        lines[i] = lines[leaders[i]];
    return lines;
}

void LineFinder::sortBodies() {
    const auto byPlace = [](const Body& body) { return body.box.center().x; };
    if (!std::ranges::is_sorted(bodies, {}, byPlace))
        std::ranges::stable_sort(bodies, {}, byPlace);
}

bool LineFinder::isOneLine() const {
    if (unit.type != engineapi::unit::text)
        return true;
    if (unit.guideLines.size() == 1 && unit.guideLines.front().count == 1)
        return true;
    // A few marks alone, as in ":" or "=", don't tell how large the writing is.
    constexpr size_t mostMarks = 4;
    constexpr float farthest = 4;  // sizes of a mark from one to the other
    if (bodies.size() > mostMarks)
        return false;
    Box all;
    float size = 0;
    for (const Body& body : bodies) {
        if (body.isJoined || !isStraight(unit.components[body.component].points))
            return false;
        all.include(body.box.center());
        size = std::max(size, body.box.size());
    }
    return all.height() <= farthest * size;
}

/// Strokes that touch and were written one after the other are mostly one letter, so they are on
/// one line however far their middles are apart.
void LineFinder::joinTouching() {
    constexpr size_t neighbours = 4;
    constexpr size_t mostBetween = 2;  // strokes in the order of writing
    std::map<size_t, SampledStroke> strokes;
    const auto strokeOf = [&](size_t i) -> const SampledStroke& {
        return strokes.try_emplace(i, unit.components[bodies[i].component].points).first->second;
    };
    std::vector<size_t> joinedTo(bodies.size());
    std::iota(joinedTo.begin(), joinedTo.end(), 0);
    const auto first = [&](size_t i) {
        while (joinedTo[i] != i)
            i = joinedTo[i] = joinedTo[joinedTo[i]];
        return i;
    };
    for (size_t i = 0; i < bodies.size(); ++i) {
        for (size_t k = i - std::min(i, neighbours); k < i; ++k) {
            const size_t a = bodies[k].component, b = bodies[i].component;
            if (std::max(a, b) - std::min(a, b) <= mostBetween + 1 &&
                mayTouch(bodies[k].box, bodies[i].box) && areTouching(strokeOf(k), strokeOf(i)))
                joinedTo[std::max(first(k), first(i))] = std::min(first(k), first(i));
        }
    }
    for (size_t i = 0; i < bodies.size(); ++i) {
        if (joinedTo[i] == i)
            continue;
        Body& body = bodies[first(i)];
        body.box.include(bodies[i].box);
        body.isJoined = true;
        leaders[bodies[i].component] = body.component;
    }
    std::erase_if(bodies,
                  [&](const Body& body) { return leaders[body.component] != body.component; });
}

/// Makes lines of the bodies that are taken. The middles of neighbours are no farther apart than
/// the tolerance, in letter heights: "g" lies low, "T" high.
template <class IsTaken>
void LineFinder::findLines(IsTaken isTaken, float tolerance) {
    LineSweep sweep;
    for (Body& body : bodies) {
        if (!isTaken(body))
            continue;
        body.line = sweep.lineAt(body.box.center(), tolerance * height);
        if (body.line == none)
            body.line = lineCount++;
        sweep.goOn(body.line, body.box.center());
    }
}

/// Follows the lines once more and gives them the dots, bars and quotes beside their letters.
void LineFinder::addMarks() {
    constexpr float farthest = 1.4F;  // from the middle of the letters, in letter heights
    LineSweep sweep;
    std::vector<bool> isStarted(lineCount);
    for (const Body& body : bodies) {
        if (body.line != none && !isStarted[body.line]) {
            sweep.goOn(body.line, body.box.center());
            isStarted[body.line] = true;
        }
    }
    for (Body& body : bodies) {
        if (body.line == none)
            body.line = sweep.lineAt(body.box.center(), farthest * height);
        else
            sweep.goOn(body.line, body.box.center());
    }
}

/// What stands on the same of several guide lines is one line.
void LineFinder::mergeByGuides() {
    const auto guides = std::ranges::find_if(
        unit.guideLines, [](const GuideLines& lines) { return lines.count > 1 && lines.gap > 0; });
    if (guides == unit.guideLines.end())
        return;
    constexpr float middle = 0.2F;  // of letters above their guide line, in gaps
    std::vector<Box> boxes(lineCount);
    for (const Body& body : bodies)
        boxes[body.line].include(body.box);
    std::map<float, size_t> lineOn;
    std::vector<size_t> merged;
    for (const Box& box : boxes) {
        const float guide = std::round((box.center().y - guides->position) / guides->gap + middle);
        merged.push_back(lineOn.emplace(guide, merged.size()).first->second);
    }
    for (Body& body : bodies)
        body.line = merged[body.line];
}

/// Gives strings the line of the component before them, the first ones that of the next. A line
/// break ends that: behind it they don't belong to a line that began before it.
void placeStrings(const TextUnit& unit, std::vector<size_t>& lines) {
    std::vector<bool> isOld;
    const auto isPlaced = [&](size_t line) { return line != none && !isOld[line]; };
    for (const size_t line : lines) {
        if (line != none && line >= isOld.size())
            isOld.resize(line + 1);
    }
    for (auto begin = lines.begin(); begin != lines.end();) {
        auto end = begin;
        while (end != lines.end() && !isLineBreak(unit.components[end - lines.begin()]))
            ++end;
        if (end != lines.end())
            ++end;
        const auto next = std::find_if(begin, end, isPlaced);
        size_t line = next == end ? isOld.size() : *next;
        isOld.resize(std::max(isOld.size(), line + 1));
        for (auto place = begin; place != end; ++place) {
            if (*place == none)
                *place = line;
            else if (isPlaced(*place))
                line = *place;
        }
        for (; begin != end; ++begin)
            isOld[*begin] = true;
    }
}

/// The lines from top to bottom. One of strings alone stays behind the one that was sent before it.
std::vector<LineComponents> fromTop(const TextUnit& unit, std::vector<LineComponents> lines) {
    struct Place {
        float y;
        size_t line;
    };
    std::vector<Place> places;
    float y = std::numeric_limits<float>::lowest();
    for (size_t i = 0; i < lines.size(); ++i) {
        // Lines may rise or fall, so only their beginnings compare.
        const auto leftOf = [&](size_t component) { return unit.components[component].box.left; };
        const Box& first = unit.components[*std::ranges::min_element(lines[i], {}, leftOf)].box;
        if (!first.isEmpty())
            y = first.center().y;
        places.push_back({y, i});
    }
    std::ranges::stable_sort(places, {}, &Place::y);
    std::vector<LineComponents> ordered;
    for (const Place& place : places)
        ordered.push_back(std::move(lines[place.line]));
    return ordered;
}

}  // namespace

std::vector<LineComponents> linesOf(const TextUnit& unit) {
    std::vector<size_t> lineOf = LineFinder(unit).result();
    placeStrings(unit, lineOf);
    std::vector<LineComponents> lines;
    for (size_t i = 0; i < lineOf.size(); ++i) {
        lines.resize(std::max(lines.size(), lineOf[i] + 1));
        lines[lineOf[i]].push_back(i);
    }
    std::erase_if(lines, [](const auto& line) { return line.empty(); });
    std::ranges::sort(lines, {}, [](const auto& line) { return line.front(); });
    return fromTop(unit, std::move(lines));
}

bool isLineBreak(const TextComponent& component) {
    return !component.labels.empty() && component.labels.front().label.starts_with('\n');
}

float letterHeight(std::span<const Box> boxes) {
    std::vector<float> heights, sizes;
    heights.reserve(boxes.size());
    sizes.reserve(boxes.size());
    float squares = 0;
    for (const Box& box : boxes) {
        if (box.isEmpty())
            continue;
        heights.push_back(box.height());
        sizes.push_back(box.size());
        squares += box.height() * box.height();
    }
    if (heights.empty())
        return 0;
    std::ranges::sort(heights);
    const size_t place = heights.size() * 3 / 4;
    std::ranges::nth_element(sizes, sizes.begin() + static_cast<ptrdiff_t>(place));
    if (heights[place] < 0.2F * sizes[place])
        return sizes[place];
    // Letters count more than the dots and bars between them, but no single giant may decide.
    float passed = 0;
    const auto middle = std::ranges::find_if(heights, [&](float height) {
        passed += height * height;
        return passed >= squares / 2;
    });
    return std::min(middle == heights.end() ? heights.back() : *middle, 2 * heights[place]);
}

std::vector<_kxRangeElement> rangeOf(const TextUnit& unit, size_t unitIndex,
                                     std::span<const size_t> components) {
    std::vector<_kxRangeElement> range;
    for (size_t i = 0; i < components.size(); ++i) {
        const size_t component = components[i];
        const size_t points = unit.components[component].points.size();
        const _kxRangeElement whole =
            rangeOf(unitIndex, component, 0, std::max<size_t>(points, 1) - 1);
        if (i > 0 && components[i - 1] + 1 == component) {
            range.back().lastComponent = whole.lastComponent;
            range.back().lastItem = whole.lastItem;
        } else {
            range.push_back(whole);
        }
    }
    return range;
}

_kxRangeElement rangeOf(size_t unitIndex, size_t component, size_t firstItem, size_t lastItem) {
    constexpr size_t most = std::numeric_limits<int16_t>::max();
    if (unitIndex > most || component > most)
        throw Failure{error::limitExceeded};
    const auto unit = static_cast<int16_t>(unitIndex);
    const auto index = static_cast<int16_t>(component);
    const auto item = [=](size_t item) { return static_cast<int16_t>(std::min(item, most)); };
    return {unit, index, item(firstItem), unit, index, item(lastItem)};
}

}  // namespace kelantor
