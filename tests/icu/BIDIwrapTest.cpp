#include <gtest/gtest.h>

#include "icu/BIDIwrap.h"

namespace vnx::ICU {
namespace {

TEST(BIDIwrap, TurnsHebrewRoundButNotLatin) {
    EXPECT_EQ(TransformInverseBidi(u""), UString());
    EXPECT_EQ(TransformInverseBidi(u"plain"), UString(u"plain"));
    EXPECT_EQ(TransformInverseBidi(u"\u05D3\u05D2 and \u05D1\u05D0"), UString(u"\u05D0\u05D1 and \u05D2\u05D3"));
}

}  // namespace
}  // namespace vnx::ICU
