#include "PDF/Text/TextPageBuilder.h"

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "PDF/Annot.h"
#include "PDF/Annots/AppearanceFit.h"
#include "PDF/Annots/Visibility.h"
#include "PDF/Content/ElementQueries.h"
#include "PDF/Content/NextReadable.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/OCG/Context.h"
#include "PDF/PDFDoc.h"
#include "PDF/Render/DrawnBox.h"
#include "PDF/Text/GlyphBoxCache.h"
#include "PDF/TextExtractor.h"

namespace vnx::PDF {
namespace {

/// Null for a document without layers.
std::unique_ptr<OCG::Context> MakeViewingContext(SDF::SDFDoc& doc) {
    SDF::Obj* config = IMPL_VNX_PDFDocGetOCGConfig(doc);
    if (!config)
        return nullptr;
    auto context = std::make_unique<OCG::Context>(OCG::Config(config));
    context->ApplyAutoStates(OCG::Context::e_view);
    return context;
}

}  // namespace

TextPageBuilder::TextPageBuilder(uint32_t flags, bool is_right_to_left, const Common::CancelFlag* cancel)
    : m_flags(flags),
      m_is_right_to_left(is_right_to_left),
      mp_cancel(cancel),
      m_layout(m_arena, !(flags & TextExtractor::e_no_dup_remove), is_right_to_left) {
    m_reader.SetCancelFlag(cancel);
}

void TextPageBuilder::ReadPage(const Page& page, const CommonRect* clip, bool as_displayed) {
    VNX_CHECK(page.GetSDFObj()->GetDoc(), "The page belongs to no document");
    CommonRect box = page.GetBox(GetDrawnBox(page, Page::e_crop)).Normalized();
    if (m_is_right_to_left)
        m_mirror = {-1, 0, 0, 1, box.Width(), 0};
    if (clip && !box.IntersectRect(CommonRect(box), *clip))
        return;
    SDF::SDFDoc& doc = *page.GetSDFObj()->GetDoc();
    m_runs.emplace(m_arena, m_layout, GlyphBoxCache::Of(doc), m_mirror);
    const std::unique_ptr<OCG::Context> layers = as_displayed ? MakeViewingContext(doc) : nullptr;

    if (SDF::SurviveDamage([&] { m_reader.Begin(page, layers.get()); }))
        ReadContent({box});
    for (size_t i = 0, count = as_displayed ? page.GetNumAnnots() : 0; i < count; ++i)
        ReadAppearance(Annot(page.GetAnnot(i)), page.GetRotation(), box, layers.get());
    m_runs->Finish();
    m_flows = m_layout.Finish(mp_cancel);
}

void TextPageBuilder::ReadAppearance(const Annot& annot, Page::Rotate page_rotation, const CommonRect& clip,
                                     OCG::Context* layers) {
    CommonRect shown;
    SDF::SurviveDamage([&] {
        if (!Annots::IsShown(annot, layers))
            return;
        const auto [appearance, rect] = mp_scratch->FindOrCreate(annot);
        const auto fit = appearance ? Annots::PlaceAppearance(annot, page_rotation, *appearance, rect) : std::nullopt;
        if (fit) {
            m_reader.Begin(appearance, nullptr, layers);
            m_reader.SetStartMatrix(fit->form_to_page);
            shown = Intersection(clip, Annots::GetShownRect(annot, page_rotation, rect));
        }
    });
    if (shown != CommonRect())
        ReadContent({shown});
}

/// Reads the level that was just begun, and ends it.
void TextPageBuilder::ReadContent(Clip clip) {
    m_runs->ForgetBlank();
    std::vector<Clip> saved_clips;
    while (const Element* element = NextReadable(m_reader)) {
        VNX_CHECK(++m_element_count <= Common::Limits::e_max_page_elements, "The page has too many elements");
        m_text_count += element->GetType() == Element::e_text || element->GetType() == Element::e_text_begin;
        if (!element->IsOCVisible() && ElementMarksPage(*element))
            continue;
        if (element->GetType() == Element::e_text) {
            ReadText(*element, clip.box);
            clip.is_rectangular = clip.is_rectangular && !IsClippingElement(*element);
        } else if (element->GetType() == Element::e_form)
            ReadForm(*element, clip);
        else if (element->GetType() == Element::e_marked_content_begin)
            SDF::SurviveDamage([&] { m_runs->BeginSpan(SpanText(*element)); });
        else if (element->GetType() == Element::e_marked_content_end)
            m_runs->EndSpan();
        else if (m_flags & TextExtractor::e_remove_hidden_text)
            SDF::SurviveDamage([&] { TrackHiding(*element, clip, saved_clips); });
    }
    m_reader.End();
}

void TextPageBuilder::ReadForm(const Element& form, const Clip& clip) {
    const SDF::Obj* stream = SDF::Identity(form.GetXObject());
    if (m_forms_without_text.contains(stream))
        return;
    const uint64_t text_count = m_text_count;

    CommonRect box;
    const auto begin = [&] {
        box = form.GetBBox(box) ? Intersection(clip.box, box) : clip.box;
        m_reader.FormBegin();
    };
    if (SDF::SurviveDamage(begin))
        ReadContent({box, clip.is_rectangular});
    VNX_CHECK(!m_reader.GetRepeatBudget()->IsUsedUp(), "The page repeats its content too often");

    // Drawings use their symbols thousands of times. A form that borrows its resources may be another one each time.
    if (m_text_count == text_count && !(m_flags & TextExtractor::e_remove_hidden_text) && stream->FindDict("Resources"))
        m_forms_without_text.insert(stream);
}

void TextPageBuilder::ReadText(const Element& text, const CommonRect& clip) {
    const auto source_offset = Common::SaturateCast<int32_t>(m_code_byte_count);
    m_code_byte_count += text.GetTextData().size();
    const GState& state = *text.GetGState();
    if ((m_flags & TextExtractor::e_no_invisible_text) && state.GetTextRenderMode() == GState::e_invisible_text &&
        state.GetFont().GetType() != Font::e_Type3)
        return;
    SDF::SurviveDamage([&] { m_runs->AddElement(text, clip, m_element_count, source_offset); });
    VNX_CHECK(m_runs->GetCharacterCount() <= Common::Limits::e_max_page_characters, "The page has too much text");
}

void TextPageBuilder::TrackHiding(const Element& element, Clip& clip, std::vector<Clip>& saved_clips) {
    CommonRect box;
    switch (element.GetType()) {
        case Element::e_group_begin:
            saved_clips.push_back(clip);
            break;
        case Element::e_group_end:
            clip = saved_clips.back();
            saved_clips.pop_back();
            break;
        case Element::e_path:
            if (element.IsClippingPath() && element.GetBBox(box))
                clip = {Intersection(clip.box, box), clip.is_rectangular && IsUprightRectangle(element)};
            break;
        case Element::e_image:
        case Element::e_inline_image:
            if (clip.is_rectangular && element.GetBBox(box) && BoxesOverlap(box, clip.box) &&
                HidesWhatLiesBelow(element))
                m_occluders.push_back({m_element_count, TransformRectBBox(m_mirror, Intersection(clip.box, box))});
            break;
        default:
            break;
    }
}

void TextPageBuilder::WriteLayout(TextExtractorImpl& store) const {
    store.SetMirror(m_mirror);
    store.KeepFontsAlive(mp_scratch);
    if (m_runs)
        store.Reserve(m_runs->GetCharacterCount(), m_runs->GetRunCount());
    LayoutWriter writer(store, m_occluders, m_is_right_to_left);
    for (const TextBlockList& flow : m_flows)
        writer.WriteFlow(flow);
}

std::vector<TextPageBuilder::Paragraph> TextPageBuilder::GetParagraphs() const {
    std::vector<Paragraph> paragraphs;
    for (const TextBlockList& flow : m_flows) {
        for (Block* block : flow.blocks) {
            if (block->kind != Block::e_paragraph)
                continue;
            std::vector<TRun*> runs;
            ForEachRun(*block, [&](TRun& run) { runs.push_back(&run); });
            paragraphs.push_back({TransformRectBBox(m_mirror, GetQuadBBox(GetRunsQuad(runs))),
                                  static_cast<TPara*>(block)->lines.size()});
        }
    }
    return paragraphs;
}

}  // namespace vnx::PDF
