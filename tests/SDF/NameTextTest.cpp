/*
 * Checks how the bytes of names become text and text becomes bytes, including input that is
 * malformed in its encoding.
 */
#include <gtest/gtest.h>

#include "SDF/NameText.h"

namespace vnx::SDF {
namespace {

TEST(NameText, ReadsWhatFilesHold) {
    // A lone \xDF is no valid UTF-8, so that name is read byte by byte.
    const std::pair<const char*, const char16_t*> cases[] = {
        {"Stra\xC3\x9F"
         "e", u"Straße"},
        {"Stra\xDF"
         "e", u"Straße"},
        {"\x80 \xC3",  u"• Ã" },
        {"",           u""       }
    };
    for (const auto& [name, text] : cases)
        EXPECT_EQ(NameToText(name), UString(text)) << name;
}

TEST(NameText, IsWrittenAsUtf8) {
    EXPECT_EQ(TextToName(u"Größe 😀"), "Größe 😀");
    // Half a surrogate pair becomes U+FFFD.
    EXPECT_EQ(TextToName(UString(u"a\xD83D")), "a\uFFFD");
}

}  // namespace
}  // namespace vnx::SDF
