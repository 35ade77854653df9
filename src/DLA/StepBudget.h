#pragma once

#include <cstddef>
#include <cstdint>

namespace vnx::DLA {

/// Ends the analysis of a page that was made to take hours. While it lives, whatever looks at many boxes of the page
/// again and again tells how many, in the same thread.
class StepBudget {
public:
    explicit StepBudget(uint64_t steps);
    StepBudget(const StepBudget&) = delete;
    StepBudget& operator=(const StepBudget&) = delete;
    ~StepBudget();

    /// Throws when they are used up.
    static void Spend(size_t steps);

private:
    uint64_t m_left;
    StepBudget* const mp_outer;
};

}  // namespace vnx::DLA
