#include <gtest/gtest.h>

#include "PDF/Font/Tables/StdFontInfo.h"

namespace vnx::PDF {
namespace {

TEST(StdFontInfo, KnowsTheOtherNamesOfTheStandardFonts) {
    const std::pair<const char*, Font::StandardType1Font> cases[] = {
        {"Helvetica,BoldOblique",    Font::e_helvetica_bold_oblique},
        {"Arial-BoldItalicMT",       Font::e_helvetica_bold_oblique},
        {"TimesNewRomanPS-ItalicMT", Font::e_times_italic          },
        {"courier new,bold",         Font::e_courier_bold          },
        {"Symbol,Bold",              Font::e_symbol                },
        {"ArialNarrow",              Font::e_null                  },
        {"ABCDEF+Arial",             Font::e_null                  },
        {nullptr,                    Font::e_null                  },
    };
    for (const auto& [name, type] : cases)
        EXPECT_EQ(Fnt::GetStandardFontType(name), type) << (name ? name : "null");
}

}  // namespace
}  // namespace vnx::PDF
