#include <gtest/gtest.h>

#include "Common/SimpleEnumMapper.h"

namespace vnx {
namespace {

TEST(SimpleEnumMapper, AnswersForWhatItDoesNotKnow) {
    const SimpleEnumMapper mapper = {
        {5, "A"},
        {9, "B"},
        {5, "X"}
    };
    EXPECT_STREQ(mapper.GetName(5), "A");
    EXPECT_EQ(mapper.GetType("X"), 5);
    EXPECT_STREQ(mapper.GetName(6), "Unknown");
    EXPECT_EQ(mapper.GetType("a"), 9);
    EXPECT_THROW(SimpleEnumMapper().GetType("A"), std::logic_error);
}

}  // namespace
}  // namespace vnx
