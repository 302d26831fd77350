/*
 * Turns the engine's tree for a formula into nested segments with candidates, bottom up.
 * parseEquationToSegment() looks at the type of a node: a choice leads on to its selected
 * alternative, a rule goes through the table in parseRuleNode() to its own function, and a
 * terminal brings ink and a label. Rule functions read their children through a Construct, which
 * calls back into parseEquationToSegment(). Each level also fills a NodeInfo with baseline,
 * midline shift, weights and type, from which the level above works out its own. These values
 * count only if the call returned true.
 */
#include "hwr/trvse/trvseequationparser.h"

#include <array>
#include <optional>
#include <string_view>

#include "hwr/enginecalls.h"
#include "ink/beautification/quprautil.h"

namespace kx {
namespace {

using engineapi::call;
using NodeInfo = TRVSEEquationParser::NodeInfo;

// The type tells a parent how to use a part: Composite leads the baseline of a pair, FullHeight
// leads its midline, and Bar makes finishLikeBase() move the baseline. FullHeight is not assigned
// here but comes in as a layout code in infoOf().
enum CharacterType { FullHeight = 1, Composite = 8, Plain = 9, Bar = 16 };

/// Deeper trees are refused: no person writes one, but one that holds itself would never end.
constexpr int mostLevels = 1000;
// One count for each thread, so that parses running side by side don't add up.
thread_local int level = 0;

/// A text that the engine writes into a buffer of fixed size; none when it fails or is too long.
template <class Read>
std::optional<nivu::String> readShortText(_kxReference* engine, Read read) {
    constexpr _kxCharsetInitializer utf8 = {"UTF-8"};
    const engineapi::Object charset(
        engine, kxCreateObjectEx(engine, engineapi::type::charset, &utf8, sizeof utf8));
    char buffer[32];
    _kxString text = {buffer, sizeof buffer};
    // The byte count goes in as the size of the buffer and is read back as the length of the text.
    // Exactly 32 bytes still fit, since the string is made from the length and needs no closing
    // zero.
    if (!charset || !read(charset.get(), &text) || text.byteCount < 0 ||
        text.byteCount > static_cast<int64_t>(sizeof buffer))
        return std::nullopt;
    return nivu::String(buffer, static_cast<int>(text.byteCount));
}

/// Of a symbol with this box.
NodeInfo infoOf(const nivu::String& label, const nivu::Rect& box) {
    // Y grows downwards, so this is the lower edge. A symbol without layout data stands on it: a
    // box at y 10 with height 20 gets baseline 30 and midline shift 20.
    const float bottom = box.getY() + box.getHeight();
    if (label.isEmpty() || !QUPRAUtil::hasInformationsFor(label))
        return {.baseline = bottom, .midlineShift = box.getHeight(), .characterType = Plain};
    const QUPRAUtil::LayoutInfo known =
        QUPRAUtil::getInfoFor(label, bottom, box.getWidth(), box.getHeight(), Plain);
    return {.baseline = known.baseline,
            .midlineShift = known.midlineShift,
            .characterType = known.layoutCode};
}

// Names a value and its weight by member pointers, so that the functions below serve baseline and
// midline alike.
struct Metric {
    float NodeInfo::*value;
    float NodeInfo::*weight;
};
constexpr Metric baselineMetric = {&NodeInfo::baseline, &NodeInfo::baselineWeight};
constexpr Metric midlineMetric = {&NodeInfo::midlineShift, &NodeInfo::midlineWeight};

template <size_t count>
float weightOf(const std::array<NodeInfo, count>& parts, Metric metric) {
    float weight = 0;
    for (const NodeInfo& part : parts)
        weight += part.*metric.weight;
    return weight;
}

// Values 10 and 20 with weights 3 and 1 give (30 + 20) / 4 = 12.5. The weights must not add up to
// zero.
template <size_t count>
float meanOf(const std::array<NodeInfo, count>& parts, Metric metric) {
    float sum = 0;
    for (const NodeInfo& part : parts)
        sum += part.*metric.value * part.*metric.weight;
    return sum / weightOf(parts, metric);
}

/// The mean, unless just one of the two is of the type that leads.
float metricOfPair(const std::array<NodeInfo, 2>& pair, Metric metric, int leadingType) {
    // For baselines with Composite leading, a Plain part at 30 and a Composite one at 34 give 34.
    // Two Composite parts, or none, give the weighted mean, which is 32 for equal weights.
    const bool firstLeads = pair[0].characterType == leadingType;
    const bool secondLeads = pair[1].characterType == leadingType;
    return firstLeads == secondLeads ? meanOf(pair, metric)
                                     : pair[firstLeads ? 0 : 1].*metric.value;
}

}  // namespace

/// A node of the engine's tree and the items that it speaks of.
struct TRVSEEquationParser::Source {
    // A null node ends here as a failure, so a child that the engine doesn't deliver never reaches
    // kxGetType().
    bool parse(Segment& segment, NodeInfo& info) const {
        return node && parseEquationToSegment(engine, node, segment, items, info);
    }
    // Borrows the reference, so `other` must live as long as the result is used. A temporary is
    // enough when parse() follows in the same expression, as in convert().
    Source with(const engineapi::Object& other) const { return {engine, other.get(), items}; }

    _kxReference* engine;
    _kxReference* node;
    const nivu::List<InkItemExtended>& items;
};

/// The parts of a rule on their way into one segment.
class TRVSEEquationParser::Construct {
public:
    Construct(const Source& node, Segment& segment) : node(node), segment(segment) {}

    const NodeInfo& info(int part) const { return parts[part].info; }
    const Segment& at(int part) const { return parts[part].segment; }
    nivu::String label(int part) const { return at(part).selectedCandidate().label(); }
    nivu::Rect box() const { return segment.inkRange().boundingRect(); }
    float middle() const { return box().center().y(); }

    /// Reads a part as the whole.
    bool become(int part, NodeInfo& info) const {
        return node.with(child(part)).parse(segment, info);
    }
    bool convert(int part) {
        return node.with(child(part)).parse(parts[part].segment, parts[part].info);
    }
    // The order of these calls is the order of the parts in the candidate. The ink goes into the
    // segment as well, where box() and middle() measure it.
    void append(int part) {
        candidate.append(at(part));
        segment.append(at(part).inkRange());
    }
    /// Converts and appends in this order. With `keepsBase`, the ink of part 0 goes into the
    /// segment even when it makes no sense.
    bool add(std::initializer_list<int> order, bool keepsBase = false) {
        // Stops at the first part that fails. Ink appended up to then stays in the segment, but
        // without a candidate, because only finish() adds that.
        for (const int part : order) {
            const bool isConverted = convert(part);
            if (isConverted || (keepsBase && part == 0))
                append(part);
            if (!isConverted)
                return false;
        }
        return true;
    }
    bool finish(Candidate::Type type, const NodeInfo& info) {
        candidate.setType(type);
        segment.append(candidate);
        segment.selectLastCandidate();
        segment.setBaseline(info.baseline);
        segment.setMidlineShift(info.midlineShift);
        return true;
    }

    /// Finishes a construct that stands as its part 0 does.
    bool finishLikeBase(Candidate::Type type, NodeInfo& info) {
        // The baseline of a Bar lies one midline shift below its middle; as a base it moves down
        // by half a shift more. With middle 50 and shift 20 it goes from 70 to 80. The type then
        // becomes Composite, so a further script doesn't move it again.
        info = parts[0].info;
        if (info.characterType == Bar)
            info.baseline += info.midlineShift * 0.5f;
        info.characterType = Composite;
        return finish(type, info);
    }

    /// Whether part 0 is the bar of a fraction with one side only.
    bool isOnBar() const { return label(0).firstChar() == '-'; }
    // A bar gives no useful height for the text beside it, so the one side of the fraction
    // supplies the metrics instead. Part 0 must be converted before, since its label decides.
    NodeInfo infoOfLimited() const {
        NodeInfo info = parts[isOnBar() ? 1 : 0].info;
        info.baselineWeight = 1;
        info.characterType = Composite;
        return info;
    }

private:
    engineapi::Object child(int part) const {
        return {node.engine,
                call<&engineapi::MathRuleNodeInterface::child>(node.engine, node.node, part)};
    }

    struct Part {
        Segment segment;
        NodeInfo info;
    };

    const Source& node;
    Segment& segment;
    Candidate candidate;
    Part parts[3];
};

bool TRVSEEquationParser::parseEquationToSegment(_kxReference* engine, _kxReference* node,
                                                 Segment& segment,
                                                 const nivu::List<InkItemExtended>& items,
                                                 NodeInfo& info) {
    // Returns before the count goes up. Every path behind the increment reaches the decrement, so
    // the count is back to its old value after the call.
    if (level >= mostLevels)
        return false;
    ++level;
    const Source source = {engine, node, items};
    bool isConverted = false;
    switch (kxGetType(engine, node)) {
        case engineapi::type::mathChoiceNode:
            isConverted = parseNonTerminalNode(source, segment, info);
            break;
        case engineapi::type::mathRuleNode:
            isConverted = parseRuleNode(source, segment, info);
            break;
        case engineapi::type::mathTerminalNode:
            isConverted = parseTerminalNode(source, segment, info);
            break;
        default:
            break;
    }
    --level;
    return isConverted;
}

bool TRVSEEquationParser::parseNonTerminalNode(const Source& node, Segment& segment,
                                               NodeInfo& info) {
    using Choice = engineapi::MathChoiceNodeInterface;
    const int32_t selected = call<&Choice::selectedAlternative>(node.engine, node.node);
    if (selected == -1)
        return false;
    const engineapi::Object alternative(
        node.engine, call<&Choice::alternative>(node.engine, node.node, selected));
    return node.with(alternative).parse(segment, info);
}

bool TRVSEEquationParser::parseRuleNode(const Source& node, Segment& segment, NodeInfo& info) {
    using Rule = engineapi::MathRuleNodeInterface;
    static constexpr struct {
        std::string_view name;
        int partCount;
        ParseRule* parse;
    } rules[] = {
        {"identity", 1, parseIdentityRule},
        {"horizontal pair", 2, parseHorizontalPairRule},
        {"fence", 3, parseFenceRule},
        {"fraction", 3, parseFractionRule},
        {"sqrt", 2, parseSqrtRule},
        {"superscript", 2, parseSuperscriptRule},
        {"subscript", 2, parseSubscriptRule},
        {"subsuperscript", 3, parseSubSuperscriptRule},
        {"underscript", 2, parseUnderscriptRule},
        {"overscript", 2, parseOverscriptRule},
        {"underoverscript", 3, parseUnderOverscriptRule},
        {"presuperscript", 2, parsePresuperscriptRule},
    };
    const auto name = readShortText(node.engine, [&](_kxReference* charset, _kxString* text) {
        return call<&Rule::name>(node.engine, node.node, charset, text);
    });
    if (!name)
        return false;
    // The first row that begins with the engine's name decides, and no later one is tried. So the
    // order of the rows matters for shared beginnings: "sub" goes to subscript, not to
    // subsuperscript.
    for (const auto& rule : rules) {
        if (!rule.name.starts_with(name->c_str()))  // the engine may shorten names
            continue;
        Construct construct(node, segment);
        // The count is checked before the rule function runs, because that reads its parts by
        // fixed indexes.
        return call<&Rule::childCount>(node.engine, node.node) == rule.partCount &&
               rule.parse(construct, info);
    }
    return false;
}

bool TRVSEEquationParser::parseTerminalNode(const Source& node, Segment& segment, NodeInfo& info) {
    using Terminal = engineapi::MathTerminalNodeInterface;
    const int32_t selected = call<&Terminal::selectedCandidate>(node.engine, node.node);
    const auto label = readShortText(node.engine, [&](_kxReference* charset, _kxString* text) {
        return call<&Terminal::label>(node.engine, node.node, selected, charset, text);
    });
    if (!label)
        return false;
    const int count =
        std::min(call<&Terminal::itemCount>(node.engine, node.node), node.items.size());
    for (int i = 0; i < count; ++i) {
        // Starts as -1, so an entry that the call leaves unfilled is skipped below and not taken
        // for item 0.
        _kxMathItem item = {-1};
        call<&Terminal::item>(node.engine, node.node, i, &item);
        if (item.item < 0 || item.item >= node.items.size())
            continue;
        const InkItemExtended& sent = node.items[item.item];
        // An item that was made from other strokes brings those into the segment; one without
        // sources brings itself.
        for (const InkItem& source : sent.sources.isEmpty() ? nivu::List{sent.item} : sent.sources)
            segment.append(InkRange(source));
    }
    Candidate symbol;
    symbol.setType(Candidate::Terminal);
    symbol.setLabel(*label);
    segment.append(symbol);
    segment.selectLastCandidate();
    info = infoOf(*label, segment.inkRange().boundingRect());
    segment.setBaseline(info.baseline);
    segment.setMidlineShift(info.midlineShift);
    return true;
}

bool TRVSEEquationParser::parseIdentityRule(Construct& construct, NodeInfo& info) {
    return construct.become(0, info);
}

bool TRVSEEquationParser::parseHorizontalPairRule(Construct& pair, NodeInfo& info) {
    if (!pair.add({0, 1}))
        return false;
    const std::array parts = {pair.info(0), pair.info(1)};
    // Adding up the weights lets each symbol of a chain count alike. With weights of 1 and no
    // FullHeight part, midline shifts 10 and 20 give 15 with weight 2, and a third symbol with 30
    // gives (30 + 30) / 3 = 20.
    info = {.baseline = metricOfPair(parts, baselineMetric, Composite),
            .midlineShift = metricOfPair(parts, midlineMetric, FullHeight),
            .midlineWeight = weightOf(parts, midlineMetric),
            .baselineWeight = weightOf(parts, baselineMetric),
            .characterType = Composite};
    return pair.finish(Candidate::HorizontalPair, info);
}

bool TRVSEEquationParser::parseFenceRule(Construct& fence, NodeInfo& info) {
    // Part 0 is the content and supplies the metrics, but it is appended between the two signs to
    // keep the reading order.
    if (!fence.add({1, 0, 2}))
        return false;
    info = fence.info(0);
    info.characterType = Plain;
    return fence.finish(Candidate::Fence, info);
}

bool TRVSEEquationParser::parseFractionRule(Construct& fraction, NodeInfo& info) {
    if (!fraction.add({1, 0, 2}))
        return false;
    const std::array parts = {fraction.info(1), fraction.info(2)};
    const float midlineShift = meanOf(parts, midlineMetric);
    // The middle is that of all the ink, so the three parts must be in the segment by now. With
    // middle 50 and shifts 10 and 14 of equal weight, the shift is 12 and the baseline 62.
    info = {.baseline = fraction.middle() + midlineShift,
            .midlineShift = midlineShift,
            .midlineWeight = weightOf(parts, midlineMetric),
            .characterType = Bar};
    return fraction.finish(Candidate::Fraction, info);
}

bool TRVSEEquationParser::parseSqrtRule(Construct& root, NodeInfo& info) {
    if (!root.add({0, 1}))
        return false;
    info = root.info(1);
    info.characterType = Composite;
    return root.finish(Candidate::Sqrt, info);
}

bool TRVSEEquationParser::parseSuperscriptRule(Construct& power, NodeInfo& info) {
    // If the base or the exponent can't be read, the rule fails, but the ink of the base is in the
    // segment all the same.
    return power.add({0, 1}, true) && power.finishLikeBase(Candidate::Superscript, info);
}

bool TRVSEEquationParser::parseSubscriptRule(Construct& indexed, NodeInfo& info) {
    return indexed.add({0, 1}, true) && indexed.finishLikeBase(Candidate::Subscript, info);
}

bool TRVSEEquationParser::parseSubSuperscriptRule(Construct& scripted, NodeInfo& info) {
    return scripted.add({0, 1, 2}, true) &&
           scripted.finishLikeBase(Candidate::SubSuperscript, info);
}

bool TRVSEEquationParser::parseUnderscriptRule(Construct& limited, NodeInfo& info) {
    if (!limited.add({0, 1}))
        return false;
    info = limited.infoOfLimited();
    return limited.finish(limited.isOnBar() ? Candidate::BarUnderscript : Candidate::Underscript,
                          info);
}

bool TRVSEEquationParser::parseOverscriptRule(Construct& limited, NodeInfo& info) {
    // Both parts are converted before one is appended, because the label of part 0 decides the
    // order. A failure therefore adds no ink, unlike in add().
    if (!limited.convert(0) || !limited.convert(1))
        return false;
    const bool isOnBar = limited.isOnBar();  // a fraction then, which begins with its numerator
    limited.append(isOnBar ? 1 : 0);
    limited.append(isOnBar ? 0 : 1);
    info = limited.infoOfLimited();
    return limited.finish(isOnBar ? Candidate::BarOverscript : Candidate::Overscript, info);
}

bool TRVSEEquationParser::parseUnderOverscriptRule(Construct& limited, NodeInfo& info) {
    if (!limited.add({0, 1, 2}))
        return false;
    const nivu::Rect sign = limited.at(0).inkRange().boundingRect();
    // Limits that reach into the height of an integral sign count as scripts beside it. For a sign
    // from y 100 to 180, a lower limit centred at 170 and an upper one at 110 make a
    // SubSuperscript; at 195 and 85 they make an UnderOverscript.
    const bool hasLimitsBeside =
        QUPRAUtil::isIntegral(limited.label(0)) &&
        limited.at(1).inkRange().barycenter().y() < sign.getY() + sign.getHeight() &&
        limited.at(2).inkRange().barycenter().y() > sign.getY();
    if (hasLimitsBeside)
        return limited.finishLikeBase(Candidate::SubSuperscript, info);
    const std::array parts = {limited.info(0), limited.info(1), limited.info(2)};
    const float midlineShift = meanOf(parts, midlineMetric);
    // Half a shift below the middle, where a fraction takes a whole one: middle 50 and shift 20
    // give 60.
    info = {.baseline = limited.middle() + midlineShift * 0.5f,
            .midlineShift = midlineShift,
            .midlineWeight = weightOf(parts, midlineMetric),
            .characterType = Composite};
    return limited.finish(Candidate::UnderOverscript, info);
}

bool TRVSEEquationParser::parsePresuperscriptRule(Construct& indexed, NodeInfo& info) {
    // Part 0 is the base here too, although the script stands before it. Its ink is not kept when
    // it can't be read.
    return indexed.add({0, 1}) && indexed.finishLikeBase(Candidate::Presuperscript, info);
}

}  // namespace kx
