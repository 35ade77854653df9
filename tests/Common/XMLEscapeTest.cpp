#include <gtest/gtest.h>

#include "Common/XMLEscape.h"

namespace vnx::Common {
namespace {

TEST(XMLEscape, WritesOnlyWhatXMLAllowsWhereItPromisesTo) {
    const UString text = u"<a\"\x01\né\u00FF😀\xDC00\xFFFF\xD83D";
    EXPECT_EQ(XMLEscape(text), "&lt;a&quot;&#x01;&#x0A;&#xE9;&#x00FF;&#xD83D;&#xDE00;&#xDC00;&#x00FFFF;&#xD83D;");
    EXPECT_EQ(XMLEscapeCodePoints(text), "&lt;a&quot;&#x09;&#x0A;&#xE9;&#x00FF;&#x1F600;&#x09;&#x09;&#x09;");
    EXPECT_EQ(XMLEscapeToUtf8(text), "&lt;a&quot;\t\néÿ😀\t\t\t");
}

}  // namespace
}  // namespace vnx::Common
