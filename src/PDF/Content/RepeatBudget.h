#pragma once

#include <atomic>
#include <cstdint>
#include <unordered_map>

#include "Common/Export.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

/// Bounds the work that one reading does in forms, patterns, masks and glyphs that it has entered before. Forty forms
/// that each draw the next twice are a few kilobytes and would take days; a map that places its symbols a million times
/// pays for that with its size. What is read for the first time is free. A step is about a tenth of a microsecond.
class RepeatBudget {
public:
    /// A setting: the steps that even the smallest file gets. A host may change it at any time.
    VNX_API static inline std::atomic<uint64_t> least_steps = 1 << 26;

    void Reset();

    /// Notes a page or a stream that is about to be read; true when it is not the first time.
    bool IsRepeat(const SDF::Obj& content);
    void EnterRepeat();
    void LeaveRepeat() { --m_open_repeats; }

    /// Counts once for each repeat that is open: it is their nesting that makes work explode.
    void Spend(uint64_t steps) { m_spent += steps * m_open_repeats; }
    bool IsCounting() const { return m_open_repeats > 0; }
    /// From then on repeated content reads as empty.
    bool IsUsedUp() const { return m_spent > m_allowed; }

private:
    bool Admit(const SDF::Obj& content);

    std::unordered_map<const SDF::Obj*, uint64_t> m_seen;  ///< with the steps that opening it again takes
    uint64_t m_open_repeats = 0, m_spent = 0, m_allowed = 0;
};

}  // namespace vnx::PDF
