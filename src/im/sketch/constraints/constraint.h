#pragma once

#include "im/sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// A handle on a constraint; copies share it, and const ones write through to it too.
class Constraint {
public:
    Constraint() = default;
    /// Takes over an implementation that was just made.
    explicit Constraint(SolverConstraintImpl* implementation) : impl(implementation) {}

    explicit operator bool() const { return impl != nullptr; }
    SolverConstraintImpl* operator->() const { return impl.get(); }
    /// By id.
    bool operator==(const Constraint& other) const { return impl->id == other->id; }

private:
    nivu::SharedPtr<SolverConstraintImpl> impl;
};

}  // namespace kx
