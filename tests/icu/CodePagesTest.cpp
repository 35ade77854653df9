#include <gtest/gtest.h>

#include "icu/CodePages.h"

namespace vnx::ICU {
namespace {

TEST(CodePages, MarkWhatStandsForNothing) {
    for (const char* name : {"EUC-JP", "windows-31j", "GB18030", "windows-1255"})
        EXPECT_EQ(DecodeCodePage("a\xFF", name).text, u"a\uFFFD") << name;
}

}  // namespace
}  // namespace vnx::ICU
