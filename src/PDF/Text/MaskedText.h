#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"
#include "PDF/SoftMask.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

class Element;
class GlyphBoxCache;

/// Tells those who read the text of a page what soft masks hide of it. Nobody is to copy what somebody had covered.
class MaskedText {
public:
    MaskedText(GlyphBoxCache& glyphs, const CommonRect& page) : m_glyphs(glyphs), m_page(page) {}

    /// For each character of the element whether nobody can see it. Empty when all of them may show.
    std::vector<bool> FindHidden(const Element& text);
    /// By a mask of its own, or by that of a group which is being read.
    bool IsMasked(const Element& element) const;

    /// To be held while the content of a form is read: a transparency group is masked as a whole.
    class Group {
    public:
        Group(MaskedText& masked_text, const Element& form);
        Group(const Group&) = delete;
        ~Group();

    private:
        MaskedText& m_masked_text;
        const bool m_is_masked;
    };

private:
    /// What a mask lets show of the page.
    struct Picture {
        const SDF::Obj* mask;
        Common::Matrix2D matrix;
        CommonRect area;  ///< nothing shows outside it
        int width = 0, height = 0;
        Common::Matrix2D to_pixels;
        std::vector<uint8_t> values;

        bool Hides(const CommonRect& box) const;
    };
    using PicturePtr = std::shared_ptr<const Picture>;

    struct PlacedMask {
        SoftMask mask;
        Common::Matrix2D matrix;
    };

    PicturePtr GetPicture(const PlacedMask& placed);
    PicturePtr Draw(const PlacedMask& placed) const;

    GlyphBoxCache& m_glyphs;
    CommonRect m_page;
    std::vector<PicturePtr> m_recent;
    std::vector<PlacedMask> m_groups;  ///< drawn only when they hold text: a drawing may have thousands of them
};

}  // namespace vnx::PDF
