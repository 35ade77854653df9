/*
 * Keeps the coverage of small glyphs, one byte a pixel, in the one buffer m_covers. Select sets
 * the strike, and Get finds the glyph at its quarter-pixel phase or has Render scan-convert its
 * outline, then moves the box to the glyph's place on the device. Get relies on the Select before
 * it: the font it is given must be the selected one, because entries are stored under m_strike
 * whatever font is passed.
 */
#include "PDF/Render/PDFAGG/Text/GlyphCoverageCache.h"

#include <cmath>
#include <cstring>

#include "PDF/Font/Font.h"
#include "PDF/Render/PDFAGG/Geometry/PathOutliner.h"
#include "PDF/Render/PDFAGG/RenderContext.h"
#include "PDF/Render/PDFAGG/Text/GlyphOutlineCache.h"

namespace vnx::PDF {
namespace {

constexpr int e_phase_bits = 2, e_phases = 1 << e_phase_bits;
/// How far from its origin a glyph may reach, in pixels.
constexpr int e_reach = 128;
constexpr double e_farthest_origin = 1 << 24;
constexpr size_t e_max_bytes = 4 << 20;
constexpr size_t e_bytes_per_entry = 96;
/// The curves of a glyph are a few pixels long, and look angular at the usual tolerance of half a pixel.
constexpr double e_fineness = 4;

}  // namespace

void GlyphCoverageCache::Select(const Font& font, const Common::Matrix2D& mtx) {
    const auto narrow = [](double value) { return static_cast<float>(std::clamp(value, -1e30, 1e30)); };
    const Strike strike{
        font.GetSerialNumber(), {narrow(mtx.m_a), narrow(mtx.m_b), narrow(mtx.m_c), narrow(mtx.m_d)}
    };
    // For an unchanged strike mp_glyphs stays, which spares the map lookup for each glyph of a run
    // of text. Otherwise the next Get finds the strike's glyphs or starts an empty set.
    if (strike != m_strike) {
        m_strike = strike;
        mp_glyphs = nullptr;
    }
}

std::optional<PixelBuffer> GlyphCoverageCache::Get(RenderContext& context, const Font& font, uint32_t char_code,
                                                   Point origin) {
    // The negation also turns away NaN, which fails both comparisons.
    if (!(std::abs(origin.x) < e_farthest_origin && std::abs(origin.y) < e_farthest_origin))
        return std::nullopt;
    // When glyphs and their estimated bookkeeping pass the limit, everything is dropped. This must
    // happen before the lookup, as it would leave an entry already found dangling.
    if (m_covers.size() + m_entry_count * e_bytes_per_entry > e_max_bytes) {
        m_strikes.clear();
        m_covers.clear();
        m_entry_count = 0;
        mp_glyphs = nullptr;
    }
    if (!mp_glyphs)
        mp_glyphs = &m_strikes[m_strike];

    const auto x = static_cast<int>(std::lrint(origin.x * e_phases)),
               y = static_cast<int>(std::lrint(origin.y * e_phases));
    const int x_phase = x & (e_phases - 1), y_phase = y & (e_phases - 1);
    // The low four bits are the two phases, so one character has up to 16 bitmaps. Code 65 at
    // phases 1 and 2 gives (65 * 4 + 1) * 4 + 2 = 1046.
    const uint64_t key = (uint64_t{char_code} * e_phases + x_phase) * e_phases + y_phase;
    auto entry = mp_glyphs->find(key);
    if (entry == mp_glyphs->end()) {
        const Point phase{double{1} * x_phase / e_phases, double{1} * y_phase / e_phases};
        // A glyph that is too large gets an entry too, so its outline isn't measured again each
        // time.
        entry = mp_glyphs->emplace(key, Render(context, font, char_code, phase)).first;
        ++m_entry_count;
    }

    const Glyph& glyph = entry->second;
    if (glyph.is_too_large)
        return std::nullopt;
    // The shift rounds down for negative positions as well, which matches the phase: -5 quarters
    // are pixel -2 and phase 3.
    const int left = x >> e_phase_bits, top = y >> e_phase_bits;
    const PixelBox& box = glyph.box;
    return PixelBuffer{
        m_covers.data() + glyph.offset, box.Width(), PixelBox{box.x1 + left, box.y1 + top, box.x2 + left, box.y2 + top},
        1
    };
}

// Draws with the phase as the translation, so the box comes out relative to the pixel of the
// origin and serves wherever the glyph appears at that phase.
GlyphCoverageCache::Glyph GlyphCoverageCache::Render(RenderContext& context, const Font& font, uint32_t char_code,
                                                     Point origin) {
    const CachedGlyphOutline& outline = context.GetGlyphOutlines().GetGlyph(font, char_code);
    const auto& [a, b, c, d] = m_strike.mtx;
    const Common::Matrix2D mtx(a, b, c, d, origin.x, origin.y);
    const CommonRect room(-e_reach, -e_reach, e_reach, e_reach);
    if (!room.ContainsRect(TransformRect(outline.box, mtx)))
        return {.is_too_large = true};

    m_shape.Reset(room);
    m_shape.SetCoverageTable(context.gamma);
    context.GetOutliner().AddFill(m_shape, {outline.path.operators, outline.path.points}, mtx, e_fineness);

    // The compositor takes four pixels at a time.
    Glyph glyph{m_shape.Rewind(), m_covers.size()};
    // A width of 5 grows by 3 to 8, and one of 8 stays. The box is widened before IndexOf is used,
    // so that rows are laid out at the width that Get later gives as their stride.
    glyph.box.x2 += -glyph.box.Width() & 3;
    // The new bytes are zero, and the spans below fill in only what the glyph covers. Growing may
    // move the buffer, so glyphs are kept by offset and not by pointer.
    m_covers.resize(glyph.offset + glyph.box.Area());
    for (CoverRow row; m_shape.NextRow(row);) {
        for (const CoverSpan& span : row.spans) {
            uint8_t* covers = &m_covers[glyph.offset + glyph.box.IndexOf(span.x, row.y)];
            if (span.covers)
                std::memcpy(covers, span.covers, span.length);
            else
                std::memset(covers, span.cover, span.length);
        }
    }
    return glyph;
}

}  // namespace vnx::PDF
