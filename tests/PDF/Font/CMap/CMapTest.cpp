#include <gtest/gtest.h>

#include "PDF/Font/CMap/CMapStm.h"
#include "SDF/BuiltInResourceDoc.h"
#include "SDF/Name.h"
#include "Support/Expect.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::PDF::Fnt {
namespace {

using namespace Test;

CMapStm Parse(std::string_view program) { return CMapStm("", AsBytes(program)); }

std::u16string TextOf(const CMap& cmap, uint32_t code) {
    char16_t units[8];
    return {units, cmap.MapToUnicode(code, units)};
}

TEST(CMap, MapsCodesToText) {
    const struct {
        const char *what, *program;
        uint32_t code;
        std::u16string text;
    } cases[] = {
  // clang-format off
        {"the last unit grows", "1 beginbfrange <0003> <0004> <00660066> endbfrange", 4, u"fg"},
        {"an array", "1 beginbfrange <01> <02> [<0041> <D835DD38>] endbfrange", 2, u"𝔸"},
        {"the first entry wins", "2 beginbfchar <01> <0041> <01> <0042> endbfchar", 1, u"A"},
        {"unless it says nothing", "2 beginbfchar <01> <0000> <01> <0042> endbfchar", 1, u"B"},
        {"single codes go first", "1 beginbfrange <00> <09> <0030> endbfrange 1 beginbfchar <01> <0041> endbfchar",
         1, u"A"},
        {"overlapping ranges", "2 beginbfrange <02> <03> <0041> <00> <09> <0030> endbfrange", 4, u"4"},
        {"not mapped", "1 beginbfrange <09> <00> <0030> endbfrange", 4, u""},
        {"after a bad destination", "3 beginbfchar <01> <> <02> /x <03> <0041> endbfchar", 3, u"A"},
        {"after a bad string", "2 beginbfchar <01> ) <03> <0041> endbfchar", 3, u"A"},
        {"an array too short", "1 beginbfrange <01> <03> [<0041> <0042>] endbfrange", 2, u"B"},
        {"cut short", "2 beginbfchar <01> <0041> <02>", 1, u"A"},
  // clang-format on
    };
    for (const auto& c : cases)
        EXPECT_EQ(TextOf(Parse(c.program), c.code), c.text) << c.what;
}

TEST(CMap, FailsWhenNothingIsSound) {
    EXPECT_FAILS(Parse("1 beginbfchar <0102030405> <0041> endbfchar"), "Invalid CMap: invalid code size");
    EXPECT_FAILS(Parse("1 beginbfchar <01> <> endbfchar"), "Bad CMap");
    EXPECT_FAILS(Parse("1 begincidchar end"), "Invalid CMap: endcidchar expected");
}

TEST(CMap, CutsStringsIntoCodes) {
    const CMapStm cmap = Parse(
        "2 begincodespacerange <00> <80> <8140> <9FFC> endcodespacerange "
        "2 begincidrange <20> <7E> 1 <8140> <817E> 633 endcidrange");
    const struct {
        const char *what, *text;
        std::tuple<uint32_t, uint32_t, int> code_cid_length;
    } cases[] = {
        {"one byte",                  "AB",       {0x41, 34, 1}   },
        {"two bytes",                 "\x81\x41", {0x8141, 634, 2}},
        {"two bytes without a glyph", "\x90\x41", {0x9041, 0, 2}  },
        {"in no code space",          "\xFF\x41", {0xFF, 0, 1}    },
        {"cut short",                 "\x81",     {0x81, 0, 1}    },
    };
    for (const auto& c : cases) {
        const CMap::Code code = cmap.MapToCID(AsBytes(c.text));
        EXPECT_EQ(std::tuple(code.char_code, code.cid, code.length), c.code_cid_length) << c.what;
    }
}

TEST(CMap, AsksItsParent) {
    const auto doc =
        MakeSDFDoc({"", Stream("/UseCMap 3 0 R /WMode 0", "/WMode 1 def 1 begincidchar <41> 7 endcidchar"),
                    Stream("", "/90ms-RKSJ-H usecmap"), Stream("/UseCMap 4 0 R", "1 begincidchar <41> 7 endcidchar")});
    const auto cmap = CMap::Create(*doc->GetObj(2));
    EXPECT_TRUE(cmap->IsHorizontal());
    EXPECT_EQ(cmap->MapToCID(0x41), 7u);
    EXPECT_EQ(cmap->MapToCID(0x8140), 633u);
    EXPECT_EQ(CMap::Create(*doc->GetObj(4))->MapToCID(0x42), 0u) << "its own parent";
}

TEST(CMap, AllPredefinedOnesCanBeRead) {
    for (const auto [name, stream] : SDF::GetBuiltInResourceDoc()->GetTrailer()->GetValue("C")->Entries()) {
        const auto cmap = CMap::GetPredefined(name->GetNameView());
        ASSERT_TRUE(cmap);
        EXPECT_STREQ(cmap->GetName(), name->GetName());
        EXPECT_EQ(cmap, CMap::GetPredefined(name->GetNameView()));
    }
}

}  // namespace
}  // namespace vnx::PDF::Fnt
