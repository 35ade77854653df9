#pragma once

#include <memory>
#include <optional>
#include <unordered_set>

#include "PDF/Annots/ScratchAppearances.h"
#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/Page.h"
#include "PDF/Text/Layout/LayoutWriter.h"
#include "PDF/Text/Layout/RunBuilder.h"

namespace vnx::PDF {

/// Walks the content of one page, forms included, and lays its text out. It serves one page only.
class TextPageBuilder {
public:
    struct Paragraph {
        CommonRect box;  ///< in page space, never mirrored
        size_t line_count;
    };

    /// `flags` are `TextExtractor::ProcessingFlags`.
    explicit TextPageBuilder(uint32_t flags = 0, bool is_right_to_left = false,
                             const Common::CancelFlag* cancel = nullptr);

    /// The page must be valid. `clip` may be null. See `TextExtractor::SetAsDisplayed`.
    void ReadPage(const Page& page, const CommonRect* clip = nullptr, bool as_displayed = false);
    /// Into a store that was just reset.
    void WriteLayout(TextExtractorImpl& store) const;
    /// In reading order. Lines that stand alone are not among them.
    std::vector<Paragraph> GetParagraphs() const;

private:
    struct Clip {
        CommonRect box;
        bool is_rectangular = true;  ///< all of the box can be seen
    };

    void ReadAppearance(const Annot& annot, Page::Rotate page_rotation, const CommonRect& clip, OCG::Context* layers);
    void ReadContent(Clip clip);
    void ReadForm(const Element& form, const Clip& clip);
    void ReadText(const Element& text, const CommonRect& clip);
    void TrackHiding(const Element& element, Clip& clip, std::vector<Clip>& saved_clips);

    const uint32_t m_flags;
    const bool m_is_right_to_left;
    const Common::CancelFlag* mp_cancel;
    Common::Matrix2D m_mirror;

    const std::shared_ptr<Annots::ScratchAppearances> mp_scratch = std::make_shared<Annots::ScratchAppearances>();
    ElementReaderImpl m_reader;
    uint64_t m_element_count = 0;
    uint64_t m_text_count = 0;
    uint64_t m_code_byte_count = 0;
    std::unordered_set<const SDF::Obj*> m_forms_without_text;
    std::vector<OccluderRect> m_occluders;

    BlockArena m_arena;
    LayoutBuilder m_layout;
    std::optional<RunBuilder> m_runs;
    std::vector<TextBlockList> m_flows;
};

}  // namespace vnx::PDF
