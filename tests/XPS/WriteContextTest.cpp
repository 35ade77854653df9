#include <gtest/gtest.h>

#include "XPS/WriteContext.h"

namespace vnx::xps {
namespace {

TEST(WriteContext, NamesPartsByTheirKind) {
    WriteContext context;
    EXPECT_EQ(context.MapPartName("/a.png", WriteContext::e_png), "/Documents/1/Resources/Images/1.png");
    EXPECT_EQ(context.MapPartName("/b.jpg", WriteContext::e_jpeg), "/Documents/1/Resources/Images/2.jpg");
    EXPECT_EQ(context.MapPartName("/a.png", WriteContext::e_png), "/Documents/1/Resources/Images/1.png");
    EXPECT_EQ(context.MapPartName("/c.icc", WriteContext::e_profile), "/Documents/1/Resources/Profiles/1.icc");
    EXPECT_EQ(context.pending_parts, (std::deque<std::string>{"/a.png", "/b.jpg", "/c.icc"}));

    context.SetPackageLayout(false);
    EXPECT_EQ(context.MapPartName("/d.dict", WriteContext::e_dictionary), "/Resources/1.dict");
    const std::pair<const char*, WriteContext::PartKind> kinds[] = {
        {"Thumbs/1.png", WriteContext::e_thumbnail},
        {"Images/1.png", WriteContext::e_png      },
        {"Text/1.xml",   WriteContext::e_other    },
        {"Annot/1.xml",  WriteContext::e_xml      },
        {"Pages/1.xaml", WriteContext::e_page     },
        {"odd",          WriteContext::e_other    },
    };
    for (const auto& [name, kind] : kinds)
        EXPECT_EQ(context.GetPartKind(name), kind) << name;

    std::array<uint8_t, 12> id;
    for (uint8_t i = 0; i < 12; ++i)
        id[i] = i;
    EXPECT_EQ(GetFontPartName(id, 1), "0b0a0908-0706-0504-0302-010000000001.odttf");
}

}  // namespace
}  // namespace vnx::xps
