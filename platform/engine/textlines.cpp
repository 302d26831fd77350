#include "textlines.h"

#include <map>
#include <numeric>

namespace kelantor {

namespace {

constexpr size_t none = -1;

// In letter heights
/// How far the middles of two neighbours on a line may be apart: "g" is low, "T" is high.
constexpr float sameLine = 0.7F;
/// The same for dots, bars and quotes, which lie anywhere.
constexpr float sameLineForMarks = 1.3F;
/// What is lower than this is a mark.
constexpr float lowestLetter = 0.4F;

/// Takes strokes from left to right and keeps at which height each line goes on.
class LineSweep {
public:
    explicit LineSweep(float height) : height(height) {}

    /// The nearest line at the height of y, or none.
    size_t lineAt(float y, float tolerance) const {
        const auto after = ends.lower_bound(y);
        size_t line = none;
        float nearest = tolerance * height;
        const auto consider = [&](const auto& end) {
            const float gap = std::abs(end.first - y);
            if (gap <= nearest) {
                nearest = gap;
                line = end.second;
            }
        };
        if (after != ends.end())
            consider(*after);
        if (after != ends.begin())
            consider(*std::prev(after));
        return line;
    }

    void start(size_t line, float y) { levels.insert_or_assign(line, ends.emplace(y, line)); }

    void goOn(size_t line, float y) {
        constexpr float weight = 0.3F;  // of the new one: single letters lie high or low
        const auto end = levels.at(line);
        const float level = std::lerp(end->first, y, weight);
        ends.erase(end);
        levels[line] = ends.emplace(level, line);
    }

private:
    using Ends = std::multimap<float, size_t>;

    const float height;
    Ends ends;  ///< line by the height at which it goes on
    std::map<size_t, Ends::iterator> levels;
};

float quantile(std::vector<float> values, float part) {
    const auto place =
        values.begin() + static_cast<ptrdiff_t>(part * static_cast<float>(values.size() - 1));
    std::nth_element(values.begin(), place, values.end());
    return *place;
}

/// Two dots or two bars: nothing but ":" or "=" tells how large the writing is.
bool isPairOfMarks(const std::vector<const TextComponent*>& placed) {
    return placed.size() == 2 && std::ranges::all_of(placed, [](const auto* component) {
               const Stroke& points = component->points;
               return !points.empty() &&
                      lengthOf(points) <= 1.2F * distance(points.front(), points.back());
           });
}

/// The line of each placed component, none for others; lines have no order yet.
class Clustering {
public:
    explicit Clustering(const TextUnit& unit) : unit(unit), lines(unit.components.size(), none) {
        std::vector<Box> boxes;
        for (size_t i = 0; i < unit.components.size(); ++i) {
            const TextComponent& component = unit.components[i];
            if (component.box.isEmpty())
                continue;
            fromLeft.push_back(i);
            boxes.push_back(component.box);
        }
        std::ranges::stable_sort(fromLeft, {}, [&](size_t i) { return center(i).x; });
        height = boxes.empty() ? 0 : letterHeight(boxes);
    }

    std::vector<size_t> result() {
        if (isOneLine()) {
            for (const size_t i : fromLeft)
                lines[i] = 0;
            return std::move(lines);
        }
        sweep([&](size_t i) { return unit.components[i].box.height() >= lowestLetter * height; });
        addMarks();
        sweep([&](size_t i) { return lines[i] == none; });
        return std::move(lines);
    }

private:
    Point center(size_t i) const { return unit.components[i].box.center(); }

    bool isOneLine() const {
        if (unit.type != engineapi::unit::text)
            return true;
        if (unit.guideLines.size() == 1 && unit.guideLines.front().count == 1)
            return true;
        std::vector<const TextComponent*> placed;
        for (size_t k = 0; k < std::min<size_t>(fromLeft.size(), 3); ++k)
            placed.push_back(&unit.components[fromLeft[k]]);
        if (!isPairOfMarks(placed))
            return false;
        constexpr float farthest = 4;  // sizes of a dot between those of ":"
        const Box a = placed[0]->box, b = placed[1]->box;
        return std::abs(a.center().y - b.center().y) <= farthest * std::max(a.size(), b.size());
    }

    template <class IsTaken>
    void sweep(IsTaken isTaken) {
        LineSweep found(height);
        for (const size_t i : fromLeft) {
            if (!isTaken(i))
                continue;
            const float y = center(i).y;
            lines[i] = found.lineAt(y, sameLine);
            if (lines[i] == none) {
                lines[i] = lineCount++;
                found.start(lines[i], y);
            } else {
                found.goOn(lines[i], y);
            }
        }
    }

    /// Follows the lines once more and gives them the marks beside their letters.
    void addMarks() {
        LineSweep letters(height);
        std::vector<bool> isStarted(lineCount);
        for (const size_t i : fromLeft) {
            if (lines[i] != none && !isStarted[lines[i]]) {
                letters.start(lines[i], center(i).y);
                isStarted[lines[i]] = true;
            }
        }
        for (const size_t i : fromLeft) {
            if (lines[i] == none)
                lines[i] = letters.lineAt(center(i).y, sameLineForMarks);
            else
                letters.goOn(lines[i], center(i).y);
        }
    }

    const TextUnit& unit;
    std::vector<size_t> lines;
    std::vector<size_t> fromLeft;  ///< placed components
    float height;
    size_t lineCount = 0;
};

/// The line of each component, when those without a place join the others that were sent with them.
std::vector<size_t> withStringsPlaced(const TextUnit& unit, std::vector<size_t> lines) {
    size_t lineCount = 0;
    for (const size_t line : lines)
        lineCount = std::max(lineCount, line + 1);  // none + 1 is 0
    for (size_t begin = 0; begin < lines.size();) {
        size_t end = begin;
        while (end < lines.size() && !isLineBreak(unit.components[end]))
            ++end;
        end = std::min(end + 1, lines.size());
        const auto first = std::find_if(lines.begin() + static_cast<ptrdiff_t>(begin),
                                        lines.begin() + static_cast<ptrdiff_t>(end),
                                        [](size_t line) { return line != none; });
        size_t line = first == lines.begin() + static_cast<ptrdiff_t>(end) ? lineCount++ : *first;
        for (; begin < end; ++begin) {
            if (lines[begin] == none)
                lines[begin] = line;
            else
                line = lines[begin];
        }
    }
    return lines;
}

}  // namespace

std::vector<LineComponents> linesOf(const TextUnit& unit) {
    const std::vector<size_t> lineOf = withStringsPlaced(unit, Clustering(unit).result());
    std::vector<LineComponents> lines;
    for (size_t i = 0; i < lineOf.size(); ++i) {
        lines.resize(std::max(lines.size(), lineOf[i] + 1));
        lines[lineOf[i]].push_back(i);
    }
    std::erase_if(lines, [](const auto& line) { return line.empty(); });

    // A line of strings alone stays behind the one that was sent before it.
    struct Place {
        float y;
        size_t line;
    };
    std::vector<Place> places;
    std::ranges::sort(lines, {}, [](const auto& line) { return line.front(); });
    float y = std::numeric_limits<float>::lowest();
    for (size_t i = 0; i < lines.size(); ++i) {
        Box box;
        for (const size_t component : lines[i])
            box.include(unit.components[component].box);
        if (!box.isEmpty())
            y = box.center().y;
        places.push_back({y, i});
    }
    std::ranges::stable_sort(places, {}, &Place::y);
    std::vector<LineComponents> ordered;
    for (const Place& place : places)
        ordered.push_back(std::move(lines[place.line]));
    return ordered;
}

bool isLineBreak(const TextComponent& component) {
    return !component.labels.empty() && component.labels.front().label.starts_with('\n');
}

float letterHeight(std::span<const Box> boxes) {
    constexpr float part = 0.75F;  // dots and bars are fewer than the rest
    std::vector<float> heights, sizes;
    for (const Box& box : boxes) {
        heights.push_back(box.height());
        sizes.push_back(box.size());
    }
    const float height = quantile(std::move(heights), part);
    const float size = quantile(std::move(sizes), part);
    return height < 0.2F * size ? size : height;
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
