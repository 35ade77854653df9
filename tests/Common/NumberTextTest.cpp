#include <gtest/gtest.h>

#include <cmath>

#include "Common/NumberText.h"

namespace vnx::Common {
namespace {

TEST(NumberText, WritesSixDigitsAndNoExponent) {
    const std::pair<double, const char*> cases[] = {
        {-0.0,        "0"                 },
        {-12,         "-12"               },
        {123456789,   "123456789"         },
        {0.5,         "0.5"               },
        {-1.25,       "-1.25"             },
        {0.1,         "0.1"               },
        {1.0000001,   "1.0"               },
        {12.0001,     "12.0001"           },
        {99.999999,   "100.0"             },
        {1234567.5,   "1234567.5"         },
        {-1234.56789, "-1234.568"         },
        {4999.9999,   "5000.0"            },
        {0.000123,    "0.000123"          },
        {2.5e15,      "2500000000000000.0"},
        {1e-7,        "0.0000001"         },
        {1e-40,       "0.0"               },
        {1e50,        "0.0"               },
        {NAN,         "0.0"               },
        {-INFINITY,   "0.0"               }
    };
    for (const auto& [value, text] : cases)
        EXPECT_EQ(DoubleToAscii(value), text);
    char buffer[4];
    EXPECT_STREQ(DoubleToAscii(1.5, buffer, sizeof buffer), "1.5");
    EXPECT_EQ(DoubleToAscii(1.25, buffer, sizeof buffer), nullptr);
}

TEST(NumberText, ReadsWhatWritersLeave) {
    const std::tuple<const char*, double, bool> cases[] = {
        {"12.5",         12.5,        true },
        {"12.5 x",       12.5,        false},
        {"-.5",          -0.5,        true },
        {"1.-5",         1.5,         true },
        {"+12345678901", 12345678901, true }
    };
    double value = 0;
    for (const auto& [text, expected, is_whole] : cases) {
        EXPECT_EQ(AsciiToDouble(text, value), is_whole) << text;
        EXPECT_DOUBLE_EQ(value, expected) << text;
    }
    EXPECT_FALSE(AsciiToDouble(std::string(39, '1').c_str(), value));
}

TEST(NumberText, TakesNumbersOutOfMarkup) {
    const std::tuple<std::string_view, std::optional<double>, std::string_view> cases[] = {
        {" \n-1.5e2,7", -150,         ",7" },
        {"+.25px",      0.25,         "px" },
        {"3.",          3,            ""   },
        {"1e999 2",     0,            " 2" },
        {"inf",         0,            ""   },
        {"nan",         0,            ""   },
        {"+-1",         std::nullopt, "+-1"},
        {" x1",         std::nullopt, " x1"},
        {"",            std::nullopt, ""   }
    };
    for (auto [text, value, rest] : cases) {
        const std::string whole(text);
        EXPECT_EQ(TakeNumber(text), value) << whole;
        EXPECT_EQ(text, rest) << whole;
    }
    EXPECT_EQ(ToNumber("none"), 0);
}

}  // namespace
}  // namespace vnx::Common
