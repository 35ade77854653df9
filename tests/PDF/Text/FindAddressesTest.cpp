#include <gtest/gtest.h>

#include "Common/UString.h"
#include "PDF/Text/FindAddresses.h"

namespace vnx::PDF {
namespace {

TEST(FindAddresses, EndsEachWhereAReaderWould) {
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"see https://a.org/x?y=1&z. or not",                {"https://a.org/x?y=1&z"}                        },
        {"(at www.a.org/tea_(drink)), then",                 {"www.a.org/tea_(drink)"}                        },
        {"www.a.org/(open, www. (both) ftp.!",               {"www.a.org/"}                                   },
        {"awww.a.org http://www.b.org me@www.c.org",         {"www.a.org", "http://www.b.org", "me@www.c.org"}},
        {"me.{too}@a-b.org, .a..b@c.d. a-@b-c.de- not@home", {"me.{too}@a-b.org", "b@c.d", "a-@b-c.de"}       },
        {"a@b@c.de x.@y.de @y.de x@-y.de x@y-.de x@y..de",   {"b@c.de"}                                       },
        {"http://me@a.org:80 mailto:me@a.org",               {"http://me@a.org:80", "me@a.org"}               },
        {"",                                                 {}                                               },
    };
    for (const auto& [text, expected] : cases) {
        const UString units(text);
        std::vector<std::string> found;
        for (const ICU::TextRange address : FindAddresses(units.View()))
            found.emplace_back(text + address.begin, text + address.end);
        EXPECT_EQ(found, expected) << text;
    }
}

}  // namespace
}  // namespace vnx::PDF
