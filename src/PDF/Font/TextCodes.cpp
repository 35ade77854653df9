#include "PDF/Font/TextCodes.h"

#include <algorithm>
#include <optional>
#include <set>

#include "Common/ByteSpan.h"
#include "Common/Unicode.h"
#include "PDF/Font/RareCharacters.h"
#include "SDF/DocImpl.h"
#include "SDF/PrivateData.h"
#include "SDF/SDFDoc.h"
#include "icu/ArabicLetters.h"
#include "icu/BIDIwrap.h"
#include "icu/TextFolding.h"
#include "icu/VowelSigns.h"

namespace vnx::PDF {
namespace {

char16_t Printable(char16_t unit) { return std::max(unit, u' '); }

std::optional<uint32_t> FindSimpleCode(const Font& font, char16_t unit) {
    if (uint32_t code; font.MapUnicodeToCharCode(unit, code))
        return code;
    // Text for a font of pictures or bar codes is made of the codes themselves.
    if (unit <= 0xFF && font.IsSymbolic())
        return unit;
    return std::nullopt;
}

bool HasCharacter(const Font& font, char16_t unit) {
    const std::optional<uint32_t> code = FindSimpleCode(font, unit);
    return code && font.GetWidth(*code) > 0 && (unit == ' ' || !font.IsEmbedded() || font.IsVisible(*code));
}

bool CanShow(const Font& font, std::u16string_view text) {
    if (!font.IsSimple() || font.GetType() == Font::e_Type3 || font.IsSubsetted())
        return false;
    const std::set<char16_t> units(text.begin(), text.end());
    return std::ranges::all_of(units, [&](char16_t unit) { return HasCharacter(font, Printable(unit)); });
}

/// One that is no object of its own would be copied into every stream that uses it, and loaded again for each.
Font Adopt(SDF::SDFDoc& doc, const Font& font) {
    const SDF::Obj* dict = SDF::Identity(font.GetSDFObj());
    const bool is_foreign = dict->GetDoc() != &doc;
    if (!is_foreign && dict->IsIndirect())
        return font;
    const std::string key = "Adopted_" + std::to_string(font.GetSerialNumber());
    if (!SDF::FindPrivateFontEntry(&doc, key))
        SDF::PutPrivateFontEntry(&doc, key,
                                 is_foreign ? doc.ImportObj(dict, true) : doc.GetImpl().AddObj(dict->Clone()));
    return Font(SDF::FindPrivateFontEntry(&doc, key));
}

std::string EncodeForComposite(const Font& font, std::u16string_view text) {
    const auto rare_characters = std::ranges::any_of(text, Uni::IsHighSurrogate)
                                     ? Fnt::ReadRareCharacters(*font.GetDescendant().GetSDFObj())
                                     : std::u16string();
    std::string codes;
    for (size_t i = 0; i < text.size(); ++i) {
        char16_t code = Printable(text[i]);
        if (ICU::IsInvisible(code))
            continue;
        if (Uni::IsHighSurrogate(code)) {
            const size_t place = rare_characters.find(text.substr(i++, 2));
            code =
                place == rare_characters.npos ? u'\uFFFD' : static_cast<char16_t>(Fnt::e_first_rare_code + place / 2);
        }
        codes += {static_cast<char>(code >> 8), static_cast<char>(code)};
    }
    return codes;
}

}  // namespace

Font ChooseFontForText(SDF::SDFDoc& doc, const Font& preferred, const UString& text) {
    return CanShow(preferred, ICU::JoinLetters(text).View()) ? Adopt(doc, preferred)
                                                             : Font::Create(doc, preferred, text);
}

std::string EncodeText(const Font& font, std::u16string_view text) {
    if (!font.IsSimple())
        return EncodeForComposite(font, text);
    std::string codes;
    for (char16_t unit : text) {
        unit = Printable(unit);
        if (ICU::IsInvisible(unit) && !font.IsSymbolic())
            continue;
        if (const std::optional<uint32_t> code = FindSimpleCode(font, unit))
            codes += static_cast<char>(*code);
        else
            codes += UString(&unit, 1).ConvertToAscii();
    }
    return codes;
}

std::string EncodeLine(const Font& font, std::u16string_view line, std::u16string_view text) {
    const std::u16string letters = ICU::PutVowelSignsInFront(line);
    if (std::ranges::none_of(text, ICU::IsRightToLeft))
        return EncodeText(font, letters);
    const UString joined = ICU::JoinLetters(UString(letters));
    return EncodeText(font, ICU::TransformBidi(joined, ICU::IsMostlyRightToLeft(text)).View());
}

double MeasureText(const Font& font, double size, std::u16string_view text) {
    const std::string codes = std::ranges::none_of(text, ICU::IsRightToLeft)
                                  ? EncodeText(font, text)
                                  : EncodeText(font, ICU::JoinLetters(UString(text)).View());
    double width = 0;
    for (Common::ByteSpan rest = Common::AsBytes(codes); !rest.empty();) {
        const FontChar character = font.ReadChar(rest);
        width += character.width;
        rest = rest.subspan(character.length);
    }
    return width * size / 1000;
}

}  // namespace vnx::PDF
