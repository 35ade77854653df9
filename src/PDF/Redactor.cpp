#include "PDF/Redactor.h"

#include <map>

#include "Common/Exception.h"
#include "PDF/Font/TextCodes.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/PDFDoc.h"
#include "PDF/PageIterator.h"
#include "PDF/Redact/Aftermath.h"
#include "PDF/Redact/ContentRedactor.h"
#include "PDF/Redact/Overlay.h"
#include "PDF/Redact/PageError.h"
#include "PDF/Redact/PageTraces.h"
#include "SDF/OpenReadings.h"
#include "SDF/Save/UnusedObjects.h"

namespace vnx::PDF {

using Redact::PageRedactions;

namespace {

/// One call of `Redactor::Redact`.
class Run {
public:
    Run(PDFDoc& doc, const std::vector<Redactor::Redaction>& redactions, const Redactor::Appearance& appearance,
        bool page_coord_sys);

    bool IsNeeded() const { return !m_pages.empty(); }
    void RedactPages();
    void BlankOtherPages();

private:
    void PrepareFont(const std::vector<Redactor::Redaction>& redactions);
    void RedactPage(const Page& page, PageRedactions& redactions);
    void BlankPage(const Page& page, int number);
    void RemoveContent(Page page, PageRedactions& redactions);

    PDFDoc& m_doc;
    const Redactor::Appearance& m_appearance;
    Font m_font;
    std::map<int, PageRedactions> m_pages;
    Redact::ContentRedactor::CutStreams m_cut_streams;
    bool m_has_negative = false;
};

Run::Run(PDFDoc& doc, const std::vector<Redactor::Redaction>& redactions, const Redactor::Appearance& appearance,
         bool page_coord_sys)
    : m_doc(doc), m_appearance(appearance) {
    const int page_count = doc.GetPageCount();
    for (Redactor::Redaction redaction : redactions) {
        m_has_negative |= redaction.negative;
        VNX_CHECK(redaction.page_num > 0 && redaction.page_num <= page_count,
                  "There is no page " + std::to_string(redaction.page_num) + " to redact: pages count from 1");
        const Page page = doc.GetPage(redaction.page_num);
        if (page_coord_sys)
            redaction.bbox = TransformRectBBox(page.GetDefaultMatrix().Inverse(), redaction.bbox);
        PageRedactions& of_page = m_pages[redaction.page_num];
        (redaction.negative ? of_page.negative : of_page.positive).push_back(redaction);
    }
    if (IsNeeded())
        PrepareFont(redactions);
}

/// Before anything changes: there may be no font.
void Run::PrepareFont(const std::vector<Redactor::Redaction>& redactions) {
    UString texts;
    for (const auto& redaction : redactions)
        texts += redaction.text;
    if (!m_appearance.Overlay || !m_appearance.OverlayText || texts.Empty())
        return;
    SDF::SDFDoc& doc = m_doc.GetSDFDoc();
    m_font = m_appearance.Font ? ChooseFontForText(doc, m_appearance.Font, texts)
                               : Font::Create(doc, "Arial Unicode MS", texts);
}

void Run::RemoveContent(Page page, PageRedactions& redactions) {
    SDF::SDFDoc& doc = m_doc.GetSDFDoc();
    doc.GetImpl().GetAttachment<Redact::Aftermath>().ReadBefore(page, redactions);
    Redact::ContentRedactor(doc, redactions, m_appearance.ShowRedactedContentRegions, m_cut_streams).RewritePage(page);
    Redact::RemoveAnnots(doc, page, Redact::AreaFinder(redactions));
    Redact::ErasePrivateData(page);
}

/// The texts over the places are to stand upright on a page that is turned.
void MapToDisplay(const Page& page, PageRedactions& redactions) {
    const Common::Matrix2D to_display = page.GetDefaultMatrix();
    for (auto* places : {&redactions.positive, &redactions.negative})
        for (Redactor::Redaction& place : *places)
            place.bbox = TransformRectBBox(to_display, place.bbox);
    for (CommonRect& region : redactions.regions)
        region = TransformRectBBox(to_display, region);
}

void Run::RedactPage(const Page& page, PageRedactions& redactions) {
    RemoveContent(page, redactions);
    if (!m_appearance.Overlay)
        return;
    ElementWriter writer;
    writer.Begin(page, ElementWriter::e_overlay, /*page_coord_sys=*/true);
    MapToDisplay(page, redactions);
    Redact::OverlayWriter(writer, m_appearance, m_font)
        .Write(Rect(0, 0, page.GetPageWidth(), page.GetPageHeight()), redactions);
    writer.End();
}

void Run::RedactPages() {
    for (auto& [number, redactions] : m_pages)
        Redact::WorkOnPage(number, [&, number = number] { RedactPage(m_doc.GetPage(number), redactions); });
}

void Run::BlankPage(const Page& page, int number) {
    std::vector<CommonRect> regions;
    if (m_appearance.ShowRedactedContentRegions)
        regions = Redact::ListContentRegions(page);
    PageRedactions everything;
    everything.positive.emplace_back(number, Rect(-1e9, -1e9, 1e9, 1e9));
    RemoveContent(page, everything);

    ElementWriter writer;
    writer.Begin(page, ElementWriter::e_replacement, /*page_coord_sys=*/false);
    Redact::OverlayWriter(writer, m_appearance, m_font).WriteBlankPage(page.GetCropBox().Normalized(), regions);
    writer.End();
}

void Run::BlankOtherPages() {
    if (!m_has_negative)
        return;
    for (PageIterator page = m_doc.PageBegin(); page != m_doc.PageEnd(); ++page) {
        const int number = page.GetPageNumber();
        if (const auto found = m_pages.find(number); found == m_pages.end() || found->second.negative.empty())
            Redact::WorkOnPage(number, [&] { BlankPage(*page, number); });
    }
}

}  // namespace

void Redactor::Redact(PDFDoc& doc, const std::vector<Redaction>& red_arr, const Appearance& app, bool ext_neg_mode,
                      bool page_coord_sys) {
    Run run(doc, red_arr, app, page_coord_sys);
    if (!run.IsNeeded())
        return;
    SDF::SDFDoc& sdf_doc = doc.GetSDFDoc();
    const bool is_being_read = SDF::OpenReadings::HasAny(sdf_doc.GetImpl());
    PDF::Redact::LeftoverCollector leftovers(sdf_doc);
    sdf_doc.RequireFullSave();
    SDF::BanUnusedObjects(sdf_doc.GetImpl());
    run.RedactPages();
    if (ext_neg_mode)
        run.BlankOtherPages();
    PDF::Redact::EraseCopiesOfText(sdf_doc);
    if (is_being_read)
        return;
    PDF::Redact::Aftermath::Erase(sdf_doc);
    leftovers.Free();
}

}  // namespace vnx::PDF
