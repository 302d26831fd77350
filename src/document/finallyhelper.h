#pragma once

#include <memory>
#include <vector>

#include "hwr/enginecalls.h"

namespace nivu {

/// Something to be done when a scope ends.
class FinallyHelperAction {
public:
    virtual ~FinallyHelperAction() = default;
    virtual void doExec() = 0;

    bool executed = false;
};

/// Gives one reference back; the engine's last error stays what it was.
class ReleaseObjectAction : public FinallyHelperAction {
public:
    ReleaseObjectAction(_kxReference* engine, _kxReference* object)
        : engine(engine), object(object) {}

    void doExec() override { engineapi::Object(engine, object).reset(); }

private:
    _kxReference* engine;
    _kxReference* object;
};

/// Gives engine objects back on every way out of a scope, the last one first.
class FinallyHelper {
public:
    FinallyHelper() = default;
    FinallyHelper(const FinallyHelper&) = delete;
    FinallyHelper& operator=(const FinallyHelper&) = delete;

    ~FinallyHelper() {
        try {
            for (; !actions.empty(); actions.pop_back()) {
                FinallyHelperAction& action = *actions.back();
                if (!action.executed)
                    action.doExec();
                action.executed = true;
            }
        } catch (...) {
        }
    }

    /// Takes over one reference, which stays usable until the scope ends. The object may be null.
    void release(_kxReference* engine, _kxReference* object) {
        actions.push_back(std::make_unique<ReleaseObjectAction>(engine, object));
    }

private:
    std::vector<std::unique_ptr<FinallyHelperAction>> actions;
};

}  // namespace nivu
