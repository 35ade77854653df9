#include <gtest/gtest.h>

#include "PDF/PageSet.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(PageSet, RangesEnd) {
    EXPECT_EQ(PageSet(0, 4, PageSet::e_odd).GetSortedPages(), (std::vector{1, 3}));
    EXPECT_FAILS(PageSet(0, 4), "Page numbers can't be equal to zero");
    EXPECT_TRUE(PageSet(INT_MAX - 1, INT_MAX).GetSortedPages().empty());
}

}  // namespace
}  // namespace vnx::PDF
