#include <gtest/gtest.h>

#include "Filters/Base64Decode.h"
#include "Filters/MemoryFilter.h"
#include "Support/Files.h"

namespace vnx::Filters {
namespace {

using namespace Test;

TEST(Base64Decode, DecodesUpToThePadding) {
    const struct {
        const char *text, *expected;
    } cases[] = {
        {"",                 ""       },
        {"YQ==",             "a"      },
        {" Y W\nI=YWI",      "ab"     },
        {"YWI",              "ab"     },
        {"YWJj\r\n\tPj8+YQ", "abc>?>a"},
        {"YWJj-ZGVm",        "abc"    },
    };
    for (const auto& c : cases) {
        Base64Decode decoder(MemoryFilter::FromCopy(AsBytes(c.text)));
        EXPECT_EQ(AsText(ReadAll(decoder)), c.expected) << c.text;
    }
}

}  // namespace
}  // namespace vnx::Filters
