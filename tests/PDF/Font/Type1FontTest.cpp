#include "FontFixture.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace Test;

TEST(Type1Font, TakesTheEncodingOfItsProgram) {
    SDF::SDFDoc doc;
    SDF::Obj* dict = doc.CreateIndirectDict();
    dict->PutName("Subtype", "Type1");
    dict->Put("FontDescriptor", Font::Create(doc, Font::e_symbol, true).GetDescriptor());
    const Font font(dict);
    EXPECT_EQ(TextOf(font, 'a'), u"α");
    EXPECT_EQ(font.GetWidth('a'), 631);
    EXPECT_EQ(font.GetEncoding()[1], nullptr);
    uint32_t glyph = 0;
    EXPECT_FAILS(font.GetGlyphIndex(256, glyph), "Invalid charcode");
}

}  // namespace
}  // namespace vnx::PDF
