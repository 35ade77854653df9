/*
 * Checks that text in the order in which it is painted, left to right, comes back in the order in
 * which it is read. Hebrew is turned round, while Latin words and numbers inside it keep their own
 * direction.
 */
#include <gtest/gtest.h>

#include "icu/BIDIwrap.h"

namespace vnx::ICU {
namespace {

TEST(BIDIwrap, TurnsHebrewRoundButNotLatin) {
    EXPECT_EQ(TransformInverseBidi(u""), UString());
    EXPECT_EQ(TransformInverseBidi(u"plain"), UString(u"plain"));
    EXPECT_EQ(TransformInverseBidi(u"\u05D3\u05D2 and \u05D1\u05D0"), UString(u"\u05D0\u05D1 and \u05D2\u05D3"));
}

// In the last case the Hebrew letters change places and (5) stays whole. The group in square
// brackets is turned inside out, yet it still opens with [ and closes with ], because brackets are
// mirrored along with the text.
TEST(BIDIwrap, BracketsMeanTheOtherOneInHebrew) {
    const struct {
        std::u16string_view painted, read;
    } cases[] = {
        {u"(\u05D1) \u05D0",                  u"\u05D0 (\u05D1)"                 },
        {u"(low) \u05D0",                     u"\u05D0 (low)"                    },
        {u"\"high (low)\" \u05D0",            u"\u05D0 \"high (low)\""           },
        {u"\u05D2 (5) [\u05D1 (low)] \u05D0", u"\u05D0 [(low) \u05D1] (5) \u05D2"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(TransformInverseBidi(UString(c.painted), true), UString(c.read))
            << UString(c.painted).ConvertToUtf8();
}

}  // namespace
}  // namespace vnx::ICU
