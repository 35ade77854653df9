#include "PDF/Text/Type3GlyphBox.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/ScopeExit.h"
#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/Content/NextReadable.h"
#include "PDF/PathBounds.h"
#include "PDF/Text/TextQuad.h"

namespace vnx::PDF {
namespace {

constexpr CommonRect e_no_clip(-1e7, -1e7, 1e7, 1e7);
/// Forms that draw each other over and over end here; real glyphs have a few elements.
constexpr int e_max_elements = 100'000;

class GlyphMeasurer {
public:
    GlyphMeasurer(GlyphBoxCache& cache, GlyphBoxCache::OpenGlyphs& open) : m_cache(cache), m_open(open) {}

    std::optional<CommonRect> Measure(const SDF::Obj& font_dict, SDF::Obj& procedure) {
        m_reader.Begin(&procedure, font_dict.FindDict("Resources"));
        ReadLevel(e_no_clip);
        return m_result;
    }

private:
    void ReadLevel(CommonRect clip) {
        std::vector<CommonRect> saved_clips;
        while (const Element* element = ++m_element_count < e_max_elements ? NextReadable(m_reader) : nullptr) {
            if (element->GetType() == Element::e_group_begin) {
                saved_clips.push_back(clip);
            } else if (element->GetType() == Element::e_group_end) {
                clip = saved_clips.back();
                saved_clips.pop_back();
            } else if (element->GetType() == Element::e_form) {
                ReadForm(*element, clip);
            } else if (ElementMarksPage(*element) || element->GetType() == Element::e_text) {
                Add(*element, clip);
            }
        }
    }

    void ReadForm(const Element& form, CommonRect clip) {
        if (CommonRect box; form.GetBBox(box))
            clip.IntersectRect(CommonRect(clip), box);
        if (SDF::SurviveDamage([&] { m_reader.FormBegin(); })) {
            ReadLevel(clip);
            m_reader.End();
        }
    }

    void Add(const Element& element, CommonRect& clip) {
        CommonRect box, shown;
        if (!(element.GetType() == Element::e_text ? GetTextBox(element, box) : element.GetBBox(box)))
            box = element.GetType() == Element::e_shading ? clip : CommonRect();
        if (!shown.IntersectRect(box, clip))
            return;
        if (ElementMarksPage(element))
            m_result = UniteBoxes(m_result.value_or(shown), shown);
        if (IsClippingElement(element))
            clip = shown;
    }

    /// With the origin of the glyph that is being measured.
    bool GetTextBox(const Element& text, CommonRect& box) {
        bool has_ink = false;
        for (const CharData& c : text.GetChars()) {
            CommonRect cell;
            if (!m_cache.GetGlyphCellBox(text.GetGState()->GetFont(), c.char_code, cell, &m_open))
                continue;
            Common::Matrix2D placed = GetGlyphMatrix(text);
            placed.Translate(c.x, c.y);
            box = UniteBoxes(box, TransformRectBBox(text.GetCTM() * text.GetTextMatrix() * placed, cell));
            has_ink = true;
        }
        return has_ink;
    }

    GlyphBoxCache& m_cache;
    GlyphBoxCache::OpenGlyphs& m_open;
    ElementReaderImpl m_reader;
    int m_element_count = 0;
    std::optional<CommonRect> m_result;
};

}  // namespace

std::optional<CommonRect> GetType3GlyphBox(GlyphBoxCache& cache, const SDF::Obj& font_dict, SDF::Obj& procedure,
                                           GlyphBoxCache::OpenGlyphs& open) {
    const SDF::Obj* identity = SDF::Identity(&procedure);
    if (open.size() >= Common::Limits::e_max_resource_nesting || std::ranges::find(open, identity) != open.end())
        return {};
    open.push_back(identity);
    const Common::ScopeExit close([&] { open.pop_back(); });
    return GlyphMeasurer(cache, open).Measure(font_dict, procedure);
}

}  // namespace vnx::PDF
