#include <gtest/gtest.h>

#include "Common/Exception.h"
#include "DLA/StepBudget.h"

namespace vnx::DLA {
namespace {

TEST(StepBudget, EndsWorkOfItsPageOnly) {
    StepBudget::Spend(1000);  // nobody counts
    const StepBudget page(10);
    StepBudget::Spend(6);
    {
        const StepBudget other(100);
        StepBudget::Spend(50);
    }
    StepBudget::Spend(4);
    EXPECT_THROW(StepBudget::Spend(1), Common::Exception);
}

}  // namespace
}  // namespace vnx::DLA
