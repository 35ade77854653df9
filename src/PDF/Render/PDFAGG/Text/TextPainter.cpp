#include "PDF/Render/PDFAGG/Text/TextPainter.h"

#include <cstring>

#include "PDF/Font/GlyphOutlineCache.h"
#include "PDF/Render/PDFAGG/Compositor/OverlapAnalysis.h"
#include "PDF/Render/PDFAGG/Painters/ContentPainter.h"
#include "PDF/Render/PDFAGG/Paths/PathOutliner.h"
#include "PDF/Render/PDFAGG/Text/GlyphBitmapCache.h"
#include "PDF/Render/PDFAGG/Text/SharedGlyphBitmaps.h"
#include "PDF/Render/PDFAGG/Text/Type3Painter.h"

namespace vnx::PDF {
namespace {

/// Few glyphs reach further from their origin than so many ems.
constexpr double e_usual_reach = 4;

/// The curves of a glyph are a few pixels long, and look angular at the usual tolerance of half a pixel.
constexpr double e_glyph_fineness = 4;

/// Scan-converts the outline of a glyph into the cache.
class GlyphCoverage final : public GlyphBitmapCache::Source {
public:
    GlyphCoverage(Surface& surface, const Font& font, uint32_t char_code, const Common::Matrix2D& strike)
        : m_surface(surface), m_font(font), m_char_code(char_code), m_strike(strike) {}

    bool Draw(GlyphBitmapCache& cache, Point origin) override {
        RenderContext& context = m_surface.GetContext();
        const CachedGlyphOutline& outline = context.GetGlyphOutlines().GetGlyph(m_font, m_char_code);
        Common::Matrix2D mtx = m_strike;
        mtx.Translate(origin.x, origin.y);
        if (!GlyphBitmapCache::room.ContainsRect(TransformRect(outline.box, mtx)))
            return false;

        ScanConverter& shape = m_surface.GetShape();
        shape.Reset(GlyphBitmapCache::room);
        context.GetOutliner().AddFill(shape, {outline.path.operators, outline.path.points}, mtx, e_glyph_fineness);
        const PixelBuffer covers = cache.Allocate(shape.Rewind());
        context.Spend(shape.GetCellCount(), RenderContext::e_cells);
        for (CoverRow row; shape.NextRow(row);) {
            for (const CoverSpan& span : row.spans) {
                if (span.covers)
                    std::memcpy(covers.At(span.x, row.y), span.covers, span.length);
                else
                    std::memset(covers.At(span.x, row.y), span.cover, span.length);
            }
        }
        return true;
    }

    SharedGlyphBitmaps* GetShared() const override {
        return m_surface.GetContext().gamma ? nullptr : SharedGlyphBitmaps::Of(m_font);
    }

private:
    Surface& m_surface;
    const Font& m_font;
    uint32_t m_char_code;
    const Common::Matrix2D& m_strike;
};

void AppendTransformed(PathData& to, const PathData& path, const Common::Matrix2D& mtx) {
    to.operators.insert(to.operators.end(), path.operators.begin(), path.operators.end());
    for (size_t i = 0; i + 1 < path.points.size(); i += 2) {
        const Point point = mtx.Mult(Point{path.points[i], path.points[i + 1]});
        to.points.insert(to.points.end(), {point.x, point.y});
    }
}

}  // namespace

/// Where the glyphs of one text element go.
class TextPainter::GlyphPlacement {
public:
    GlyphPlacement(const Element& text, const Common::Matrix2D& device_mtx)
        : m_text_to_user(text.GetTextMatrix()), m_text_to_device(device_mtx * text.GetCTM() * m_text_to_user) {
        const GState& state = *text.GetGState();
        m_units_per_em = state.GetFont().GetUnitsPerEm();
        m_y_scale = -state.GetFontSize() / m_units_per_em;
        m_x_scale = -m_y_scale * state.GetHorizontalScale() / 100;
    }

    /// From the units of the font.
    Common::Matrix2D ToUser(const CharData& c) const { return m_text_to_user * ToText(c); }
    Common::Matrix2D ToDevice(const CharData& c) const { return m_text_to_device * ToText(c); }

    Point GetDeviceOrigin(const CharData& c) const { return m_text_to_device.Mult(Point{c.x, c.y}); }

    /// Where the origins of nearly all glyphs lie that can be seen through `clip`.
    CommonRect GetUsualOrigins(const CommonRect& clip) const {
        const Common::Matrix2D m = ToDevice({});
        const double em = m_units_per_em * (std::abs(m.m_a) + std::abs(m.m_b) + std::abs(m.m_c) + std::abs(m.m_d)) / 2;
        return Grown(clip, e_usual_reach * em + 1);
    }

private:
    Common::Matrix2D ToText(const CharData& c) const { return {m_x_scale, 0, 0, m_y_scale, c.x, c.y}; }

    Common::Matrix2D m_text_to_user, m_text_to_device;
    double m_units_per_em, m_x_scale, m_y_scale;
};

TextPainter::TextPainter(ContentPainter& painter) : m_painter(painter), m_surface(painter.GetSurface()) {}

void TextPainter::Begin() {
    m_is_open = true;
    m_is_clipping = false;
    m_clip.Clear();
}

void TextPainter::End() {
    if (!m_is_open)
        m_surface.GetContext().Report("Bad text block");
    m_is_open = m_is_clipping = false;

    // An object that showed only blanks doesn't clip at all.
    if (m_clip.operators.empty())
        return;
    ScanConverter& shape = m_surface.BeginShape();
    m_surface.GetContext().GetOutliner().AddFill(shape, {m_clip.operators, m_clip.points}, {});
    m_clip.Clear();
    m_surface.GetClip().IntersectPath(shape, ToRect(shape.Rewind()));
}

void TextPainter::Draw(Element& text) {
    if (!m_is_open)
        m_surface.GetContext().Report("Bad text block");
    if (text.GetChars().empty())
        return;
    if (text.GetGState()->GetFont().GetType() == Font::e_Type3)
        DrawType3Text(m_painter, text);
    else
        DrawOutlineGlyphs(text);
}

void TextPainter::DrawOutlineGlyphs(Element& text) {
    const GState& state = *text.GetGState();
    const GState::TextRenderingMode mode = state.GetTextRenderMode();
    if (mode == GState::e_invisible_text)
        return;
    const bool is_known_mode = mode >= GState::e_fill_text && mode <= GState::e_clip_text;
    const PathPaint paint{.fill = text.IsFilled() || !is_known_mode, .stroke = text.IsStroked(), .is_glyph = true};
    m_is_clipping |= is_known_mode && mode >= GState::e_fill_clip_text;

    const GlyphPlacement placement(text, m_surface.GetDeviceMatrix());
    if (m_is_clipping)
        AddToClip(text, placement);
    if (!text.IsOCVisible())
        return;

    OverlapAnalysis* analysis = m_surface.GetPixFmt().GetAnalysis();
    if (analysis)
        MarkForAnalysis(*analysis, state, paint);
    const PixelBox area = m_surface.GetClip().GetPixelBox();
    if (!(paint.fill || paint.stroke) || area.IsEmpty() || !m_painter.PrepareCompositing(state, area))
        return;

    if (!paint.stroke && !analysis && !IsPattern(state, GState::e_fill))
        return PaintFromCache(text, placement);
    for (const CharData& character : text.GetChars())
        PaintOutline(text, placement, character, paint);
}

/// The way of nearly all text: filled with one colour.
void TextPainter::PaintFromCache(Element& text, const GlyphPlacement& placement) {
    const Common::Matrix2D glyph_to_device = placement.ToDevice({});
    if (!IsInvertible(glyph_to_device))
        return;
    RenderContext& context = m_surface.GetContext();
    const Font& font = text.GetGState()->GetFont();
    GlyphBitmapCache& cache = context.GetGlyphBitmaps();
    const Common::Matrix2D strike = cache.Select(font.GetSerialNumber(), glyph_to_device);

    const CommonRect clip = m_surface.GetClip().GetRect(), near = placement.GetUsualOrigins(clip);
    const auto reaches_clip = [&](const CharData& c) {
        const CommonRect& box = context.GetGlyphOutlines().GetGlyph(font, c.char_code).box;
        return BoxesTouch(clip, Grown(TransformRect(box, placement.ToDevice(c)), 1));
    };
    const SolidPaint paint(m_surface, *text.GetGState(), GState::e_fill);
    for (const CharData& character : text.GetChars()) {
        const Point origin = placement.GetDeviceOrigin(character);
        if (!BoxesTouch(near, {origin.x, origin.y, origin.x, origin.y}) && !reaches_clip(character))
            continue;
        const uint32_t code = character.char_code;
        if (const auto covers = cache.Get(code, origin, GlyphCoverage(m_surface, font, code, strike))) {
            m_surface.FillCoverage(*covers, paint.GetColor());
        } else {
            const PathData& outline = context.GetGlyphOutlines().GetGlyph(font, code).path;
            context.GetOutliner().AddFill(m_surface.BeginShape(), {outline.operators, outline.points},
                                          placement.ToDevice(character));
            m_surface.FillSolid(paint.GetColor());
        }
    }
}

void TextPainter::PaintOutline(Element& text, const GlyphPlacement& placement, const CharData& character,
                               PathPaint paint) {
    const CachedGlyphOutline& outline =
        m_surface.GetContext().GetGlyphOutlines().GetGlyph(text.GetGState()->GetFont(), character.char_code);
    if (outline.path.operators.empty())
        return;

    // How far a stroke reaches is not known here.
    const CommonRect box = TransformRect(outline.box, placement.ToDevice(character));
    if (!paint.stroke && !BoxesTouch(box, m_surface.GetClip().GetRect())) {
        OverlapAnalysis* analysis = m_surface.GetPixFmt().GetAnalysis();
        if (analysis && BoxesTouch(box, ToRect(m_surface.GetContext().page_box)))
            analysis->MarkElement(OverlapAnalysis::e_clipped);
        return;
    }

    m_glyph.Clear();
    AppendTransformed(m_glyph, outline.path, placement.ToUser(character));
    paint.path = {m_glyph.operators, m_glyph.points};
    DrawPath(m_surface, text, paint);
}

void TextPainter::AddToClip(Element& text, const GlyphPlacement& placement) {
    GlyphOutlineCache& outlines = m_surface.GetContext().GetGlyphOutlines();
    for (const CharData& character : text.GetChars())
        AppendTransformed(m_clip, outlines.GetGlyph(text.GetGState()->GetFont(), character.char_code).path,
                          placement.ToDevice(character));
}

void TextPainter::MarkForAnalysis(OverlapAnalysis& analysis, const GState& state, const PathPaint& paint) const {
    const AnalysisSettings& settings = m_surface.GetContext().options.analysis;
    const bool has_pattern =
        (paint.fill && IsPattern(state, GState::e_fill)) || (paint.stroke && IsPattern(state, GState::e_stroke));
    if (m_is_clipping)
        analysis.MarkElement(OverlapAnalysis::e_clipped);
    else if ((settings.mark_pattern_text && has_pattern) || (settings.mark_stroked_text && paint.stroke))
        analysis.MarkElement(OverlapAnalysis::e_special_paint);
}

}  // namespace vnx::PDF
