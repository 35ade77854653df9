#include "PDF/Content/ResourceCache.h"

#include "PDF/Font/FontImpl.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/SDFDoc.h"
#include "SDF/StandIns.h"

namespace vnx::PDF {
namespace {

Font BuildFont(SDF::Obj* font_dict) {
    Font font;
    if (SDF::SurviveDamage(*font_dict, [&] { font = Font(font_dict); }))
        return font;
    const Font::Type type = font_dict->IsDict() ? FontImpl::FindType(*font_dict) : Font::e_Type1;
    if (type <= Font::e_MMType1 && font_dict->GetDoc())
        return Font(SDF::GetDefaultFont(font_dict->GetDoc()->GetImpl()));
    return {};
}

}  // namespace

void ResourceCache::Clear() {
    m_fonts.clear();
    m_color_spaces.clear();
}

const Font& ResourceCache::GetFont(SDF::Obj* font_dict) {
    const auto found = m_fonts.find(font_dict);
    return found != m_fonts.end() ? found->second : m_fonts.emplace(font_dict, BuildFont(font_dict)).first->second;
}

const ColorSpace& ResourceCache::GetColorSpace(SDF::Obj* definition) {
    ColorSpace& space = m_color_spaces[definition];
    if (space.IsNull())
        space = ColorSpace(definition);
    return space;
}

}  // namespace vnx::PDF
