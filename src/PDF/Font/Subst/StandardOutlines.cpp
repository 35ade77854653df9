#include "PDF/Font/Subst/StandardOutlines.h"

#include <algorithm>
#include <utility>

#include "Common/ByteOrder.h"

namespace vnx::PDF::Fnt {

StandardOutlines::StandardOutlines(std::vector<uint8_t> packed) : m_packed(std::move(packed)) {
    Common::ByteSpan rest = m_packed;
    const auto take = [&](size_t size) { return std::exchange(rest, rest.subspan(size)).first(size); };
    while (!rest.empty()) {
        const Common::ByteSpan sizes = take(5);
        m_glyphs.push_back({Common::AsText(take(sizes[0])), take(Common::ReadBigEndian(sizes, 1, 2)),
                            take(2 * Common::ReadBigEndian(sizes, 3, 2))});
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
