#pragma once

#include "PDF/Font/FontProgram.h"
#include "PDF/Font/Subst/FontSubst.h"

namespace vnx::PDF::Fnt {

/// A font file that the host chose. Its glyphs are narrowed only where their ink wouldn't fit.
class FileSubstitute final : public FontSubst {
public:
    explicit FileSubstitute(std::unique_ptr<FontProgram> program);

    uint16_t GetUnitsPerEm() const override { return mp_program->GetUnitsPerEm(); }
    bool GetGlyphPath(const SubstGlyph& glyph, PathData& path, bool conics2cubics) override;
    uint32_t GetGlyphWidth(char32_t character) override;
    void InitDescriptor(SDF::Obj& descriptor) override;

private:
    std::unique_ptr<FontProgram> mp_program;
};

}  // namespace vnx::PDF::Fnt
