#pragma once

#include <vector>

#include "solver/node.h"

namespace kx::solver {

/// The parser's flat list, which owns its nodes until they become operands.
///
/// It is kept as two stacks that meet where it was last changed: a pass that walks along the
/// list and takes operands out of its middle moves each node once.
class NodeList {
public:
    /// How deep trees and lists within lists may be: every walk over them recurses.
    static constexpr int maxDepth = 500;

    int size() const { return static_cast<int>(front.size() + back.size()); }
    bool isEmpty() const { return size() == 0; }
    /// The position must lie within the list.
    Node& operator[](int position) const {
        const auto index = static_cast<std::size_t>(position);
        return index < front.size() ? *front[index] : *back[front.size() + back.size() - 1 - index];
    }
    /// Null outside the list.
    Node* find(int position) const {
        return position >= 0 && position < size() ? &(*this)[position] : nullptr;
    }

    void append(NodePtr node) { insert(size(), std::move(node)); }
    void insert(int position, NodePtr node);
    NodePtr take(int position);
    /// The nodes from `begin` up to but without `end`, as a list one level deeper.
    NodeList takeSubList(int begin, int end);

    /// Gives the calculation up as nested too deeply.
    void refuse() { refused = true; }
    bool isRefused() const { return refused || depth > maxDepth; }

private:
    void splitAt(int position);

    std::vector<NodePtr> front;
    std::vector<NodePtr> back;  ///< the list's last node comes first
    int depth = 0;
    bool refused = false;
};

}  // namespace kx::solver
