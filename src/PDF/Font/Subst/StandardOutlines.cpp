#include "PDF/Font/Subst/StandardOutlines.h"

#include <algorithm>
#include <utility>

#include "Common/ByteOrder.h"

namespace vnx::PDF::Fnt {

StandardOutlines::StandardOutlines(Common::ByteSpan packed) {
    const auto take = [&](size_t size) { return std::exchange(packed, packed.subspan(size)).first(size); };
    std::vector<std::pair<size_t, size_t>> sizes(Common::ReadBigEndian(take(2), 0, 2));
    m_glyphs.resize(sizes.size());
    for (size_t i = 0; i < sizes.size(); ++i) {
        const Common::ByteSpan header = take(5);
        sizes[i] = {Common::ReadBigEndian(header, 1, 2), 2 * Common::ReadBigEndian(header, 3, 2)};
        m_glyphs[i].name = Common::AsText(take(header[0]));
    }
    for (size_t i = 0; i < sizes.size(); ++i) {
        m_glyphs[i].operators = take(sizes[i].first);
        m_glyphs[i].coordinates = take(sizes[i].second);
    }
}

bool StandardOutlines::GetGlyphPath(std::string_view name, PathData& path) const {
    const auto glyph = std::ranges::lower_bound(m_glyphs, name, {}, &Glyph::name);
    if (glyph == m_glyphs.end() || glyph->name != name)
        return false;

    path.operators.assign(glyph->operators.begin(), glyph->operators.end());
    path.points.resize(glyph->coordinates.size() / 2);
    for (size_t i = 0; i < path.points.size(); ++i)
        path.points[i] = static_cast<int16_t>(glyph->coordinates[2 * i] << 8 | glyph->coordinates[2 * i + 1]);
    return true;
}

}  // namespace vnx::PDF::Fnt
