#pragma once

#include <utility>

namespace vnx::Common {

/// Runs an action when the scope is left, in whichever way. The action must not throw.
template <class Action>
class [[nodiscard]] ScopeExit {
public:
    explicit ScopeExit(Action action) : m_action(std::move(action)) {}
    ~ScopeExit() {
        if (m_is_due)
            m_action();
    }

    ScopeExit(const ScopeExit&) = delete;
    ScopeExit& operator=(const ScopeExit&) = delete;

    /// For an action that undoes: call this once the work has succeeded.
    void Dismiss() { m_is_due = false; }

private:
    Action m_action;
    bool m_is_due = true;
};

/// Runs `work`, and then `end`, also when `work` throws. Unlike a `ScopeExit`'s action, `end` may throw itself.
template <class Work, class End>
void TryFinally(Work&& work, End&& end) {
    try {
        work();
    } catch (...) {
        end();
        throw;
    }
    end();
}

}  // namespace vnx::Common
