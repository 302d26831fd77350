/*
 * Builds a calculation's tree in place: each token becomes a node in a flat list, and one pass per
 * precedence then lets the nodes of that rank rearrange the list through `parseAt`, until its
 * first entry is taken as the root. Relations within scripts get their later rank before the first
 * pass, and missing operators are put in just before the multiplication pass, when whatever ranks
 * lower has had its turn. A refused list stops the passes, and no tree comes out. For text, the
 * same path can go on to solving and writing back.
 */
#include "solver/parser.h"

#include <utility>

#include "solver/nodelist.h"
#include "solver/nodes.h"
#include "solver/tokenizer.h"

namespace kx::solver {

namespace {

using std::make_unique;
using Options = nivu::Flags<Parser::Option>;

NodePtr unknownNode(const Tokenizer& token) {
    auto unknown = make_unique<NodeUnknown>();
    unknown->name = token.currentSymbol;
    return unknown;
}

// The separators decide about `decimal`, not the value: "2.0" counts as decimal although it is
// whole. An invalid number still gets a node, which carries the error into the tree.
NodePtr numberNode(const Tokenizer& token) {
    auto number = make_unique<NodeNumber>(token.number);
    if (token.invalidNumber)
        number->error = InvalidInput;
    else
        number->decimal = token.separatorCount > 0;
    return number;
}

// These strokes belong to one side only, so they are kept apart from `strokes`, which
// `parseExpression` sets to the same items afterwards.
NodePtr opened(std::unique_ptr<NodeFence> fence, const Tokenizer& token) {
    fence->hasOpening = true;
    fence->openingStrokes = token.items;
    return fence;
}

NodePtr closed(std::unique_ptr<NodeFence> fence, const Tokenizer& token) {
    fence->hasClosing = true;
    fence->closingStrokes = token.items;
    return fence;
}

// Both signs of a pair give the same type, so `opened` or `closed` has to add which side it is.
// Whatever is neither square nor brace counts as round.
std::unique_ptr<NodeFence> fenceNode(const nivu::String& symbol) {
    if (symbol == "[" || symbol == "]")
        return make_unique<NodeFence>(Node::SquareFence);
    return make_unique<NodeFence>(symbol == "{" || symbol == "}" ? Node::BraceFence
                                                                 : Node::RoundFence);
}

/// Null for a kind that no node stands for.
NodePtr nodeOfToken(ETokenKind kind, const Tokenizer& token, Options options) {
    const nivu::String& text = token.currentSymbol;
    switch (kind) {
        case TokenUnknown:
            return unknownNode(token);
        case TokenNumber:
            return numberNode(token);
        case TokenMinus:
            // Plus and minus both start out as signs, because a single token doesn't tell whether
            // an operand stands on its left.
            return make_unique<NodeAdditionSubtraction>(Node::UnaryMinus);
        case TokenPlus:
            return make_unique<NodeAdditionSubtraction>(Node::UnaryPlus);
        case TokenOpeningFence:
            return opened(fenceNode(text), token);
        case TokenClosingFence:
            return closed(fenceNode(text), token);
        // A bar looks the same on both sides, so each one starts as an opening bar, wherever it
        // stands.
        case TokenBar:
            return opened(
                make_unique<NodeAbsoluteValue>(text == "∥" ? Node::DoubleBars : Node::Bars), token);
        case TokenFractionSlash:
            return make_unique<NodeFraction>();
        case TokenDivisionSign:
        case TokenSlash:
            return make_unique<NodeDivision>(kind == TokenSlash);
        // Without the option an asterisk is mere text; with it, the case falls through to "×".
        case TokenAsterisk:
            if (!options.has(Parser::AsteriskMultiplication))
                return make_unique<NodeMessage>(text);
            [[fallthrough]];
        case TokenMultiplicationSign:
            return make_unique<NodeMultiplication>();
        case TokenSuperscript:
            return make_unique<NodeSubSuperscript>(Node::Superscript);
        case TokenSubscript:
            return make_unique<NodeSubSuperscript>(Node::Subscript);
        case TokenPreSuperscript:
            return make_unique<NodePreSubSuperscript>(Node::PreSuperscript);
        case TokenPreSubscript:
            return make_unique<NodePreSubSuperscript>(Node::PreSubscript);
        case TokenOverscript:
            return make_unique<NodeUnderOverscript>(Node::Overscript);
        case TokenUnderscript:
            return make_unique<NodeUnderOverscript>(Node::Underscript);
        case TokenSquareRoot:
            return make_unique<NodeFunction>(nivu::Char::squareRoot);
        case TokenFunction:
            return make_unique<NodeFunction>(text);
        case TokenEquality:
        case TokenRelation:
            return make_unique<NodeEquality>(text);
        case TokenFactorial:
            return make_unique<NodeFactorial>();
        case TokenPercent:
            return make_unique<NodePercentage>();
        case TokenMessage:
            return make_unique<NodeMessage>(text);
        default:
            return nullptr;
    }
}

/// A relation within a script, as in "^[n=1]", waits until the script's brackets have closed
/// around it, and so does not split the whole calculation.
void deferRelationsInScripts(NodeList& nodes) {
    // In "^[n=1]" the mark sets `inScript`, "[" raises the depth to 1, "=" gets the later
    // precedence, and "]" brings the depth back to 0, which ends the script.
    bool inScript = false;
    int depth = 0;
    for (int i = 0; i < nodes.size(); ++i) {
        Node& node = nodes[i];
        if (!inScript) {
            inScript = node.isScript();
            continue;
        }
        if (node.type == Node::SquareFence)
            depth += static_cast<NodeFence&>(node).hasOpening ? 1 : -1;
        else if (node.isRelation())
            node.precedence = PrecedenceScriptRelation;
        // Without a bracket the depth is still 0, so the script ends after one node, as after the
        // 2 in "^2".
        inScript = depth != 0;
    }
}

/// Turns superscripts into powers, and puts an operator between operands that stand side by side.
void insertImplicitMultiplications(NodeList& nodes) {
    const Node* previous = nullptr;
    for (int i = 0; i < nodes.size(); ++i) {
        if (NodePtr replacement = nodes[i].transtyped()) {
            nodes.take(i);
            nodes.insert(i, std::move(replacement));
        }
        const Node& node = nodes[i];
        // The passes run upward through the precedences, so at this point a lower rank than
        // multiplication marks an operand. Two such neighbours have no operator between them.
        if (previous && previous->precedence < PrecedenceMultiplication &&
            node.precedence < PrecedenceMultiplication) {
            // The new node takes index i and the operand moves up by one, so `i` moves too: with
            // operands at 0 and 1, the operator lands at 1 and the loop goes on at 3. `node` is
            // used after the insertion, so the list must not move its nodes in memory.
            if (previous->bansImplicitMultiplication() || node.bansImplicitMultiplication())
                nodes.insert(i++, make_unique<NodeGroup>());
            else
                nodes.insert(i++, make_unique<NodeMultiplication>());
        }
        previous = &node;
    }
}

// Prefixes are taken from the right, so that of several in a row the innermost is parsed first and
// is ready as the operand of the one before it. The start values lie one step outside the list, as
// each search begins beside the last index.
void runPass(ENodePrecedence pass, NodeList& nodes) {
    const bool fromRight = pass == PrecedencePrefix;
    int index = fromRight ? nodes.size() : -1;
    while (!nodes.isRefused()) {
        index = fromRight ? Parser::indexOfPrevNodeWithPrecedence(pass, index - 1, nodes)
                          : Parser::indexOfNextNodeWithPrecedence(pass, index + 1, nodes);
        if (index < 0)
            return;
        // Afterwards `index` must point to the parsed node, since both the height and the next
        // search depend on it.
        nodes[index].parseAt(index, nodes);
        // Testing after each node ends the loop as soon as the tree is too high, not just after
        // the pass.
        if (nodes[index].height() > NodeList::maxDepth)
            nodes.refuse();
    }
}

InputSequence symbolsOf(const nivu::String& text, bool asWritten) {
    InputSequence sequence;
    sequence.reserve(text.byteCount());
    for (const nivu::Char character : text.characters()) {
        nivu::List<int> items;
        // The item is the character's position in the whole text, brackets included: in "[2]" the
        // 2 gets item 1.
        if (asWritten && character != '[' && character != ']')
            items.append(sequence.size());
        sequence.append({character, std::move(items)});
    }
    return sequence;
}

}  // namespace

int Parser::currentUnit = Value::Radians;
int Parser::precisionValue = 10;
bool Parser::isRounded = false;

NodePtr Parser::parseExpression(const InputSequence& sequence, Options options) {
    Tokenizer tokenizer(sequence, options);
    NodeList nodes;
    // The tokenizer's fields describe the latest token only, so the node has to be built and given
    // its strokes before the next call.
    for (ETokenKind kind; (kind = tokenizer.nextToken()) != TokenEnd;) {
        NodePtr node = nodeOfToken(kind, tokenizer, options);
        if (!node)
            return nullptr;
        node->strokes = tokenizer.items;
        nodes.append(std::move(node));
    }
    if (options.has(AppendConditionalEquality))
        nodes.append(make_unique<NodeConditionalEquality>());
    // This must come before `parse`, whose first pass already handles the relations.
    if (!options.has(KeepRelationPrecedence))
        deferRelationsInScripts(nodes);
    return parse(nodes);
}

NodePtr Parser::parseExpression(const nivu::String& text, Options options) {
    return parseExpression(symbolsOf(text, false), options);
}

nivu::String Parser::solverParsing(const nivu::String& text, Options options, WriteMode mode) {
    nivu::String result;
    const NodePtr root = parseExpression(symbolsOf(text, true), options);
    if (!root)
        return result;
    root->solveExpression();
    // An incomplete calculation is still written in LaTeX; the other modes write every tree,
    // solved or not.
    if (mode == WriteModeLatex && !root->isSolved() && root->error != IncompleteInput)
        return result;
    root->writeWholeTextRepr(result, mode);
    if (mode != WriteModeLatex)
        result.replace("×", "*").replace("÷", "/").replace("∕", "/");
    return result;
}

nivu::String Parser::toASCII(const nivu::String& text, const nivu::String& format) {
    static constexpr std::pair<const char*, const char*> names[] = {
        {"…", "..."}, {"Π", "PI"}, {"π", "pi"}, {"φ", "varphi"}, {"ϕ", "phi"},
        {"√", "V"},   {"⁄", "/"},  {"÷", "\\"}, {"×", "x"},      {"∥", "||"}};
    nivu::String result = text;
    // The names are plain ASCII and the characters are not, so no replacement touches an earlier
    // name. With the format "{%1}", "2π" becomes "2{pi}".
    for (const auto& [character, name] : names)
        result.replace(character, format.arg(name));
    return result;
}

NodePtr Parser::parse(NodeList& nodes) {
    // The numeric order of `ENodePrecedence` is the order of the passes; moving an entry there
    // changes how calculations are read.
    for (int pass = PrecedenceRelation; pass <= PrecedenceSum && !nodes.isRefused(); ++pass) {
        if (pass == PrecedenceMultiplication)
            insertImplicitMultiplications(nodes);
        runPass(ENodePrecedence(pass), nodes);
    }
    if (nodes.isRefused() || nodes.isEmpty())
        return nullptr;
    NodePtr root = nodes.take(0);
    root->initBracketing(false);
    return root;
}

// The position itself is tested too. It must not be negative, but at or past the end the search
// finds nothing.
int Parser::indexOfNextNodeWithPrecedence(ENodePrecedence precedence, int position,
                                          const NodeList& nodes) {
    for (const int end = nodes.size(); position < end; ++position)
        if (nodes[position].precedence == precedence)
            return position;
    return -1;
}

// Here -1 is a valid start that finds nothing, which `runPass` relies on for an empty list and
// after index 0.
int Parser::indexOfPrevNodeWithPrecedence(ENodePrecedence precedence, int position,
                                          const NodeList& nodes) {
    for (; position >= 0; --position)
        if (nodes[position].precedence == precedence)
            return position;
    return -1;
}

}  // namespace kx::solver
