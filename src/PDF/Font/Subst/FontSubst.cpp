#include "PDF/Font/Subst/FontSubst.h"

#include <algorithm>

#include "PDF/Font/CharacterCollection.h"
#include "PDF/Font/SimpleFont.h"
#include "PDF/Font/Subst/FileSubstitute.h"
#include "PDF/Font/Subst/StandardSubstitute.h"
#include "PDF/Font/Subst/SubstFontTable.h"
#include "PDF/Font/Subst/SystemSubstitute.h"
#include "PDF/Font/Tables/StdFontInfo.h"

namespace vnx::PDF::Fnt {
namespace {

std::unique_ptr<FontSubst> OpenRegistered(const FontImpl& font) {
    const SubstFontTable& table = SubstFontTable::Get();
    auto face = table.FindFontSubst(font.GetName());
    if (!face)
        face = table.FindOrdering(font.IsSimple() ? Font::e_Identity
                                                  : CharacterCollection(*font.GetSDFObj()).GetOrdering());
    auto program = face ? FontProgram::OpenFile(face->path, face->index) : nullptr;
    return program ? std::make_unique<FileSubstitute>(std::move(program)) : nullptr;
}

/// Whether the font is named like a standard font, and asks for no glyph that those need not have.
bool IsStandard(const FontImpl& font) {
    const Font::StandardType1Font type = font.GetStandardType1FontType();
    if (type == Font::e_null)
        return false;
    const auto is_usual = [&](const char* name) {
        return !name || GetBase14Font(type).widths.Find(name) || IsStandardLatinGlyphName(name) ||
               std::string_view(name) == ".notdef";
    };
    return type >= Font::e_symbol ||
           std::ranges::all_of(static_cast<const SimpleFont&>(font).GetDifferences(), is_usual);
}

Font::StandardType1Font GetStandardFontOfKind(const FontImpl& font) {
    const bool italic = font.HasFlag(FontImpl::e_italic);
    if (font.HasFlag(FontImpl::e_fixed_width))
        return italic ? Font::e_courier_oblique : Font::e_courier;
    if (font.HasFlag(FontImpl::e_serif))
        return italic ? Font::e_times_italic : Font::e_times_roman;
    return italic ? Font::e_helvetica_oblique : Font::e_helvetica;
}

}  // namespace

std::unique_ptr<FontSubst> FontSubst::Choose(FontImpl& font) {
    if (auto registered = OpenRegistered(font))
        return registered;
    if (IsStandard(font))
        return std::make_unique<StandardSubstitute>(font.GetStandardType1FontType(), true);
    if (auto installed = SystemSubstitute::Create(font))
        return installed;
    return std::make_unique<StandardSubstitute>(GetStandardFontOfKind(font), false);
}

}  // namespace vnx::PDF::Fnt
