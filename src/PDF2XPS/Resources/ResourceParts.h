#pragma once

#include <cmath>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>

#include "Common/ScopeExit.h"
#include "PDF/CharData.h"
#include "PDF/Font/Font.h"
#include "PDF/Font/Writing/PDF2XPSFontMap.h"
#include "PDF2XPS/PackageWriter.h"
#include "PDF2XPS/PageOptions.h"

namespace vnx::pdf2xps {

/// The widths of letters in the font that is written. Glyphs of a Type 3 font are drawn by themselves; the font for it
/// has only blanks, which are as wide, so that the text can be found.
class WrittenAdvances {
public:
    explicit WrittenAdvances(const PDF::Font& font);
    /// In hundredths of an em. Fonts count in whole units.
    double Get(uint32_t char_code) const {
        return std::trunc(m_font.GetWidth(char_code) * m_scale) / m_units_per_em * 100;
    }

private:
    PDF::Font m_font;
    double m_units_per_em, m_scale;
};

/// What becomes a part of its own: fonts, pictures and dictionaries. A part has its name from the moment that a page
/// needs it, and is written later. Each name is complete, with its folder.
class ResourceParts {
public:
    using Write = std::function<void(Filters::FilterWriter& part)>;
    /// Names of parts.
    using Uses = std::set<std::string>;

    /// What fails is noted with `doc`.
    ResourceParts(const SDF::SDFDoc& doc, const PageOptions& options, xps::WriteContext& context,
                  PackageWriter& package);
    ~ResourceParts();

    /// The part that was announced under the key, or else a new one, which `write` fills later. An empty key is shared
    /// by nobody. `kind` is `e_png`, `e_jpeg`, `e_tiff` or `e_dictionary`. What `write` refers to must live as long as
    /// the document. Without it, the caller writes the part.
    std::string Use(const std::string& key, xps::WriteContext::PartKind kind, Write write);
    /// The font that has the character. Begin a new run where that is another one than before.
    PDF2XPSFontMap::UsedChar UseChar(const PDF::Font& font, const PDF::CharData& character) {
        return m_fonts.AddChar(font, character.char_code, static_cast<int>(character.bytes));
    }
    std::string UseFont(const XPSFont& font);

    /// What `work` uses is recorded in `uses` alone.
    template <class Work>
    void Record(Uses& uses, Work&& work) {
        const Common::ScopeExit restore([this, outer = std::exchange(mp_uses, &uses)] { mp_uses = outer; });
        work();
    }
    /// For what was recorded once and shows up again.
    void UseAgain(const Uses& uses) { mp_uses->insert(uses.begin(), uses.end()); }
    /// Those of the present page. In the order of their names, which is the same in every run but for fonts.
    const Uses& GetPageUses() const { return m_page_uses; }

    void BeginPage();
    /// Forgets what came with the page and isn't written. Its numbers aren't used again.
    void DiscardPage();

    /// Fonts first. One that fails is noted, and has a stand-in: a blank picture, or blank letters. False when there is
    /// none left.
    bool WriteNext();

private:
    struct Part {
        std::string key, name;
        xps::WriteContext::PartKind kind;
        Write write;
        int page;  ///< that needed it first
    };

    void WriteFont(const XPSFont& font);
    void WritePart(const Part& part);

    const SDF::SDFDoc& m_doc;
    xps::WriteContext& m_context;
    PackageWriter& m_package;
    PDF2XPSFontMap m_fonts;
    std::map<std::string, std::string> m_names;  ///< by key
    std::deque<Part> m_pending;
    size_t m_pending_before_page = 0;
    Uses m_page_uses;
    Uses* mp_uses = &m_page_uses;
};

}  // namespace vnx::pdf2xps
