#include "math/mathlayout.h"

#include <array>
#include <functional>

#include "math/mathnodes.h"
#include "resource.h"

namespace kelantor {

namespace {

constexpr int deepest = 30;  ///< below, parts only stand side by side

/// A symbol, or what was built around one.
struct Part {
    Ref<Object> node;
    SymbolPlace place;
    std::string sign = {};  ///< the label of a symbol that is nothing more
    bool isTypeset = false;
    bool isBuilt = false;

    const Box& box() const { return place.box; }
    bool isOneOf(std::initializer_list<std::string_view> signs) const {
        return std::ranges::find(signs, sign) != signs.end();
    }
};
using Parts = std::vector<Part>;

/// Takes out the parts for which the condition holds.
template <class Condition>
Parts take(Parts& parts, Condition condition) {
    if (std::ranges::none_of(parts, condition))
        return {};
    const auto found = std::ranges::stable_partition(parts, std::not_fn(condition));
    Parts taken(std::make_move_iterator(found.begin()), std::make_move_iterator(found.end()));
    parts.erase(found.begin(), found.end());
    return taken;
}

void append(Parts& parts, Parts more) {
    std::ranges::move(more, std::back_inserter(parts));
}

Box boxOf(const Parts& parts) {
    Box box;
    for (const Part& part : parts)
        box.include(part.box());
    return box;
}

/// Where the line stands that the parts are written on: that of the first one. Brackets tell less.
SymbolPlace lineOf(const Parts& parts) {
    return std::ranges::min_element(parts, {},
                                    [](const Part& part) {
                                        return std::pair(part.isOneOf({"(", ")"}), part.box().left);
                                    })
        ->place;
}

enum class Side { over, under };

/// Which parts belong above a base or below it.
struct Reach {
    Side side;
    float widest;       ///< of a part
    float largest;      ///< x-height of a part
    float sideGap = 0;  ///< how far they go on beside what stands right above or below
};

/// Takes out what stands over or under a base, as far as no gap parts it from there.
Parts takeStack(Parts& parts, const Box& base, const Reach& reach) {
    constexpr float widestGap = 1.5F;       // in x-heights of the part
    constexpr float deepestOverlap = 0.2F;  // in heights of the part
    const auto gapTo = [&](const Box& from, const Part& part) {
        return reach.side == Side::over ? from.top - part.box().bottom
                                        : part.box().top - from.bottom;
    };
    Parts stack;
    for (Box reached = base;;) {
        Parts found = take(parts, [&](const Part& part) {
            const float x = part.box().center().x, xHeight = part.place.xHeight;
            return x >= reached.left && x <= reached.right && part.box().width() <= reach.widest &&
                   xHeight <= reach.largest &&
                   gapTo(base, part) >= -deepestOverlap * part.box().height() &&
                   gapTo(reached, part) <= widestGap * xHeight;
        });
        if (found.empty())
            return stack;
        Box box = boxOf(found);
        box.left -= reach.sideGap;
        box.right += reach.sideGap;
        reached.include(box);
        append(stack, std::move(found));
    }
}

/// Whether small parts beside it are its scripts.
bool takesScripts(const Part& part) {
    return !part.isOneOf({"+", "-", "×", "÷", "/", "(", "[", "{", ".", ",",
                          "'", "√", "=", "≈", "≃", "≠", "<", ">", "≤", "≥"});
}

/// Takes out the index of a typeset root: it ends just inside the sign's upper left corner.
Parts takeTypesetIndex(Parts& parts, const Box& root) {
    constexpr float widestGap = 0.5F;  // in x-heights of the part
    Parts index;
    for (float edge = root.left;; edge = boxOf(index).left) {
        Parts found = take(parts, [&](const Part& part) {
            const Box& box = part.box();
            const float reach = index.empty() ? 0 : widestGap * part.place.xHeight;
            return box.left < edge && box.right + reach > edge && box.bottom > root.top &&
                   box.bottom < root.center().y;
        });
        if (found.empty())
            return index;
        append(index, std::move(found));
    }
}

/// How far a part stands above its place on the line of another, in x-heights of that.
float raiseOf(const Part& part, const Part& base) {
    const float onLine = base.place.baseline() - part.place.rise * base.place.xHeight;
    return base.place.xHeight > 0 ? (onLine - part.place.middle) / base.place.xHeight : 0;
}

/// A part with what is written at its right corners.
struct Place {
    Part base;
    Parts subscript = {}, superscript = {};

    /// Whether a script has a bracket that is still to be closed.
    bool hasOpenScript() const {
        return std::ranges::any_of(std::array{&subscript, &superscript}, [](const Parts* script) {
            return std::ranges::count(*script, "(", &Part::sign) >
                   std::ranges::count(*script, ")", &Part::sign);
        });
    }
};

Ref<Object> rule(const char* name, std::vector<Ref<Object>> children) {
    return make<MathRule>(name, std::move(children));
}

/// Thrown where the grammar lacks a rule that can't be done without.
struct NoFormula {};

class Builder {
public:
    explicit Builder(const MathGrammar& grammar, int depth = 0) : grammar(grammar), depth(depth) {}

    /// There must be parts.
    Ref<Object> build(Parts parts) const;

private:
    bool has(const char* rule) const { return grammar.has(rule); }
    void wrap(Part& base, const char* rule, std::initializer_list<Parts*> around) const;
    template <class Rank>
    void buildOn(Parts& parts, Rank rank, void (Builder::*build)(Part&, Parts&) const) const;
    void buildRoot(Part& sign, Parts& parts) const;
    void buildFraction(Part& bar, Parts& parts) const;
    void buildLimits(Part& base, Parts& parts) const;
    std::vector<Place> placesOf(Parts parts) const;
    Parts* scriptsFor(const Part& part, Place& place) const;
    Part fenced(std::span<Place> content, const Part& opening, const Part& closing) const;
    Ref<Object> row(std::span<Place> places) const;
    Ref<Object> nodeOf(Place& place) const;

    const MathGrammar& grammar;
    const int depth;
};

Ref<Object> Builder::build(Parts parts) const {
    if (depth < deepest) {
        const auto widthOf = [](const char* sign) {
            return [=](const Part& part) { return part.sign == sign ? part.box().width() : -1; };
        };
        buildOn(parts, widthOf("√"), &Builder::buildRoot);
        buildOn(parts, widthOf("-"), &Builder::buildFraction);
        const auto sizeOfLetter = [](const Part& part) {
            return takesScripts(part) && part.sign != ")" ? part.place.xHeight : -1;
        };
        buildOn(parts, sizeOfLetter, &Builder::buildLimits);
    }
    std::vector<Place> places = placesOf(std::move(parts));
    Ref<Object> node = row(places);
    return make<MathChoice>(places.size() == 1 && has("identity") ? rule("identity", {node})
                                                                  : std::move(node));
}

/// Makes the base one with what there is around it.
void Builder::wrap(Part& base, const char* name, std::initializer_list<Parts*> around) const {
    std::vector<Ref<Object>> children = {base.node};
    for (Parts* parts : around) {
        if (parts->empty())
            continue;
        base.place.box.include(boxOf(*parts));
        children.push_back(Builder(grammar, depth + 1).build(std::move(*parts)));
    }
    base.node = rule(name, std::move(children));
    base.sign.clear();
}

/// Builds on each part that has a rank, which is not negative. The highest come first: they hold
/// the others.
template <class Rank>
void Builder::buildOn(Parts& parts, Rank rank, void (Builder::*build)(Part&, Parts&) const) const {
    const auto rankOf = [&](const Part& part) { return part.isBuilt ? -1 : rank(part); };
    while (!parts.empty()) {
        const auto highest = std::ranges::max_element(parts, {}, rankOf);
        if (rankOf(*highest) < 0)
            return;
        Part part = std::move(*highest);
        parts.erase(highest);
        (this->*build)(part, parts);
        part.isBuilt = true;
        parts.push_back(std::move(part));
    }
}

void Builder::buildRoot(Part& sign, Parts& parts) const {
    if (!has("sqrt"))
        return;
    const Box box = sign.box();
    // Where the roof begins. A typeset hook is narrow, however tall the root is.
    const float roof = sign.isTypeset ? box.left : box.left + box.height() / 2;
    Parts radicand = take(parts, [&](const Part& part) {
        const Point center = part.box().center();
        return center.x > roof && part.box().left > box.left && center.x < box.right &&
               center.y > box.top && center.y < box.bottom;
    });
    if (radicand.empty())
        return;
    Parts index;
    if (has("presuperscript") && sign.isTypeset) {
        index = takeTypesetIndex(parts, box);
    } else if (has("presuperscript")) {
        index = take(parts, [&](const Part& part) {
            const float x = part.box().center().x;
            return x > box.left && x < roof && part.box().bottom < box.center().y &&
                   part.box().bottom > box.top;
        });
    }
    sign.place = lineOf(radicand);
    sign.place.box.include(box);
    wrap(sign, "sqrt", {&radicand});
    if (!index.empty())
        wrap(sign, "presuperscript", {&index});
}

void Builder::buildFraction(Part& bar, Parts& parts) const {
    constexpr float widestPart = 2;  // in widths of the bar
    const auto takeSide = [&](Side side) {
        return takeStack(parts, bar.box(),
                         {.side = side,
                          .widest = widestPart * bar.box().width(),
                          .largest = std::numeric_limits<float>::max()});
    };
    Parts over = takeSide(Side::over), under = takeSide(Side::under);
    const bool hasBoth = !over.empty() && !under.empty();
    const char* name = hasBoth ? "fraction" : under.empty() ? "overscript" : "underscript";
    if ((over.empty() && under.empty()) || !has(name)) {
        append(parts, std::move(over));
        append(parts, std::move(under));
        return;
    }
    constexpr float bracketHeight = 2;  // in x-heights
    wrap(bar, name, {&over, &under});
    bar.place.xHeight = bar.box().height() / bracketHeight;
}

/// Takes what is written small right above and below a symbol.
void Builder::buildLimits(Part& base, Parts& parts) const {
    constexpr float largestLimit = 0.8F, sideGap = 0.5F;  // in x-heights of the base
    const float xHeight = base.place.xHeight;
    const auto takeSide = [&](Side side) {
        return takeStack(parts, base.box(),
                         {.side = side,
                          .widest = std::numeric_limits<float>::max(),
                          .largest = largestLimit * xHeight,
                          .sideGap = sideGap * xHeight});
    };
    Parts under, over;
    if (has("underscript"))
        under = takeSide(Side::under);
    if (has(under.empty() ? "overscript" : "underoverscript"))
        over = takeSide(Side::over);
    if (under.empty() && over.empty())
        return;
    const char* name = over.empty()    ? "underscript"
                       : under.empty() ? "overscript"
                                       : "underoverscript";
    wrap(base, name, {&under, &over});
}

/// The parts of a row from left to right, those between brackets as one.
std::vector<Place> Builder::placesOf(Parts parts) const {
    std::ranges::stable_sort(parts, {}, [](const Part& part) { return part.box().left; });
    std::vector<Place> places;
    std::vector<size_t> open;  // brackets
    for (Part& part : parts) {
        const bool closes = part.sign == ")" && !open.empty() && !places.back().hasOpenScript();
        Parts* const scripts = places.empty() || closes ? nullptr : scriptsFor(part, places.back());
        if (scripts) {
            scripts->push_back(std::move(part));
            continue;
        }
        if (closes) {
            const size_t opening = open.back();
            open.pop_back();
            const std::span<Place> content = std::span(places).subspan(opening + 1);
            if (!content.empty() && has("fence")) {
                part = fenced(content, places[opening].base, part);
                places.erase(places.begin() + static_cast<ptrdiff_t>(opening), places.end());
            }
        } else if (part.sign == "(") {
            open.push_back(places.size());
        }
        places.push_back({std::move(part)});
    }
    return places;
}

/// Where a part goes that stands at a corner of the place; null when it stands beside it.
Parts* Builder::scriptsFor(const Part& part, Place& place) const {
    constexpr float lowestSuperscript = 0.5F, highestSubscript = -0.35F;
    constexpr float largestScript = 1.2F, largestSetScript = 0.7F;  // in sizes of the base
    const SymbolPlace& base = place.base.place;
    if (depth >= deepest || !takesScripts(place.base) ||
        part.place.xHeight > largestScript * base.xHeight)
        return nullptr;
    const float raise = raiseOf(part, place.base);
    // Type sets the exponent of a low letter lower than a hand does, but on an exact baseline.
    const bool isSetAbove =
        part.isTypeset && part.place.xHeight < largestSetScript * base.xHeight &&
        base.baseline() - part.place.baseline() > lowestSuperscript * base.xHeight;
    if ((raise > lowestSuperscript || isSetAbove) && has("superscript"))
        return &place.superscript;
    return raise < highestSubscript && has("subscript") ? &place.subscript : nullptr;
}

/// Stands on the line of its content, however tall the brackets are.
Part Builder::fenced(std::span<Place> content, const Part& opening, const Part& closing) const {
    const SymbolPlace line = content.front().base.place;
    return {rule("fence", {row(content), opening.node, closing.node}), line};
}

/// Side by side, in pairs of pairs.
Ref<Object> Builder::row(std::span<Place> places) const {
    if (places.size() == 1)
        return nodeOf(places.front());
    if (!has("horizontal pair"))
        throw NoFormula();
    const size_t half = places.size() / 2;
    return rule("horizontal pair", {row(places.first(half)), row(places.subspan(half))});
}

Ref<Object> Builder::nodeOf(Place& place) const {
    const bool hasSubscript = !place.subscript.empty(), hasSuperscript = !place.superscript.empty();
    if (hasSubscript && hasSuperscript && has("subsuperscript")) {
        wrap(place.base, "subsuperscript", {&place.subscript, &place.superscript});
        return place.base.node;
    }
    if (hasSubscript)
        wrap(place.base, "subscript", {&place.subscript});
    if (hasSuperscript)
        wrap(place.base, "superscript", {&place.superscript});
    return place.base.node;
}

}  // namespace

Ref<Object> formulaOf(std::vector<MathSymbol> symbols, const MathGrammar& grammar) {
    if (symbols.empty())
        return nullptr;
    Parts parts;
    for (MathSymbol& symbol : symbols) {
        std::string sign = symbol.labels.front().label;
        parts.push_back({make<MathTerminal>(std::move(symbol.items), std::move(symbol.labels)),
                         symbol.place, std::move(sign), symbol.isTypeset});
    }
    try {
        return Builder(grammar).build(std::move(parts));
    } catch (const NoFormula&) {
        return nullptr;
    }
}

}  // namespace kelantor
