#include "PDF/Font/CharacterCollection.h"

#include "Common/Ascii.h"
#include "PDF/Font/FontImpl.h"
#include "PDF/Font/FontName.h"

namespace vnx::PDF::Fnt {

CharacterCollection::CharacterCollection(const SDF::Obj& font_dict) {
    if (const SDF::Obj* info = font_dict.FindDict("CIDSystemInfo")) {
        registry = GetNameOrString(info->FindObj("Registry"));
        ordering = GetNameOrString(info->FindObj("Ordering"));
    }
}

Font::CharacterOrdering CharacterCollection::GetOrdering() const {
    static constexpr std::pair<std::string_view, Font::CharacterOrdering> prefixes[] = {
        {"japan2", Font::e_Japan2},
        {"japan",  Font::e_Japan1},
        {"korea",  Font::e_Korea1},
        {"cns1",   Font::e_CNS1  },
        {"gb1",    Font::e_GB1   },
    };
    for (const auto& [prefix, value] : prefixes)
        if (Ascii::ToLowerCase(ordering).starts_with(prefix))
            return value;
    return Font::e_Identity;
}

}  // namespace vnx::PDF::Fnt
