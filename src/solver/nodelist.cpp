/*
 * Keeps the gap between the two stacks at the place of the latest change, so each change works on
 * the top of `front`, and changes close together move few nodes.
 */
#include "solver/nodelist.h"

#include <iterator>

namespace kx::solver {

namespace {

NodePtr pop(std::vector<NodePtr>& stack) {
    NodePtr top = std::move(stack.back());
    stack.pop_back();
    return top;
}

}  // namespace

void NodeList::insert(int position, NodePtr node) {
    splitAt(position);
    front.push_back(std::move(node));
}

NodePtr NodeList::take(int position) {
    splitAt(position + 1);
    return pop(front);
}

NodeList NodeList::takeSubList(int begin, int end) {
    splitAt(end);
    NodeList part;
    part.depth = depth + 1;
    part.front.assign(std::make_move_iterator(front.begin() + begin),
                      std::make_move_iterator(front.end()));
    front.resize(static_cast<std::size_t>(begin));
    if (part.size() > size()) {  // or every level of a deep nesting would keep room for all
        front.shrink_to_fit();
        back.shrink_to_fit();
    }
    return part;
}

// From [a b c] with position 1, c and then b move to `back`, whose top b is then the next node.
// The position must lie between 0 and `size()`.
void NodeList::splitAt(int position) {
    while (std::ssize(front) > position)
        back.push_back(pop(front));
    while (std::ssize(front) < position)
        front.push_back(pop(back));
}

}  // namespace kx::solver
