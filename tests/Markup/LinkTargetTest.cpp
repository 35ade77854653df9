#include <gtest/gtest.h>

#include "Markup/LinkTarget.h"

namespace vnx::pdf2html {
namespace {

TEST(LinkTarget, CompletesAddresses) {
    const std::pair<const char*, const char*> cases[] = {
        {"https://example.com/?a=1&b=2",              "https://example.com/?a=1&b=2"             },
        {"www.example.com",                           "http://www.example.com"                   },
        {"example.com:8080/a",                        "http://example.com:8080/a"                },
        {"www.example.com/@joe",                      "http://www.example.com/@joe"              },
        {"Joe@Example.com",                           "mailto:Joe@Example.com"                   },
        {"mailto:joe@example.com?subject=100%25 yes", "mailto:joe@example.com?subject=100%25 yes"},
        {"mailto:joe%40example.com",                  "mailto:joe%40example.com"                 },
        {"mailto:nobody",                             ""                                         },
        {"javascript://%0aalert(1)",                  ""                                         },
        {"javascript:alert(1)",                       ""                                         },
        {"tel:+49123",                                ""                                         },
        {"",                                          ""                                         }
    };
    for (const auto& [address, target] : cases)
        EXPECT_EQ(CompleteLinkAddress(address), target) << address;
}

}  // namespace
}  // namespace vnx::pdf2html
