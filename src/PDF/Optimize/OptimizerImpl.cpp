#include "PDF/Optimize/OptimizerImpl.h"

#include <algorithm>
#include <ranges>

#include "PDF/DispCache/DispCache.h"
#include "PDF/Font/Writing/SimpleFontEmbedding.h"
#include "PDF/Forms/FieldFonts.h"
#include "PDF/Optimize/ContentRewriting.h"
#include "PDF/Optimize/ImageReduction.h"
#include "PDF/Optimize/StreamReduction.h"
#include "PDF/PDFDoc.h"
#include "PDF/Pages/ResourceUsageScanner.h"
#include "SDF/Damage.h"

namespace vnx::PDF {

using SDF::Obj;

OptimizerImpl::OptimizerImpl(PDFDoc& doc, const OptimizerSettings& settings)
    : m_doc(doc), m_settings(settings), m_survey(doc.GetSDFDoc()) {}

void OptimizerImpl::Begin() {
    Optimize::MergeDuplicateStreams(m_doc.GetSDFDoc());
    if (m_settings.m_text_settings.m_subset_fonts || m_settings.m_text_settings.m_embed_fonts)
        Optimize::MakeAllFontsIndirect(m_doc.GetSDFDoc());
    if (!m_full_optimization)
        return;
    Optimize::CompressStreams(m_doc.GetSDFDoc());
    if (m_settings.m_remove_custom)
        Optimize::RemoveCustomEntries(*m_doc.GetSDFDoc().GetRoot(), Optimize::e_catalog);
}

void OptimizerImpl::ProcessPage(const Page& page, bool collect_images) {
    m_survey.ReadPage(page, collect_images);
    if (m_settings.m_remove_custom)
        Optimize::RemoveCustomEntries(*page.GetSDFObj(), Optimize::e_page);
}

void OptimizerImpl::Finish() {
    if (m_full_optimization) {
        for (const auto& [number, resources] : m_survey.GetForms()) {
            Obj& form = *m_doc.GetSDFDoc().GetObj(number);
            SDF::SurviveDamage(form, [&, resources = resources] { Optimize::RewriteForm(form, resources); });
            if (m_settings.m_remove_custom)
                Optimize::RemoveCustomEntries(form, Optimize::e_form);
        }
        Optimize::RewritePages(m_doc);
        // Damaged content may draw with anything, so all stays.
        SDF::SurviveDamage(*m_doc.GetSDFDoc().GetRoot(), [&] { RemoveUnusedResources(m_doc); });
    }
    OptimizeImages();
    ReplaceFonts();
    if (DispCache::IsEnabled(m_doc.GetSDFDoc()))
        DispCache::Get(m_doc.GetSDFDoc())->Clear();
}

void OptimizerImpl::OptimizeImages() {
    std::vector<Optimize::ImageToReduce> images;
    for (const auto& [number, use] : m_survey.GetImages())
        if (use.is_collected && !m_survey.MustKeep(number))
            images.push_back({m_doc.GetSDFDoc().GetObj(number), use.size});
    Optimize::ReduceImages(std::move(images), m_settings);
}

void OptimizerImpl::ReplaceFonts() {
    const TextSettings& settings = m_settings.m_text_settings;
    if (!settings.m_subset_fonts && !settings.m_embed_fonts)
        return;

    // Several fonts may share one program, which is gained only when none of them needs it any more.
    std::map<const Obj*, int> program_users;
    std::vector<std::pair<Obj*, const Obj*>> fonts;
    for (const auto& [number, codes] : m_survey.GetFonts()) {
        Obj* const dict = m_doc.GetSDFDoc().GetObj(number);
        SDF::SurviveDamage(*dict, [&, number = number] {
            const Font font(dict);
            const Font program_font = font.GetType() == Font::e_Type0 ? font.GetDescendant() : font;
            const Obj* const program = font.IsEmbedded() ? program_font.GetEmbeddedFont() : nullptr;
            if (program)
                ++program_users[SDF::Identity(program)];
            if (!m_survey.MustKeep(number) && (program ? settings.m_subset_fonts : settings.m_embed_fonts))
                fonts.emplace_back(dict, program);
        });
    }

    const std::set<Obj*> field_fonts = acroforms::FindFieldFonts(m_doc.GetSDFDoc());
    if (settings.m_embed_fonts)
        for (Obj* font : field_fonts)
            SDF::SurviveDamage(*font, [&] {
                if (!Font(font).IsEmbedded())
                    EmbedSimpleFont(*font);
            });

    GlyphFontEmbedder embedder(m_doc.GetSDFDoc());
    int count = 0;
    for (const auto& [dict, program] : fonts) {
        if (field_fonts.contains(dict) && Font(dict).IsSimple())
            continue;
        SDF::SurviveDamage(*dict, [&, dict = dict, program = program] {
            const Font font(dict);
            GlyphFontEmbedder::CodeSet codes = m_survey.GetFonts().at(dict->GetObjNum());
            GlyphFontEmbedder::AddVisibleCodes(font, codes);
            // What only a missing font can show must stay as it is, or its text would be gone for good.
            const auto is_visible = [&](uint32_t code) { return font.IsVisible(code); };
            const bool has_letters =
                std::ranges::any_of(codes, is_visible, &GetCharCode) ||  // or it only writes blanks
                (font.IsSimple() && std::ranges::any_of(std::views::iota(0u, 256u), is_visible));
            if (!program && !has_letters)
                return;
            // New programs have no hints: a slim gain isn't worth that.
            const uint64_t max_size =
                program ? program->GetRawStreamLength() / program_users[SDF::Identity(program)] / 4 * 3 : UINT64_MAX;
            embedder.ReplaceFont(*dict, codes, std::to_string(count++), max_size);
        });
    }
    embedder.FreeOldFonts();
}

}  // namespace vnx::PDF
