#pragma once

#include <map>
#include <optional>

#include "PDF/Font/FontProgram.h"
#include "PDF/Font/Subst/FontSubst.h"
#include "Platform/SystemFonts.h"

namespace vnx::PDF::Fnt {

/// The installed font that is most like the one a document names, made bold or slanted where no such face is
/// installed. Characters that it lacks come from other installed fonts. A glyph is narrowed or centred to fit the
/// document's width.
class SystemSubstitute final : public FontSubst {
public:
    /// Null when no font is installed.
    static std::unique_ptr<SystemSubstitute> Create(const FontImpl& font);
    /// What the machine is asked for in place of `font`.
    static Platform::SystemFontRequest MakeRequest(const FontImpl& font);

    SystemSubstitute(std::string_view font_name, Platform::SystemFontRequest request, const Platform::SystemFont& face);

    bool GetGlyphPath(const SubstGlyph& glyph, PathData& path, bool conics2cubics) override;
    uint32_t GetGlyphWidth(char32_t character) override;
    void InitDescriptor(SDF::Obj& descriptor) override;

private:
    struct Glyph {
        const Platform::SystemFont* face;
        FontProgram* program;
        uint32_t index;
    };

    /// Null when the file can't be read.
    FontProgram* Open(const Platform::SystemFont& face);
    std::optional<Glyph> FindGlyph(const Platform::SystemFont* face, char32_t character);
    std::optional<Glyph> FindGlyph(char32_t character);
    std::optional<Glyph> FindGlyph(const SubstGlyph& wanted);

    std::string m_font_name;  ///< in lower case
    Platform::SystemFontRequest m_request;
    const Platform::SystemFont& m_face;
    bool m_is_same_font;                                   ///< and so has the glyph indices that the document means
    std::vector<const Platform::SystemFont*> m_fallbacks;  ///< those that have helped out so far
    std::map<const Platform::SystemFont*, std::unique_ptr<FontProgram>> m_programs;
};

}  // namespace vnx::PDF::Fnt
