#include "PDF/Font/Subst/FileSubstitute.h"

#include "Common/Numeric.h"
#include "FontSupport/FontCommon.h"
#include "PDF/Font/FontDescriptor.h"
#include "PDF/Geometry/PathBounds.h"

namespace vnx::PDF::Fnt {

FileSubstitute::FileSubstitute(std::unique_ptr<FontProgram> program) : mp_program(std::move(program)) {
    FontSupport::SelectBestCharmap(mp_program->GetFace());
}

bool FileSubstitute::GetGlyphPath(const SubstGlyph& glyph, PathData& path, bool conics2cubics) {
    const uint32_t index =
        glyph.is_glyph_index ? glyph.code : FontSupport::FindGlyph(mp_program->GetFace(), glyph.code);
    if (!mp_program->GetOutline(index, path, conics2cubics))
        return false;

    // Combining accents have no width of their own, and must not vanish for that.
    if (CommonRect ink; glyph.width > 0 && CalcPathBBox(path.points, path.operators, ink)) {
        if (const double ink_width = mp_program->ToThousandths(ink.Width()); ink_width > glyph.width)
            path.Transform({glyph.width / ink_width, 0, 0, 1, 0, 0});
    }
    return true;
}

uint32_t FileSubstitute::GetGlyphWidth(char32_t character) {
    const uint32_t glyph = FontSupport::FindGlyph(mp_program->GetFace(), character);
    return Common::SaturateCast<uint32_t>(FontSupport::GetGlyphWidth(mp_program->GetFace(), glyph).value_or(0));
}

void FileSubstitute::InitDescriptor(SDF::Obj& descriptor) { FontDescriptor(*mp_program).Write(descriptor); }

}  // namespace vnx::PDF::Fnt
