/*
 * Keeps drawn glyphs as bitmaps, all in the one buffer m_bytes, and hands out views of them.
 * Select names the current strike, and Get looks a glyph up there by character code and
 * quarter-pixel phase. On a miss, TakeOrDraw copies it from the document's shared bitmaps or has
 * the Source draw it into memory from Allocate. Since m_bytes may move or be emptied, a view lasts
 * only until the next Get.
 */
#include "PDF/Render/PDFAGG/Text/GlyphBitmapCache.h"

#include <cmath>

#include "PDF/Render/PDFAGG/Text/SharedGlyphBitmaps.h"

namespace vnx::PDF {
namespace {

constexpr int e_phase_bits = 2, e_phases = 1 << e_phase_bits;
constexpr double e_farthest_origin = 1 << 24;
constexpr size_t e_max_bytes = 4 << 20;
constexpr size_t e_bytes_per_entry = 96;

}  // namespace

Common::Matrix2D GlyphBitmapCache::Select(uint64_t font, const Common::Matrix2D& mtx, int components,
                                          uint64_t variant) {
    // The clamp keeps huge values within the range of a float.
    const auto narrow = [](double value) { return static_cast<float>(std::clamp(value, -1e30, 1e30)); };
    const Strike strike{
        font, variant, components, {narrow(mtx.m_a), narrow(mtx.m_b), narrow(mtx.m_c), narrow(mtx.m_d)}
    };
    if (strike != m_strike) {
        m_strike = strike;
        mp_glyphs = nullptr;
    }
    // Glyphs are drawn by the narrowed values, the same that identify the strike.
    return {strike.mtx[0], strike.mtx[1], strike.mtx[2], strike.mtx[3], 0, 0};
}

GlyphBitmapCache::Glyphs& GlyphBitmapCache::GetCurrentGlyphs() {
    // All strikes go at once, and mp_glyphs with them, as it points into m_strikes. The check
    // comes before a glyph is added, so the total may pass the limit until the next call.
    if (m_bytes.size() + m_entry_count * e_bytes_per_entry > e_max_bytes) {
        m_strikes.clear();
        m_bytes.clear();
        m_entry_count = 0;
        mp_glyphs = nullptr;
    }
    if (!mp_glyphs)
        mp_glyphs = &m_strikes[m_strike];
    return *mp_glyphs;
}

std::optional<PixelBuffer> GlyphBitmapCache::Get(uint32_t char_code, Point origin, Source&& source) {
    // Written as a negation so that NaN is refused too. The limit keeps the quarter-pixel
    // positions below within an int.
    if (!(std::abs(origin.x) < e_farthest_origin && std::abs(origin.y) < e_farthest_origin))
        return std::nullopt;
    const auto x = static_cast<int>(std::lrint(origin.x * e_phases));
    const auto y = static_cast<int>(std::lrint(origin.y * e_phases));
    // An x of 10.3 becomes 41 quarters, which is pixel 10 and phase 1. An x of -0.3 becomes -1,
    // which is pixel -1 and phase 3, so the phase is never negative.
    const int x_phase = x & (e_phases - 1), y_phase = y & (e_phases - 1);
    const uint64_t key = (uint64_t{char_code} * e_phases + x_phase) * e_phases + y_phase;

    Glyphs& glyphs = GetCurrentGlyphs();
    auto entry = glyphs.find(key);
    if (entry == glyphs.end()) {
        // Cleared so that a Source that fails before allocating doesn't leave the box of the glyph
        // before. The failure is stored as well, and the glyph isn't tried again while the entry
        // lasts.
        m_allocated = {};
        const bool is_kept = TakeOrDraw(key, {1.0 * x_phase / e_phases, 1.0 * y_phase / e_phases}, source);
        entry = glyphs.emplace(key, Glyph{m_allocated.box, m_allocated.offset, is_kept}).first;
        ++m_entry_count;
    }
    if (!entry->second.is_kept)
        return std::nullopt;
    return View(entry->second, x >> e_phase_bits, y >> e_phase_bits);
}

bool GlyphBitmapCache::TakeOrDraw(uint64_t key, Point origin, Source& source) {
    SharedGlyphBitmaps* shared = source.GetShared();
    if (!shared)
        return source.Draw(*this, origin);
    // This key has neither variant nor components, so a Source may offer shared bitmaps only if
    // its pixels don't depend on them.
    const SharedGlyphBitmaps::Key shared_key{m_strike.font, m_strike.mtx, key};
    if (const auto drawn = shared->Find(shared_key)) {
        m_allocated = {drawn->box, m_bytes.size()};
        m_bytes.insert(m_bytes.end(), drawn->covers.begin(), drawn->covers.end());
        return true;
    }
    if (!source.Draw(*this, origin))
        return false;
    // The span runs to the end of m_bytes, so the glyph just drawn must be the last thing
    // allocated.
    shared->Add(shared_key, m_allocated.box, std::span(m_bytes).subspan(m_allocated.offset));
    return true;
}

PixelBuffer GlyphBitmapCache::Allocate(PixelBox box) {
    box.x2 += -box.Width() & 3;  // the compositor takes four pixels at a time
    m_allocated = {box, m_bytes.size()};
    m_bytes.resize(m_bytes.size() + box.Area() * m_strike.components);
    return View(m_allocated, 0, 0);
}

PixelBuffer GlyphBitmapCache::View(const Glyph& glyph, int x, int y) {
    const PixelBox& box = glyph.box;
    return {
        m_bytes.data() + glyph.offset, box.Width() * m_strike.components,
        PixelBox{box.x1 + x, box.y1 + y, box.x2 + x, box.y2 + y},
        m_strike.components
    };
}

}  // namespace vnx::PDF
