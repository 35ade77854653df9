#include "PDF/Font/SharedOutlines.h"

#include "Common/LockBriefly.h"

namespace vnx::PDF::Fnt {

SharedOutlines::OutlinePtr SharedOutlines::Get(uint32_t char_code, const std::function<CachedGlyphOutline()>& load) {
    if (OutlinePtr known = Find(char_code))
        return known;
    const auto loading = Common::LockBriefly(m_load_mutex);
    if (OutlinePtr loaded_meanwhile = Find(char_code))
        return loaded_meanwhile;
    auto outline = std::make_shared<const CachedGlyphOutline>(load());

    constexpr size_t e_max_glyphs = 512;
    const auto lock = Common::LockBriefly(m_mutex);
    if (m_outlines.size() == e_max_glyphs)
        m_outlines.clear();
    return m_outlines[char_code] = std::move(outline);
}

SharedOutlines::OutlinePtr SharedOutlines::Find(uint32_t char_code) {
    const auto lock = Common::LockBriefly(m_mutex);
    const auto found = m_outlines.find(char_code);
    return found != m_outlines.end() ? found->second : nullptr;
}

}  // namespace vnx::PDF::Fnt
