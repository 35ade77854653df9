#include "PDF/Font/Writing/SimpleFontEmbedding.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "Common/Unicode.h"
#include "PDF/Font/Font.h"
#include "PDF/Font/FontName.h"
#include "PDF/Font/Tables/GlyphNames.h"
#include "PDF/Font/Writing/CFFWriter.h"
#include "PDF/Font/Writing/FontObjects.h"
#include "SDF/DocImpl.h"
#include "SDF/ObjGraph.h"
#include "SDF/SharedResourceMap.h"

namespace vnx::PDF {
namespace {

constexpr uint32_t e_code_count = 256;

/// Spaces have no outline, but a width.
bool IsBlank(const Font& font, uint32_t code) {
    char16_t unit = 0;
    int count = 0;
    return font.MapToUnicode(code, &unit, 1, count) && count == 1 && Common::IsUnicodeSpace(unit);
}

/// Nothing when there is nothing to see.
std::vector<uint8_t> WriteProgram(const Font& font, const std::string& name, CommonRect& bbox) {
    const double scale = 1000.0 / font.GetUnitsPerEm();
    const Common::Matrix2D to_thousandths(scale, 0, 0, scale, 0, 0);
    CFF::CFFWriter writer;
    PathData outline;
    writer.AddCharString(font.GetMissingWidth(), outline);
    std::vector<std::string> names;
    bool is_visible = false;
    for (uint32_t code = 0; code < e_code_count; ++code) {
        const char* const glyph = font.GetEncoding()[code];
        if (!glyph || glyph == std::string_view(".notdef") || std::ranges::find(names, glyph) != names.end())
            continue;
        const bool has_outline =
            font.GetGlyphPath(code, outline.operators, outline.points, true, &to_thousandths) && font.IsVisible(code);
        if (!has_outline && !IsBlank(font, code))
            continue;
        if (!has_outline)
            outline.Clear();
        is_visible |= has_outline;
        names.emplace_back(glyph);
        writer.AddCharString(std::round(font.GetWidth(code)), outline);
    }
    bbox = writer.GetBBox();
    return is_visible ? writer.WriteNamedFont(name, name, names) : std::vector<uint8_t>();
}

/// By code; empty where there is none.
std::vector<std::string> ListNames(const Font& font) {
    std::vector<std::string> names(e_code_count);
    for (uint32_t code = 0; code < e_code_count; ++code)
        if (const char* name = font.GetEncoding()[code])
            names[code] = name;
    return names;
}

void PutNames(const std::vector<std::string>& names, SDF::Obj& differences) {
    for (uint32_t code = 0; code < e_code_count; ++code) {
        if (names[code].empty())
            continue;
        if (code == 0 || names[code - 1].empty())
            differences.PushBackNumber(code);
        differences.PushBackName(names[code]);
    }
}

/// Programs that set text in a font which isn't embedded write letters that its encoding lacks, too: "ä" in Helvetica
/// without an /Encoding. These get the codes that it leaves free. Null where the font has all, or is one of symbols.
SDF::ObjPtr AddLetters(const Font& font, const SDF::Obj& font_dict) {
    if (font.IsEmbedded() || font.IsSymbolic())
        return nullptr;
    std::vector<std::string> names = ListNames(font);
    std::vector<std::string*> free_codes;
    for (const auto& [first, end] : {std::pair(24, 32), std::pair(128, 256)})
        for (int code = first; code < end; ++code)
            if (names[code].empty())
                free_codes.push_back(&names[code]);

    bool lacks_any = false;
    for (const char* letter : Fnt::win_ansi_encoding | std::views::reverse)  // the last have accents
        if (letter && !free_codes.empty() && std::ranges::find(names, letter) == names.end()) {
            *free_codes.back() = letter;
            free_codes.pop_back();
            lacks_any = true;
        }
    if (!lacks_any)
        return nullptr;
    SDF::ObjPtr with_all = font_dict.Resolve()->Clone();
    PutNames(names, *with_all->PutDict("Encoding")->PutArray("Differences"));
    return with_all;
}

/// The old program, or a font such as ZapfDingbats, may have had an encoding of its own.
void WriteOwnEncoding(const Font& font, SDF::Obj& font_dict) {
    const SDF::Obj* const encoding = font_dict.FindObj("Encoding");
    const bool is_whole = encoding && (encoding->IsName() || !encoding->FindName("BaseEncoding").empty());
    if (is_whole || (!font.IsEmbedded() && font.GetStandardType1FontType() < Font::e_symbol && !font.IsSymbolic()))
        return;
    const std::vector<std::string> names = ListNames(font);
    PutNames(names, *font_dict.PutDict("Encoding")->PutArray("Differences"));
}

SDF::Obj* CreateDescriptor(SDF::SDFDoc& doc, const Font& font, const std::string& name, const CommonRect& bbox) {
    SDF::Obj* const descriptor = doc.CreateIndirectDict();
    if (const SDF::Obj* old = font.GetDescriptor())
        for (const auto [key, value] : old->Entries())
            descriptor->Put(key->GetNameView(), value);
    for (const char* of_old_program : {"FontFile", "FontFile2", "FontFile3", "CharSet"})
        descriptor->Erase(of_old_program);
    constexpr int e_symbolic = 4, e_nonsymbolic = 32;
    const std::pair<const char*, double> defaults[] = {
        {"Flags",       font.IsSymbolic() ? e_symbolic : e_nonsymbolic},
        {"ItalicAngle", 0                                             },
        {"Ascent",      font.GetAscent()                              },
        {"Descent",     font.GetDescent()                             },
        {"CapHeight",   font.GetAscent()                              },
        {"StemV",       80                                            },
    };
    for (const auto& [key, value] : defaults)
        if (!descriptor->FindObj(key, SDF::Obj::e_number))
            descriptor->PutNumber(key, value);
    descriptor->PutName("Type", "FontDescriptor");
    descriptor->PutName("FontName", name);
    descriptor->PutRect("FontBBox", bbox.x1, bbox.y1, bbox.x2, bbox.y2);
    return descriptor;
}

}  // namespace

bool EmbedSimpleFont(SDF::Obj& font_dict) {
    const Font given(&font_dict);
    SDF::SDFDoc* const doc = font_dict.GetDoc();
    if (!doc || !given.IsSimple() || given.GetType() == Font::e_Type3)
        return false;
    const SDF::ObjPtr with_all_letters = AddLetters(given, font_dict);
    const Font font = with_all_letters ? Font(with_all_letters.get()) : given;
    const std::string name(Fnt::WithoutSubsetTag(*font.GetName() ? font.GetName() : "Unnamed"));
    CommonRect bbox;
    const std::vector<uint8_t> program = WriteProgram(font, name, bbox);
    if (program.empty())
        return false;

    SDF::Obj* const descriptor = CreateDescriptor(*doc, font, name, bbox);
    descriptor->Put("FontFile3", Fnt::CreateFlateStream(*doc, program))->PutName("Subtype", "Type1C");
    std::vector<double> widths;
    for (uint32_t code = 0; code < e_code_count; ++code)
        widths.push_back(font.GetWidth(code));

    std::vector<SDF::Indirect*> old_parts;
    if (SDF::Obj* old_descriptor = font.IsEmbedded() ? font.GetDescriptor() : nullptr)
        old_parts = SDF::CollectReachable(*SDF::Identity(old_descriptor));

    if (with_all_letters)
        font_dict.Put("Encoding", with_all_letters->FindObj("Encoding"));
    else
        WriteOwnEncoding(font, font_dict);
    font_dict.PutName("Type", "Font");
    font_dict.PutName("Subtype", "Type1");
    font_dict.PutName("BaseFont", name);
    font_dict.PutNumber("FirstChar", 0);
    font_dict.PutNumber("LastChar", e_code_count - 1);
    SDF::Obj* const all = font_dict.PutArray("Widths");
    for (const double width : widths)
        all->PushBackNumber(width);
    doc->GetImpl().GetResources().Forget(*font_dict.Resolve());  // it was built from the old descriptor
    font_dict.Put("FontDescriptor", descriptor);
    if (!old_parts.empty())
        for (SDF::Indirect* part : SDF::SelectUnreferenced(*doc, std::move(old_parts)))
            doc->GetImpl().RetireObj(part);
    return true;
}

}  // namespace vnx::PDF
