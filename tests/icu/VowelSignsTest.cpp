/*
 * Checks that vowel signs typed behind a letter move to where they are painted, in front of it,
 * for several scripts. Text without such signs, or with signs already typed in front, must stay as
 * it is.
 */
#include <gtest/gtest.h>

#include "Common/UString.h"
#include "icu/VowelSigns.h"

namespace vnx::ICU {
namespace {

TEST(VowelSigns, StandWhereTheyAreWritten) {
    const struct {
        const char* what;
        std::u16string_view typed, painted;
    } cases[] = {
        {"none",                    u"abc",                      u"abc"                     },
        {"Hindi",                   u"\u0939\u093F\u0928",       u"\u093F\u0939\u0928"      },
        {"behind a dot",            u"\u091C\u093C\u093F",       u"\u093F\u091C\u093C"      },
        {"of the second letter",    u"\u0938\u094D\u0925\u093F", u"\u0938\u094D\u093F\u0925"},
        {"Tamil, on both sides",    u"\u0B95\u0BCA",             u"\u0BC6\u0B95\u0BBE"      },
        {"Burmese",                 u"\u1000\u103C\u1031",       u"\u1031\u103C\u1000"      },
        {"Thai, which is typed so", u"\u0E40\u0E01",             u"\u0E40\u0E01"            },
        {"without a letter",        u"a \u093F",                 u"a \u093F"                },
    };
    for (const auto& c : cases)
        EXPECT_EQ(UString(PutVowelSignsInFront(c.typed)), UString(c.painted)) << c.what;
    EXPECT_TRUE(IsVowelSign(u'\u093F'));
    EXPECT_FALSE(IsVowelSign(u'\u0939'));
}

}  // namespace
}  // namespace vnx::ICU
