/*
 * Checks that Arabic letters turn into their joined presentation forms and back without loss, by
 * running each case in both directions.
 */
#include <gtest/gtest.h>

#include "icu/ArabicLetters.h"

namespace vnx::ICU {
namespace {

TEST(ArabicLetters, AreJoinedAndSeparated) {
    const struct {
        const char* what;
        UString separate, joined;
    } cases[] = {
        {"none",             u"plain (1)",                u"plain (1)"               },
        {"a ligature",       u"\u0633\u0644\u0627\u0645", u"\uFEB3\uFEFC\uFEE1"      },
        {"with vowel signs", u"\u0628\u064E\u062D\u0651", u"\uFE91\u064E\uFEA2\u0651"},
        {"a Persian letter", u"\u067E\u0627",             u"\uFB58\uFE8E"            },
    };
    for (const auto& c : cases) {
        EXPECT_EQ(JoinLetters(c.separate), c.joined) << c.what;
        EXPECT_EQ(SeparateLetters(c.joined), c.separate) << c.what;
    }
}

}  // namespace
}  // namespace vnx::ICU
