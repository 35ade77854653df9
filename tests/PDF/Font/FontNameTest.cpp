#include <gtest/gtest.h>

#include "PDF/Font/FontName.h"

namespace vnx::PDF {
namespace {

TEST(FontName, FindsFamilyAndStyle) {
    const struct {
        const char *name, *family, *style;
    } cases[] = {
        {"ABCDEF+Arial,BoldItalic", "Arial",           "BoldItalic"},
        {"TimesNewRomanPSMT",       "TimesNewRoman",   ""          },
        {"Trebuchet MS",            "TrebuchetMS",     ""          },
        {"Helvetica-Narrow",        "HelveticaNarrow", ""          },
        {"Futura-demioblique",      "Futura",          "BoldItalic"},
        {"ABCDE+Arial",             "ABCDEArial",      ""          },
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Fnt::FontName(c.name).family, c.family);
        EXPECT_EQ(Fnt::FontName(c.name).GetStyleWords(), c.style) << c.name;
    }
}

}  // namespace
}  // namespace vnx::PDF
