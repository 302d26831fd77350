// Which neighbours each kind of node takes out of the parser's list as its operands.
#include <optional>
#include <utility>

#include "solver/nodelist.h"
#include "solver/nodes.h"
#include "solver/parser.h"

namespace kx::solver {

namespace {

NodePtr placeholder() {
    return std::make_unique<NodeUnknown>();
}

bool hasType(const Node* node, Node::Type type) {
    return node && node->type == type;
}

/// Whether there is a node, and it takes its operands in a pass before the given one.
bool comesBefore(const Node* node, int pass) {
    return node && node->precedence < pass;
}

/// The left neighbour if it comes before that pass, else a placeholder.
NodePtr takeLeft(int& index, NodeList& nodes, int pass) {
    // Taking the left neighbour moves the node itself one place to the left, and `index` goes with
    // it: in "2 × 3" it falls from 1 to 0, and the right neighbour is still at `index + 1`.
    return comesBefore(nodes.find(index - 1), pass) ? nodes.take(--index) : placeholder();
}

NodePtr takeRight(int index, NodeList& nodes, int pass) {
    return comesBefore(nodes.find(index + 1), pass) ? nodes.take(index + 1) : placeholder();
}

/// In the pass that runs from the right, a right neighbour of the same pass is finished.
NodePtr takePrefixOperand(int index, NodeList& nodes) {
    return takeRight(index, nodes, PrecedencePrefix + 1);
}

/// Takes the nodes from `begin` up to but without `end`, and parses them on their own.
NodePtr takeParsed(NodeList& nodes, int begin, int end) {
    NodeList part = nodes.takeSubList(begin, end);
    NodePtr root = Parser::parse(part);
    // `part` ends with this function, so a refusal in it must pass to the outer list here, or the
    // calculation would go on.
    if (part.isRefused())
        nodes.refuse();
    return root ? std::move(root) : placeholder();
}

NodePtr takeAllBefore(int& index, NodeList& nodes) {
    return takeParsed(nodes, 0, std::exchange(index, 0));
}

NodePtr takeAllAfter(int index, NodeList& nodes) {
    return takeParsed(nodes, index + 1, nodes.size());
}

NodePtr inUnwrittenFence(NodePtr content) {
    auto fence = std::make_unique<NodeFence>();
    fence->appendChild(std::move(content));
    return fence;
}

/// A written operator and an implicit one are never links of one chain.
bool formOneChain(const Node& a, const Node& b) {
    return a.maxChildCount == Node::unlimited && a.type == b.type &&
           a.strokes.isEmpty() == b.strokes.isEmpty();
}

// The pass runs from the right, so the right neighbour has been decided already. After "5" a sign
// is binary, between "×" and a number unary. In "− − 3" the second is binary because a sign stands
// before it, then the first because a binary one follows. A sign alone in its list is binary too,
// which gives the two missing operands that `parseBar` looks for.
bool isBinarySign(int index, const NodeList& nodes) {
    const Node* left = nodes.find(index - 1);
    const Node* right = nodes.find(index + 1);
    if (left && (left->precedence < PrecedencePrefix || left->isUnarySign() ||
                 left->type == Node::Percentage || left->precedence == PrecedenceSum))
        return true;
    return right ? right->precedence == PrecedenceSum : !left;
}

/// Where "√ _ index radicand" begins, given the position of its radicand.
std::optional<int> startOfIndexedRoot(int radicand, const NodeList& nodes) {
    if (hasType(nodes.find(radicand - 3), Node::Root) &&
        hasType(nodes.find(radicand - 2), Node::Subscript) &&
        comesBefore(nodes.find(radicand - 1), PrecedencePrefix))
        return radicand - 3;
    return std::nullopt;
}

/// Where the handwritten power or root begins whose exponent or radicand is at that position.
std::optional<int> startOfPowerOrRoot(int last, const NodeList& nodes) {
    // In "2 ^ 3 !" with the 3 in an unwritten group, the factorial belongs to the whole power:
    // from the 3 at position 2 the walk reaches the base at 0. Without such a group the caller
    // takes only the direct neighbour.
    if (last < 0 || !nodes[last].isUnwrittenGroup())
        return std::nullopt;
    int base = last;
    while (hasType(nodes.find(base - 1), Node::Superscript) &&
           comesBefore(nodes.find(base - 2), PrecedencePrefix))
        base -= 2;
    if (const auto root = startOfIndexedRoot(base, nodes))
        return root;
    const Node* before = nodes.find(base - 1);
    if (base == last || (before && before->isScript()))
        return std::nullopt;
    return base;
}

/// The position of the symbol that closes the one at `index`. `opens` is asked about each symbol
/// of the same kind, in order.
template <class Opens>
std::optional<int> findClosing(int index, NodeList& nodes, Opens opens) {
    // In "( ( ) )" the depth goes 1, 0, −1, and the last symbol is the match. The result is empty
    // both without a match and after a refusal; `isRefused()` tells these apart.
    int depth = 0;
    for (int i = index + 1; i < nodes.size(); ++i) {
        if (nodes[i].type != nodes[index].type)
            continue;
        depth += opens(i) ? 1 : -1;
        if (depth < 0)
            return i;
        if (depth > NodeList::maxDepth) {
            nodes.refuse();
            break;
        }
    }
    return std::nullopt;
}

bool needsLeftOperand(const Node& node) {
    return node.precedence == PrecedenceFactorial || node.precedence >= PrecedenceFraction;
}

bool waitsForRightOperand(const Node& node) {
    return node.precedence >= PrecedencePrefix && node.precedence != PrecedencePercentage;
}

NodePtr asPowers(NodePtr node) {
    NodePtr replacement = node->transtyped();
    return replacement ? std::move(replacement) : std::move(node);
}

}  // namespace

void Node::parseAt(int& index, NodeList& nodes) {
    if (minChildCount < 1)
        return;
    const Node* left = nodes.find(index - 1);
    if (left && formOneChain(*this, *left)) {
        // The chain takes this link, not the link the chain, which would move all its operands.
        Node& chain = nodes[--index];
        if (type == Division)
            static_cast<NodeDivision&>(chain).slash = static_cast<NodeDivision*>(this)->slash;
        // This node passes to the chain here, so from now on only `chain` may be used, and the
        // next operand has moved up to `index + 1`.
        chain.mergeAndDeleteNode(nodes.take(index + 1), true);
        chain.appendChild(takeRight(index, nodes, chain.precedence));
        return;
    }
    // On the left, a node of the same pass is finished and may be taken, on the right not: "1 − 2
    // + 3" becomes "(1 − 2) + 3".
    appendChild(takeLeft(index, nodes, precedence + 1));
    if (minChildCount > 1)
        appendChild(takeRight(index, nodes, precedence));
}

void NodeAdditionSubtraction::parseAt(int& index, NodeList& nodes) {
    if (!isUnarySign())
        return Node::parseAt(index, nodes);
    if (isBinarySign(index, nodes)) {
        // A binary sign takes nothing yet: with its new precedence it waits in the list for the
        // pass of the sums, where the test above sends it to `Node::parseAt`.
        type = adds() ? Plus : Minus;
        precedence = PrecedenceSum;
        return;
    }
    // "−3" is kept as "0 − 3", so the operand is child 1, as `bansImplicitMultiplication` and
    // `NodePercentage::parseAt` expect.
    auto zero = std::make_unique<NodeNumber>(Value(0, Unsolved));
    zero->hidden = true;
    appendChild(std::move(zero));
    appendChild(takePrefixOperand(index, nodes));
}

bool NodeAdditionSubtraction::bansImplicitMultiplication() const {
    return isUnarySign() && childCount() > 1 && child(1).bansImplicitMultiplication();
}

void NodeFactorial::parseAt(int& index, NodeList& nodes) {
    if (childCount() > 0)
        return;
    if (hasType(nodes.find(index - 1), Factorial))
        appendChild(placeholder());
    else if (const auto start = startOfPowerOrRoot(index - 1, nodes))
        appendChild(takeParsed(nodes, *start, std::exchange(index, *start)));
    else
        Node::parseAt(index, nodes);
}

void NodeScript::parseAt(int& index, NodeList& nodes) {
    const auto asScript = [this](NodePtr node) {
        return family.both == UnderOverscript ? NodeUnderOverscript::parseBar(std::move(node))
                                              : std::move(node);
    };
    // A left neighbour of this same pass is still unfinished and gives a placeholder. So the
    // superscript of "sin ^ 2" has no base, by which `NodeFunction::parseAt` knows that it belongs
    // to the name.
    appendChild(takeLeft(index, nodes, PrecedencePrefix));
    NodePtr script = takePrefixOperand(index, nodes);
    const bool isUpper = type == family.upper;
    if (script->type != (isUpper ? family.lower : family.upper))
        return appendChild(asScript(std::move(script)));

    // The other script came first in this pass, and took this one's for its base.
    NodePtr own = asScript(script->takeChildAt(0));
    // Child 0 again, since the script moved up when the base left. In "x _ 1 ^ 2" the superscript
    // holds (1, 2), and this subscript ends with (x, 1, 2): base, lower, upper, whichever was
    // written first.
    NodePtr other = script->takeChildAt(0);
    appendChild(std::move(isUpper ? other : own));
    appendChild(std::move(isUpper ? own : other));
    strokes.extend(script->strokes);
    type = family.both;
}

NodePtr NodeUnderOverscript::parseBar(NodePtr script) {
    const bool isGrouped = script->isUnwrittenGroup() && script->childCount() > 0;
    const Node& minus = isGrouped ? script->child(0) : *script;
    if (minus.type != Minus || minus.childCount() < 2 || !minus.child(0).isPlaceholder() ||
        !minus.child(1).isPlaceholder())
        return script;
    auto bar = std::make_unique<NodeMessage>("-");
    bar->strokes = minus.strokes;
    if (!isGrouped)
        return bar;
    script->takeChildAt(0);
    script->appendChild(std::move(bar));
    return script;
}

void NodePower::parseAt(int& index, NodeList& nodes) {
    appendChild(takeLeft(index, nodes, PrecedencePrefix));
    NodePtr exponent = takePrefixOperand(index, nodes);
    // In "2 ^ 3 ^ 4" the right sign already holds 3 and 4, and joins this node to give the
    // children 2, 3, 4.
    if (formOneChain(*this, *exponent))
        mergeAndDeleteNode(std::move(exponent), false);
    else
        appendChild(std::move(exponent));
}

// Takes operands from the right until the node is complete; a missing one becomes a placeholder.
// One exponent may be set aside on the way and raises the function at the end: "sin ^ 2 x" and
// "sin (x) ^ 2" both become "(sin x) ^ 2", while "sin x ^ 2" keeps x ^ 2 as its argument.
void NodeFunction::parseAt(int& index, NodeList& nodes) {
    NodePtr superscript;  // holds the exponent of the whole function, once there is one
    while (!isNodeComplete()) {
        NodePtr next = takePrefixOperand(index, nodes);
        const bool isOnName = next->isScript() && next->child(0).isPlaceholder();
        const bool mayRaise = !superscript;
        if (isOnName && (next->type == Subscript || (mayRaise && next->type == SubSuperscript))) {
            minChildCount = maxChildCount = 2;
            appendChild(next->takeChildAt(1));
            if (next->type == SubSuperscript)
                superscript = std::move(next);
        } else if (mayRaise && next->type == Superscript && isOnName) {
            superscript = std::move(next);
        } else if (mayRaise && next->type == Superscript && next->child(0).isFence()) {
            appendChild(next->takeChildAt(0));
            superscript = std::move(next);
        } else {
            appendChild(std::move(next));
        }
    }
    if (!superscript)
        return;
    auto raised = std::make_unique<NodeSubSuperscript>(Superscript);
    raised->strokes = superscript->strokes;
    raised->appendChild(nodes.take(index));
    // The exponent is the last child in each case: of (?, 2) for "sin ^ 2", of (?, 3) once the
    // base of "log _ 2 ^ 3" is taken, of (2) once the argument of "sin (x) ^ 2" is.
    raised->appendChild(superscript->takeChildAt(superscript->childCount() - 1));
    nodes.insert(index, std::move(raised));
}

// In "50 + 10 %" `index` goes from 3 to 0: first the 10 is taken, then the sign, then the 50,
// which is stored before the 10.
void NodePercentage::parseAt(int& index, NodeList& nodes) {
    NodePtr value = takeLeft(index, nodes, PrecedencePercentage);
    NodePtr base;
    operation = Multiplication;
    if (value->isUnarySign()) {
        operation = value->type == UnaryPlus ? Plus : Minus;
        operatorStrokes = value->strokes;
        value = value->takeChildAt(1);
    } else {
        if (value->precedence > PrecedenceBar)
            value = inUnwrittenFence(std::move(value));
        const Node* left = nodes.find(index - 1);
        if (hasType(left, Plus) || hasType(left, Minus) || hasType(left, Multiplication)) {
            const NodePtr sign = nodes.take(--index);
            operation = sign->type;
            operatorStrokes = sign->strokes;
            // Only one node is taken for the base: "1 + 50 + 10 %" is read as 1 + (50 + 10 %).
            base = takeLeft(index, nodes, sign->precedence);
        }
    }
    appendChild(base ? std::move(base) : placeholder());
    appendChild(std::move(value));
    const nivu::List<int> percentSign = std::exchange(strokes, operatorStrokes);
    strokes.extend(percentSign);

    // Brackets show that what stands further left is no part of the base.
    if (index > 0 && nodes[index - 1].precedence > PrecedencePercentage)
        nodes.insert(index, inUnwrittenFence(nodes.take(index)));
}

void NodeFence::parseAt(int& index, NodeList& nodes) {
    if (childCount() > 0)
        return;
    // A closing symbol that comes up by itself has no opening before it, so in "2 + 3 ) × 4" the
    // content begins with the list.
    if (!hasOpening)
        return appendChild(takeAllBefore(index, nodes));
    const auto closing = findClosing(
        index, nodes, [&](int i) { return static_cast<const NodeFence&>(nodes[i]).hasOpening; });
    if (closing)
        takeUpTo(*closing, index, nodes);
    else if (!nodes.isRefused())
        appendChild(takeAllAfter(index, nodes));
}

void NodeFence::takeUpTo(int closing, int index, NodeList& nodes) {
    // The closing symbol goes first: it stands behind the content, so the positions before it
    // hold, and `closing` is then the end of the content.
    closingStrokes = nodes.take(closing)->strokes;
    hasClosing = true;
    resetStrokes();
    appendChild(takeParsed(nodes, index + 1, closing));
}

void NodeAbsoluteValue::parseAt(int& index, NodeList& nodes) {
    const Node* left = nodes.find(index - 1);
    barsBefore =
        hasType(left, type) ? static_cast<const NodeAbsoluteValue*>(left)->barsBefore + 1 : 0;
    if (childCount() > 0)
        return;
    bool runOpens = false;  // bars that stand side by side all open, or all close
    // In "| 2 × | x | |" the second bar opens after "×", the third closes after x, and the fourth,
    // next to it, closes too. The depth goes 1, 0, −1, so the fourth matches the first.
    const auto closing = findClosing(index, nodes, [&](int i) {
        if (i == index + 1 || nodes[i - 1].precedence != precedence)
            runOpens = surroundingNodesSuggestsOpeningSign(i, nodes, true);
        return runOpens;
    });
    if (nodes.isRefused())
        return;
    if (closing)
        return takeUpTo(*closing, index, nodes);
    if (surroundingNodesSuggestsOpeningSign(index, nodes, false))
        return appendChild(takeAllAfter(index, nodes));
    // With neither a match nor a place to open, the bar closes what stands before it, and its
    // strokes change sides. Nothing remains on its left, hence the zero for `barsBefore`.
    closingStrokes = std::exchange(openingStrokes, {});
    hasOpening = false;
    hasClosing = true;
    resetStrokes();
    barsBefore = 0;
    appendChild(takeAllBefore(index, nodes));
}

bool NodeAbsoluteValue::surroundingNodesSuggestsOpeningSign(int position, const NodeList& nodes,
                                                            bool lastCloses) const {
    if (nodes.size() < 2)
        return nodes.size() == 1;
    int runStart = position;
    // A bar that the pass has reached knows its run and is jumped over with it; one still ahead
    // holds 0 and counts as a single step.
    while (runStart > 0 && nodes[runStart - 1].precedence == precedence)
        runStart -= 1 + static_cast<const NodeAbsoluteValue&>(nodes[runStart - 1]).barsBefore;
    if (runStart > 0)
        return waitsForRightOperand(nodes[runStart - 1]) &&
               !(lastCloses && runStart == nodes.size() - 1);
    if (nodes.size() == 2 && position == 1)
        return false;
    // At the start of the list a bar opens, unless the next symbol needs something before it, as
    // in "| × 3".
    return !needsLeftOperand(nodes[1]);
}

void NodeEquality::parseAt(int& index, NodeList& nodes) {
    appendChild(takeAllBefore(index, nodes));
    if (nodes.isRefused())
        return;
    NodePtr right = takeAllAfter(index, nodes);
    if (right->precedence != precedence)
        return appendChild(std::move(right));
    if (right->isRelation()) {
        // The right side was parsed on its own and holds the later signs: "1 = 2 < 3" stores "<"
        // here and becomes a `Relation` as a whole. They must be read before the merge gives
        // `right` away.
        const auto& chain = static_cast<const NodeEquality&>(*right);
        laterRelations.append(chain.relation);
        laterRelations.extend(chain.laterRelations);
        if (chain.type == Relation)
            type = Relation;
    }
    mergeAndDeleteNode(std::move(right), true);
}

void NodeConditionalEquality::parseAt(int& index, NodeList& nodes) {
    appendChild(takeAllBefore(index, nodes));
}

NodePtr Node::transtyped() {
    for (int i = 0; i < childCount(); ++i)
        if (NodePtr replacement = child(i).transtyped())
            replaceChildAt(i, std::move(replacement));
    return nullptr;
}

NodePtr NodeSubSuperscript::transtyped() {
    if (type != Superscript || childCount() < 2 || child(0).type == Message)
        return Node::transtyped();
    auto tower = std::make_unique<NodePower>();
    tower->strokes = strokes;
    tower->appendChild(asPowers(takeChildAt(0)));
    // Child 0 again, for the exponent has moved up. With the base 2, an exponent that became the
    // power (3, 4) is merged to (2, 3, 4).
    NodePtr exponent = asPowers(takeChildAt(0));
    // A raised function stays whole: as a level of the tower, "sin² 3" would read "sin 3²".
    if (exponent->type == Power && exponent->child(0).type != NamedFunction)
        tower->mergeAndDeleteNode(std::move(exponent), true);
    else
        tower->appendChild(std::move(exponent));
    return tower;
}

}  // namespace kx::solver
