#pragma once

#include <memory>
#include <vector>

#include "PDF/Content/GStateImpl.h"

namespace vnx::PDF {

/// The states that "q" saves and "Q" restores. A state keeps its address while it is on the stack,
/// and is used again afterwards.
class GStateStack {
public:
    size_t Size() const { return m_size; }
    /// The stack must not be empty.
    GStateImpl& Top() const { return *m_states[m_size - 1]; }

    /// Pushes a copy.
    GStateImpl& Push(const GStateImpl& state) {
        if (m_size == m_states.size())
            m_states.push_back(std::make_unique<GStateImpl>(state));
        else
            *m_states[m_size] = state;
        return *m_states[m_size++];
    }

    void Pop() {
        m_states[--m_size]->ReleaseResources();
        if (m_states.size() - m_size > e_max_spares)
            m_states.pop_back();
    }

    /// Leaves a copy of the state, which may be one of its own, as the only one.
    GStateImpl& Reset(const GStateImpl& state) {
        if (m_size == 0)
            return Push(state);
        *m_states[0] = state;
        while (m_size > 1)
            Pop();
        return Top();
    }

    /// Leaves the stack empty.
    void Reset() {
        while (m_size > 0)
            Pop();
    }

private:
    static constexpr size_t e_max_spares = 64;

    std::vector<std::unique_ptr<GStateImpl>> m_states;  // those from m_size on are spare
    size_t m_size = 0;
};

}  // namespace vnx::PDF
