#pragma once

#include <array>
#include <map>
#include <optional>
#include <shared_mutex>
#include <string>

#include "PDF/Font/Font.h"

namespace vnx::PDF::Fnt {

/// One face of a font file.
struct SubstFace {
    std::string path;  ///< UTF-8
    uint32_t index = 0;
};

/// The files that the host wants in place of fonts which documents don't embed. Any thread may use it.
class SubstFontTable {
public:
    /// The one that substitution asks.
    static SubstFontTable& Get();

    /// Registers each face of the file under its family and style, and the most fitting one under `name`.
    /// False when the file holds no font.
    bool AddFontSubstEntry(const std::string& name, const std::string& path);
    /// For all CID fonts of that ordering; `e_Identity` also serves all simple fonts.
    void SetOrdering(Font::CharacterOrdering ordering, const std::string& path);

    /// By the whole name, else by its family and the nearest style.
    std::optional<SubstFace> FindFontSubst(const std::string& name) const;
    std::optional<SubstFace> FindOrdering(Font::CharacterOrdering ordering) const;

private:
    /// By "Regular", "Bold", "Italic" or "BoldItalic"; never empty.
    using SubstStyleMap = std::map<std::string, SubstFace>;

    /// The styles of a name; a new one starts with `regular`.
    SubstStyleMap& FindOrAdd(const std::string& name, const SubstFace& regular);

    mutable std::shared_mutex m_mutex;
    std::map<std::string, SubstStyleMap> m_families;
    std::array<std::optional<SubstFace>, Font::e_Korea1 + 1> m_orderings;
};

}  // namespace vnx::PDF::Fnt
