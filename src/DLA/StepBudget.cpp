#include "DLA/StepBudget.h"

#include "Common/Exception.h"

namespace vnx::DLA {
namespace {

thread_local StepBudget* gp_budget = nullptr;

}  // namespace

StepBudget::StepBudget(uint64_t steps) : m_left(steps), mp_outer(gp_budget) { gp_budget = this; }

StepBudget::~StepBudget() { gp_budget = mp_outer; }

void StepBudget::Spend(size_t steps) {
    if (!gp_budget)
        return;
    VNX_CHECK(steps <= gp_budget->m_left, "The page is too intricate: its text stands in plain order");
    gp_budget->m_left -= steps;
}

}  // namespace vnx::DLA
