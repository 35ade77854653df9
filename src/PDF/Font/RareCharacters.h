#pragma once

#include <string>

#include "Common/UString.h"
#include "SDF/Obj.h"

/// The composite fonts that we make for a text have Unicode values for codes. Characters beyond U+FFFF take the codes
/// of surrogates, which are no characters: the descendant font lists them until the document is saved.
namespace vnx::PDF::Fnt {

inline constexpr uint32_t e_first_rare_code = 0xD800, e_num_rare_codes = 0x800;

/// Pairs of surrogates, in the order of their codes.
inline std::u16string ReadRareCharacters(const SDF::Obj& descendant) {
    const SDF::Obj* characters = descendant.FindObj("_Characters", SDF::Obj::e_string);
    return characters ? std::u16string(characters->GetAsPDFText().View()) : std::u16string();
}

inline void WriteRareCharacters(SDF::Obj& descendant, std::u16string_view characters) {
    if (!characters.empty())
        descendant.PutText("_Characters", UString(characters));
}

}  // namespace vnx::PDF::Fnt
