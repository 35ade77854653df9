#include <gtest/gtest.h>

#include "WebPrinter/Encoding.h"

namespace vnx::WebPrinter {
namespace {

using namespace std::string_literals;

TEST(Encoding, IsNamedByPages) {
    const struct {
        std::string page, expected;
    } cases[] = {
        {"<!-- <meta charset=a> --><script charset=b></script><META content='text/html; charset = KOI8-R'>", "koi8-r"},
        {"<?xml version='1.0' encoding=\"x\"?>",                                                             "x"     },
        {"<meta charset=utf-16>",                                                                            "utf-8" },
        {"<title>charset=x encoding=x</title><meta name=charset content=x><meta charset",                    ""      },
    };
    for (const auto& c : cases)
        EXPECT_EQ(FindEncoding(c.page), c.expected) << c.page;
}

TEST(Encoding, IsFoundByTheTextWhereItsNameIsWrong) {
    const struct {
        std::string name, text, expected;
    } cases[] = {
        {"iso-8859-1",  "\x93\xFC\x94",                             "“ü”"       },
        {"iso-8859-1",  "\u00FC",                                   "ü"             },
        {"unheard-of",  "\xFC",                                     "ü"             },
        {"us-ascii",    "\x1B$B$3$l\x1B(B",                         "これ"         },
        {"iso-2022-jp", "\x83\x65\x83\x58\x83\x67\x82\xC5\x82\xB7", "テストです"},
        {"utf-7",       "caf+AOk-",                                 "café"          },
        {"utf-16le",    "a\0b\0"s,                                  "ab"             },
        {"utf-8",       "a\xFF\u00FC",                              "a\uFFFDü"      },
        {"gb2312",      "\x81\x40",                                 "丂"            },
        {"gb2312",      "\xC4\xAA\xD4\xBC",                         "莫约"         },
    };
    for (const auto& c : cases)
        EXPECT_EQ(ConvertToUtf8(c.text, c.name), c.expected) << c.name;

    const std::string russian =
        "\xC4\xEE\xE1\xF0\xFB\xE9 \xE4\xE5\xED\xFC, \xE2\xFB\xF1\xFB\xEB\xE0\xFE \xE4\xEE\xE3\xEE\xE2\xEE\xF0";
    EXPECT_EQ(ConvertToUtf8(russian, ""), "Добрый день, высылаю договор");
    EXPECT_EQ(ConvertToUtf8(russian, "iso-8859-1"), "Äîáðûé äåíü, âûñûëàþ äîãîâîð") << "its name may be true";
}

}  // namespace
}  // namespace vnx::WebPrinter
