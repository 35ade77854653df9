#include <gtest/gtest.h>

#include "Common/LinkAddress.h"

namespace vnx::Common {
namespace {

TEST(LinkAddress, OnlyThoseThatRunNothingAreSafe) {
    const std::pair<const char*, bool> cases[] = {
        {"https://example.com/a?b=javascript:1", true },
        {"HTTP://example.com",                   true },
        {"mailto:joe@example.com",               true },
        {"\n ht\ttp://example.com",              true },
        {"file:///home/joe/a.pdf",               true },
        {"javascript://%0aalert(1)",             false},
        {"java\nscript:alert(1)",                false},
        {"\x01 JavaScript:alert(1)",             false},
        {"data:text/html,<script>",              false},
        {"vbscript:x",                           false},
        {"www.example.com",                      false},
        {"http",                                 false},
        {"",                                     false}
    };
    for (const auto& [address, is_safe] : cases)
        EXPECT_EQ(IsSafeLinkAddress(address), is_safe) << address;
}

TEST(LinkAddress, EncodesWhatAnAddressCantHold) {
    EXPECT_EQ(EncodeLinkAddress("http://a.b/{x y}?q=100%25&r=5%#ü"), "http://a.b/%7Bx%20y%7D?q=100%25&r=5%25#%C3%BC");
    EXPECT_EQ(DecodeAddress("100%.a%20b%2g%c3%BC%4"), "100%.a b%2gü%4");
}

TEST(LinkAddress, IsShownWithoutItsLogin) {
    EXPECT_EQ(WithoutLogin("http://me:sesame@a.org:80/@b?c@d"), "http://a.org:80/@b?c@d");
    for (const char* address : {"http://a.org?b@c", "data:text/css,//a@b", "mailto:joe@example.com", "a@b", ""})
        EXPECT_EQ(WithoutLogin(address), address);
}

TEST(LinkAddress, CompletesWhatTheTextOfAPageHolds) {
    const std::pair<const char*, const char*> cases[] = {
        {"www.example.com:8080/a b?to=joe@example.com", "http://www.example.com:8080/a%20b?to=joe@example.com"},
        {"joe@example.com",                             "mailto:joe@example.com"                              },
        {"HTTPS://example.com",                         "HTTPS://example.com"                                 },
        {"mailto:joe@example.com",                      "mailto:joe@example.com"                              },
        {"file:///etc/passwd",                          ""                                                    },
        {"javascript:alert(1)",                         ""                                                    },
    };
    for (const auto& [address, complete] : cases)
        EXPECT_EQ(GetBrowserAddress(address), complete) << address;
}

}  // namespace
}  // namespace vnx::Common
