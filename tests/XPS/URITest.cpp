/*
 * Checks how references become part names, and how the first bytes of a font are changed with a
 * key taken from its part name.
 */
#include "Support/Expect.h"
#include "XPS/URI.h"

namespace vnx::xps {
namespace {

TEST(URI, CombinesReferencesWithThePartTheyStandIn) {
    // The last segment of the base is dropped before the reference is added. %2F is decoded before
    // the path is split, so it can make a reference absolute, while %3F stays encoded, since a
    // bare question mark would start a query.
    const struct {
        const char *base, *reference, *expected;
    } cases[] = {
        {"/Documents/1/FixedDocument.fdoc", "Pages/1.fpage",            "/Documents/1/Pages/1.fpage"        },
        {"/Documents/1/Pages/1.fpage",      "../Resources/Fonts/a.ttf", "/Documents/1/Resources/Fonts/a.ttf"},
        {"/x/y.z",                          "/a//b/./c/../d/",          "/a/b/d"                            },
        {"/x/y.z",                          "/a/b./c",                  "/a/b/c"                            },
        {"/x/y.z",                          "%2FDocuments/x",           "/Documents/x"                      },
        {"/",                               "a%41b",                    "/aAb"                              },
        {"/",                               "a%2fb%3Fc[1]%41",          "/a/b%3Fc%5B1%5DA"                  },
    };
    for (const auto& c : cases)
        EXPECT_EQ(URI::Combine(c.base, c.reference), c.expected) << c.reference;
    // The second step up would leave the root.
    EXPECT_FAILS(URI::Combine("/", "a/../../b"), "Part Name /a/../../b is not Valid");
    EXPECT_FAILS(URI::Combine("/", "a."), "Part Name /a. is not Valid");
    EXPECT_EQ(URI::Resolve("/a/b", "Ü 1%.ttf%4"), "/a/%C3%9C%201%25.ttf%4");
    EXPECT_EQ(URI::GetRelationshipsPartName("/Documents/1.fdoc"), "/Documents/_rels/1.fdoc.rels");
}

TEST(DeobfuscateFont, TakesTheKeyFromTheName) {
    std::string font(40, 'x');
    // Refers to the string's own memory, so the calls below change font in place.
    const std::span<uint8_t> bytes(reinterpret_cast<uint8_t*>(font.data()), font.size());
    // This name holds no key, and the font stays as it was for the next call.
    DeobfuscateFont(bytes, "/Fonts/short-01.odttf");
    EXPECT_EQ(font, std::string(40, 'x'));

    DeobfuscateFont(bytes, "/Fonts/01000000-0000-0000-0000-0000000000ff.odttf");
    // The key is applied from its end: the last byte, ff, meets byte 0 and the first, 01, meets
    // byte 15. It is used twice, so byte 16 is like byte 0 and byte 32 is untouched. The cast is
    // needed where char is signed, as 0x87 wouldn't compare equal.
    EXPECT_EQ(font[0], char('x' ^ 0xFF));
    EXPECT_EQ(font[15], 'x' ^ 1);
    EXPECT_EQ(font[16], char('x' ^ 0xFF));
    EXPECT_EQ(font[32], 'x');
}

}  // namespace
}  // namespace vnx::xps
