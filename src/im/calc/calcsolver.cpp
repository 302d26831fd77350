/*
 * Solves a calculation and returns its field with the answer in place. The written tree is walked
 * into a sequence of solver symbols, which is parsed and solved, and buildSegment then lays the
 * solved tree out over the same ink. BuildData links the two sides: nodes name their strokes by
 * item index, and it finds the symbol behind each. Layout also fills its ranges, so the tags can
 * be set only afterwards.
 */
#include "im/calc/calcsolver.h"

#include <algorithm>
#include <mutex>

#include "ink/inkdebug.h"
#include "solver/parser.h"

namespace kx {

namespace {

using solver::Parser;

/// Guards the parser's settings, which belong to the whole process, from parsing to layout.
constinit std::mutex settingsMutex;

void logSymbols(const solver::InputSequence& sequence) {
    if (!nivu::Log::isActive(nivu::Log::Setup))
        return;
    nivu::String text;
    for (const solver::InputSymbol& symbol : sequence)
        text += symbol.text;
    InkDebug(nivu::Log::Setup) << "CalcSolver : solver string is " << text.c_str();
}

/// What is in error. A sum or product that leaves the range has no operand to blame.
InkRange inkInError(const solver::Node& root, const Segment& answer, const InkRange& marked) {
    const bool isOutOfRange = root.error == solver::Overflow || root.error == solver::Underflow;
    return isOutOfRange && marked.isEmpty() ? answer.inkRange() : marked;
}

}  // namespace

CalcSolver::BuildData::BuildData(const InkField& field, const nivu::List<InkItem>& items)
    : segments(field.segments(Candidate::Terminal)),
      symbolOfItem(std::vector<int>(items.vector().size(), -1)),
      baseline(field.topLevelSegment().baseline()),
      midlineShift(field.topLevelSegment().midlineShift()) {
    // Items without a symbol keep -1, and the first symbol to claim an item keeps it. The list
    // must be the one the sequence was made from, or the indexes in the nodes would point at other
    // strokes.
    for (int symbol = 0; symbol < segments.size(); ++symbol)
        for (const int item : itemIndexes(segments[symbol].items(), items))
            if (item != -1 && symbolOfItem[item] == -1)
                symbolOfItem[item] = symbol;
}

InkField CalcSolver::solve(const InkField& field, bool* usesAngleUnit, int precision,
                           const nivu::Char& decimalSeparator, CalcInputMethod::AngleUnit angleUnit,
                           CalcInputMethod::RoundingMode rounding) {
    const Segment written = field.topLevelSegment();
    WalkData walk{{}, written.items(), field.tagRange(InkTag::Transient)};
    written.beautified(0, interpretedStringFunc, &walk);
    logSymbols(walk.sequence);

    const std::lock_guard lock(settingsMutex);
    // Set anew on each call, as an earlier one may have left other values behind.
    Parser::precisionValue = precision;
    Parser::currentUnit =
        angleUnit == CalcInputMethod::Degrees ? solver::Value::Degrees : solver::Value::Radians;
    Parser::isRounded = rounding == CalcInputMethod::Rounded;
    const solver::NodePtr root = Parser::parseExpression(
        walk.sequence, Parser::AppendConditionalEquality | Parser::LenientNumbers);
    // What cannot be parsed comes back unchanged, with its old tags.
    if (!root)
        return field;
    root->solveExpression();
    // Set only to true, so the caller has to initialise it. Null is allowed and skips the search.
    if (usesAngleUnit && std::ranges::any_of(root->children, &solver::Node::usesAngleUnit))
        *usesAngleUnit = true;

    BuildData data(field, walk.items);
    data.precision = precision;
    data.decimalSeparator = decimalSeparator;
    data.roundingMode = rounding;
    const Segment solved = buildSegment(root.get(), &data);

    InkField answer = InkField::fromSegment(solved);
    // A written "?" that was in error before still carries the mark that it got then.
    answer.setTag(InkTag(InkTag::Transient, data.transientRange.united(walk.transientRange)));
    answer.setTag(InkTag(InkTag::Active, data.activeRange));
    answer.setTag(InkTag(InkTag::Error, inkInError(*root, solved, data.errorRange)));
    // The field made from the segment starts afresh, so layout and pending strokes are copied
    // over.
    answer.setInkLayout(field.inkLayout());
    answer.setPendingStrokes(field.pendingStrokes());
    return answer;
}

}  // namespace kx
