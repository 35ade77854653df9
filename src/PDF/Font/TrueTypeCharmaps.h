#pragma once

#include <cstdint>
#include <vector>

struct FT_CharMapRec_;
struct FT_FaceRec_;

namespace vnx::PDF::Fnt {

/// How the one-byte codes of a simple font find their glyphs in a TrueType program. PDF leaves this loosely defined
/// and producers differ, so the program's charmaps are asked in turn, the most likely first.
class TrueTypeCharmaps {
public:
    /// What the font's dictionary suggests.
    enum class Usage {
        e_names,           ///< a text font: its glyph names say what is meant
        e_mac_names,       ///< the same, with the encoding of the Macintosh
        e_symbolic_names,  ///< it names an encoding though it is symbolic
        e_codes            ///< the codes are those of the program
    };

    struct Code {
        uint8_t value;
        const char* name;    ///< null when the dictionary gives none
        char32_t character;  ///< what the name stands for, variants made plain
    };

    /// Leaves the first choice selected in the face.
    TrueTypeCharmaps(FT_FaceRec_* face, Usage usage);

    /// Whether the first choice is the Macintosh charmap.
    bool PrefersMac() const { return !m_charmaps.empty() && m_charmaps[0].kind == e_mac; }
    /// 0 when no charmap has it.
    uint32_t FindGlyph(const Code& code) const;

private:
    enum Kind { e_unicode, e_mac, e_symbol, e_other };

    struct Charmap {
        FT_CharMapRec_* handle;
        Kind kind;
    };

    static Kind GetKind(const FT_CharMapRec_& charmap);
    uint32_t FindByName(Kind kind, const Code& code) const;
    uint32_t FindInFirstChoice(const Code& code) const;

    FT_FaceRec_* mp_face;
    Usage m_usage;
    std::vector<Charmap> m_charmaps;
};

}  // namespace vnx::PDF::Fnt
