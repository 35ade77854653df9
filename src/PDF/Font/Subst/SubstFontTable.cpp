#include "PDF/Font/Subst/SubstFontTable.h"

#include <freetype/freetype.h>

#include "Common/Exception.h"
#include "FontSupport/FreeTypeLibrary.h"
#include "PDF/Font/FontName.h"

namespace vnx::PDF::Fnt {

SubstFontTable& SubstFontTable::Get() {
    static SubstFontTable* const table = new SubstFontTable;
    return *table;
}

bool SubstFontTable::AddFontSubstEntry(const std::string& name, const std::string& path) {
    FT::FreeTypeLibrary& library = FT::FreeTypeLibrary::GetShared();
    const FT::FacePtr probe = library.OpenFileFace(path, -1);
    if (!probe || probe->num_faces < 1)
        return false;

    const FontName wanted(name);
    std::optional<uint32_t> best;
    const std::unique_lock lock(m_mutex);
    for (uint32_t index = 0; index < probe->num_faces; ++index) {
        const FT::FacePtr face = library.OpenFileFace(path, index);
        if (!face)
            continue;
        FontName found(face->family_name ? face->family_name : "");
        found.bold = found.bold || (face->style_flags & FT_STYLE_FLAG_BOLD);
        found.italic = found.italic || (face->style_flags & FT_STYLE_FLAG_ITALIC);

        const std::string style = found.GetStyleWords();
        FindOrAdd(found.family, {path, index})[style.empty() ? "Regular" : style] = {path, index};
        if (found.family == wanted.family && (!best || style == wanted.GetStyleWords()))
            best = index;
    }
    FindOrAdd(name, {path, best.value_or(0)});
    return true;
}

SubstFontTable::SubstStyleMap& SubstFontTable::FindOrAdd(const std::string& name, const SubstFace& regular) {
    SubstStyleMap& styles = m_families[name];
    if (styles.empty())
        styles["Regular"] = regular;
    return styles;
}

void SubstFontTable::SetOrdering(Font::CharacterOrdering ordering, const std::string& path) {
    VNX_CHECK(static_cast<size_t>(ordering) < m_orderings.size(), "Unknown character ordering");
    const std::unique_lock lock(m_mutex);
    m_orderings[ordering] = SubstFace{path};
}

std::optional<SubstFace> SubstFontTable::FindFontSubst(const std::string& name) const {
    const FontName wanted(name);
    const std::shared_lock lock(m_mutex);
    auto family = m_families.find(name);
    if (family == m_families.end())
        family = m_families.find(wanted.family);
    if (family == m_families.end())
        return std::nullopt;

    const SubstStyleMap& styles = family->second;
    for (const std::string& style :
         {wanted.style.empty() ? "Regular" : wanted.style, wanted.GetStyleWords(),
          std::string(wanted.italic ? "Italic" : ""), std::string(wanted.bold ? "Bold" : "")}) {
        if (const auto found = styles.find(style); found != styles.end())
            return found->second;
    }
    return styles.begin()->second;
}

std::optional<SubstFace> SubstFontTable::FindOrdering(Font::CharacterOrdering ordering) const {
    const std::shared_lock lock(m_mutex);
    return m_orderings[ordering];
}

}  // namespace vnx::PDF::Fnt
