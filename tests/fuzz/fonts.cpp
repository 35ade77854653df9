// Fonts alone. Of a document, every font is used; any other input is tried as a font program and as a CMap.

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Filters/Filter.h"
#include "PDF/Font/Writing/GlyphFontEmbedder.h"
#include "PDF/Font/Writing/OpenTypeCreator.h"
#include "SDF/SDFDoc.h"
#include "TokenMutator.h"

namespace {

using namespace vnx;

// Keeps a failure to one step, so that the next font or subtype still gets its turn.
template <class Work>
void Try(Work work) {
    try {
        work();
    } catch (const Common::Exception&) {
    }
}

void UseGlyph(const PDF::Font& font, uint32_t code) {
    char16_t units[3];
    int count = 0;
    font.MapToUnicode(code, units, std::size(units), count);
    font.IsVisible(code);
    font.GetBuiltInWidth(code);
    font.GetType3GlyphStream(code);
    double x = 0, y = 0;
    if (!font.IsSimple())
        font.GetVerticalAdvance(code, x, y);
}

void UseFont(SDF::Obj& dict) {
    const PDF::Font font(&dict);
    font.GetFamilyName();
    font.GetAscent();

    // Both collect the characters read below: one for embedding glyphs, the other for creating an
    // OpenType font.
    PDF::GlyphFontEmbedder::CodeSet codes;
    pdf2xps::XPSFont used;
    // The length is given because the text contains zero bytes, at the first of which it would
    // otherwise end. The loop relies on each character taking at least one byte.
    for (auto text = Common::AsBytes({"\0\1\0\3\0\x24\0A\1\2ae 1\x81\x40\x93\xFA\xC4\xFF\xFF", 21}); !text.empty();) {
        const PDF::FontChar character = font.ReadChar(text);
        UseGlyph(font, character.char_code);
        // The code is moved to the top of the low 32 bits and its length stands above them, so
        // equal codes of different lengths stay apart. 0x41 read from one byte gives 0x141000000,
        // from two bytes 0x200410000.
        codes.insert(uint64_t{character.char_code} << 8 * (4 - character.length) | uint64_t(character.length) << 32);
        used.first_use_order.push_back(character.char_code);
        used.chars[character.char_code].cmap_code = static_cast<char16_t>(character.char_code);
        text = text.subspan(character.length);
    }
    CFF::OpenTypeCreator().CreateFont(font, used);
    // Comes last because it changes the dictionary that the font was read from.
    PDF::GlyphFontEmbedder(*dict.GetDoc()).ReplaceFont(dict, codes, "0");
}

void UseDocument(Common::ByteSpan file) {
    const SDF::SDFDoc doc(file);
    std::vector<SDF::Obj*> fonts;  // first all of them: using one makes new ones, which take free numbers
    // Starts at 1, as object 0 is the head of the free list.
    for (uint32_t obj_num = 1; obj_num < doc.XRefSize(); ++obj_num)
        if (!doc.GetObj(obj_num)->IsFree() && doc.GetObj(obj_num)->FindName("Type") == "Font")
            fonts.push_back(doc.GetObj(obj_num));
    for (SDF::Obj* font : fonts)
        Try([&] { UseFont(*font); });
}

// The same bytes serve as font program, as ToUnicode map and, for odd sizes, as the encoding of
// the composite font.
void UseProgram(Common::ByteSpan data) {
    SDF::SDFDoc doc;
    SDF::Obj* stream = doc.CreateIndirectStream(data);
    const auto make_font = [&](const char* subtype) {
        SDF::Obj* font = doc.CreateIndirectDict();
        font->PutName("Subtype", subtype);
        // Sizes divisible by 4 get the CJK name. They are even, so that name only meets Identity-V
        // and never the input as encoding.
        font->PutName("BaseFont", data.size() % 4 ? "Helvetica" : "MingLiU");
        font->PutDict("FontDescriptor")->Put("FontFile3", stream);
        font->Put("ToUnicode", stream);
        return font;
    };
    for (const char* subtype : {"Type1", "TrueType"})
        Try([&] { UseFont(*make_font(subtype)); });

    SDF::Obj* composite = make_font("Type0");
    composite->PutArray("DescendantFonts")->PushBack(make_font("CIDFontType0"));
    if (data.size() % 2)
        composite->Put("Encoding", stream);
    else
        composite->PutName("Encoding", "Identity-V");
    // Needs no Try of its own: it is the last step, and the caller's Try catches what it throws.
    UseFont(*composite);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Common::Limits::max_stream_bytes = 32 << 20;
    const Common::ByteSpan input(data, size);
    Try([&] { Common::AsText(input).starts_with("%PDF") ? UseDocument(input) : UseProgram(input); });
    return 0;
}
