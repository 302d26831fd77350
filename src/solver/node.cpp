// The structure of the tree.
#include "solver/node.h"

#include <algorithm>
#include <utility>

#include "solver/nodes.h"

namespace kx::solver {

// The empty slot comes first, so that `replaceChildAt` alone sets the father, the place and the
// height.
void Node::appendChild(NodePtr node) {
    children.emplace_back();
    replaceChildAt(childCount() - 1, std::move(node));
}

NodePtr Node::takeChildAt(int index) {
    if (index < 0 || index >= childCount())
        return nullptr;
    NodePtr taken = std::move(children[index]);
    children.erase(children.begin() + index);
    // Later children have moved down by one, and `place()` must follow. The height is not lowered,
    // which is why it is only an upper bound.
    for (int later = index; later < childCount(); ++later)
        child(later).placeInFather = later;
    taken->father = nullptr;
    return taken;
}

Node& Node::takeFatherOf(Node& node, NodePtr wrapper) {
    Node& placed = *wrapper;
    // The exchange returns the node's ownership, so the node is never without an owner. It goes
    // behind any children that the wrapper already has.
    placed.appendChild(node.father->replaceChildAt(node.placeInFather, std::move(wrapper)));
    return placed;
}

void Node::mergeAndDeleteNode(NodePtr other, bool appendStrokes) {
    for (NodePtr& node : other->children)
        appendChild(std::move(node));
    // Own strokes {1, 2} and the other's {3} give {1, 2, 3} when appending. Otherwise the swap
    // comes first, and the result is {3, 1, 2}.
    if (!appendStrokes)
        std::swap(strokes, other->strokes);
    strokes.extend(other->strokes);
}

void Node::completeTree() {
    // The existing children go first, so the placeholders added below are not visited.
    for (const NodePtr& node : children)
        node->completeTree();
    while (!isNodeComplete())
        appendChild(std::make_unique<NodeUnknown>());
}

bool Node::isSubTreeComplete() const {
    return isNodeComplete() && std::ranges::all_of(children, &Node::isSubTreeComplete);
}

Node* Node::findLastIncompleteNode(Node* node) {
    if (!node->isNodeComplete())
        return node;
    for (const NodePtr& operand : children)
        if (!operand->isSubTreeComplete())
            return operand->findLastIncompleteNode(operand.get());
    return node;
}

void Node::setErrorFromChildren() {
    for (const NodePtr& node : children)
        raiseError(node->error);
}

void Node::setErrorToChildren() {
    for (int i = 0; i < childCount(); ++i) {
        Node& node = child(i);
        // A child that has this code already would do the same again, at every level below it.
        if (node.error == error || (node.error != Unsolved && node.error != IncompleteInput))
            continue;
        node.error = error;
        node.solveExpression();
    }
}

void Node::resetSubtreeToUnsolvedState() {
    // Clearing the error is enough to have the subtree computed afresh, since `solveExpression`
    // chooses its work by it.
    error = Unsolved;
    for (const NodePtr& node : children)
        node->resetSubtreeToUnsolvedState();
}

NodePtr Node::replaceChildAt(int index, NodePtr node) {
    node->father = this;
    node->placeInFather = index;
    // Only ever raised: a child with 2 levels below it makes this at least 3, even if it replaces
    // a deeper one.
    levelsBelow = std::max(levelsBelow, node->levelsBelow + 1);
    NodePtr replaced = std::exchange(children[index], std::move(node));
    if (replaced)
        replaced->father = nullptr;
    return replaced;
}

NodeEquality::NodeEquality(const nivu::String& relation)
    : Node(relation == "=" || relation == "≈" || relation == "≃" ? Equality : Relation,
           PrecedenceRelation, 2, unlimited),
      relation(relation) {}

void NodeFence::resetStrokes() {
    strokes = openingStrokes;
    strokes.extend(closingStrokes);
}

}  // namespace kx::solver
