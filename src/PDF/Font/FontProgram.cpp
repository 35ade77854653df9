#include "PDF/Font/FontProgram.h"

#include <freetype/freetype.h>
#include <freetype/ftoutln.h>

#include "Common/MemoryWatch.h"
#include "FontSupport/FontCommon.h"
#include "FontSupport/FreeTypeLibrary.h"
#include "PDF/Font/Tables/GlyphNames.h"

namespace vnx::PDF::Fnt {
namespace {

/// Hinting at this size assembles the glyphs but moves no point visibly.
constexpr int e_hinted_pixels_per_em = 4096;

/// Receives the segments of one outline from FreeType.
class OutlineSink {
public:
    OutlineSink(PathData& path, bool conics2cubics, double scale)
        : m_path(path), m_conics2cubics(conics2cubics), m_scale(scale) {}

    bool Decompose(FT_Outline& outline) {
        // With all the room that the worst outline needs, nothing throws inside FreeType's frames.
        const size_t segments = outline.n_points + 3 * outline.n_contours + 1;
        m_path.operators.reserve(m_path.operators.size() + segments);
        m_path.points.reserve(m_path.points.size() + 6 * segments);

        static constexpr FT_Outline_Funcs callbacks = {MoveTo, LineTo, ConicTo, CubicTo, 0, 0};
        if (FT_Outline_Decompose(&outline, &callbacks, this))
            return false;
        m_path.Close();
        return true;
    }

private:
    Point Convert(const FT_Vector* point) const { return {point->x * m_scale, -point->y * m_scale}; }

    static int MoveTo(const FT_Vector* to, void* user) {
        auto& sink = *static_cast<OutlineSink*>(user);
        if (!sink.m_path.operators.empty())
            sink.m_path.Close();
        sink.m_pen = sink.Convert(to);
        sink.m_path.MoveTo(sink.m_pen.x, sink.m_pen.y);
        return 0;
    }

    static int LineTo(const FT_Vector* to, void* user) {
        auto& sink = *static_cast<OutlineSink*>(user);
        sink.m_pen = sink.Convert(to);
        sink.m_path.LineTo(sink.m_pen.x, sink.m_pen.y);
        return 0;
    }

    static int ConicTo(const FT_Vector* control, const FT_Vector* to, void* user) {
        auto& sink = *static_cast<OutlineSink*>(user);
        const Point from = sink.m_pen, c = sink.Convert(control), end = sink.Convert(to);
        if (sink.m_conics2cubics)
            sink.m_path.CubicTo((from.x + 2 * c.x) / 3, (from.y + 2 * c.y) / 3, (2 * c.x + end.x) / 3,
                                (2 * c.y + end.y) / 3, end.x, end.y);
        else
            sink.m_path.ConicTo(c.x, c.y, end.x, end.y);
        sink.m_pen = end;
        return 0;
    }

    static int CubicTo(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* user) {
        auto& sink = *static_cast<OutlineSink*>(user);
        const Point c1 = sink.Convert(control1), c2 = sink.Convert(control2);
        sink.m_pen = sink.Convert(to);
        sink.m_path.CubicTo(c1.x, c1.y, c2.x, c2.y, sink.m_pen.x, sink.m_pen.y);
        return 0;
    }

    PathData& m_path;
    bool m_conics2cubics;
    double m_scale;
    Point m_pen;
};

}  // namespace

FontProgram::FontProgram(std::vector<uint8_t> data, bool is_tricky)
    : m_data(std::move(data)), m_face(FT::FreeTypeLibrary::GetShared().OpenFace(m_data)) {
    PrepareHinting(is_tricky);
}

FontProgram::FontProgram(FT::FacePtr face, bool is_tricky) : m_face(std::move(face)) { PrepareHinting(is_tricky); }

std::unique_ptr<FontProgram> FontProgram::OpenFile(const std::string& path, long index) {
    FT::FacePtr face = FT::FreeTypeLibrary::GetShared().OpenFileFace(path, index);
    return std::unique_ptr<FontProgram>(face ? new FontProgram(std::move(face), false) : nullptr);
}

void FontProgram::PrepareHinting(bool is_tricky) {
    const Common::MemoryWatch memory;
    m_is_hinted = (is_tricky || FT_IS_TRICKY(m_face)) && !FT_Set_Pixel_Sizes(GetFace(), 0, e_hinted_pixels_per_em) &&
                  m_face->size->metrics.x_scale > 0;
    memory.Check();
}

uint16_t FontProgram::GetUnitsPerEm() const { return FontSupport::GetUnitsPerEm(GetFace()); }

bool FontProgram::GetOutline(uint32_t glyph, PathData& path, bool conics2cubics, int embolden) {
    const Common::MemoryWatch memory;
    const bool is_hinted = m_is_hinted && !FT_Load_Glyph(GetFace(), glyph, FT_LOAD_NO_BITMAP | FT_LOAD_NO_AUTOHINT);
    const bool is_loaded =
        is_hinted || !FT_Load_Glyph(GetFace(), glyph, FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP);
    memory.Check();
    if (!is_loaded || m_face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return false;

    const double scale = is_hinted ? 65536.0 / m_face->size->metrics.x_scale : 1;
    if (embolden)
        FT_Outline_EmboldenXY(&m_face->glyph->outline, static_cast<FT_Pos>(embolden / scale), 0);
    return OutlineSink(path, conics2cubics, scale).Decompose(m_face->glyph->outline);
}

std::string FontProgram::GetGlyphName(uint32_t glyph) const {
    char name[256];
    return FT_Get_Glyph_Name(GetFace(), glyph, name, sizeof name) ? "" : name;
}

uint32_t FontProgram::FindNamedGlyph(const char* name) {
    if (const uint32_t glyph = FT_Get_Name_Index(GetFace(), name))
        return glyph;

    // Producers write "uni00E4" or "afii10017" for what the program calls otherwise.
    const char32_t unicode = GlyphNameToUnicode(name);
    const FT_CharMap selected = m_face->charmap;
    if (!unicode || FT_Select_Charmap(GetFace(), FT_ENCODING_UNICODE))
        return 0;
    const uint32_t glyph = FT_Get_Char_Index(GetFace(), unicode);
    FT_Set_Charmap(GetFace(), selected);
    return glyph;
}

}  // namespace vnx::PDF::Fnt
