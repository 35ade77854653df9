/*
 * Finds addresses in the text of pages, keeps them with their rectangles under the page's
 * dictionary, and turns them into link annotations on request. A search holds m_search_mutex from
 * start to end, while m_links_mutex is taken just to store its result or to read it, so GetLinkAt
 * needn't wait for a page that is being searched. Code that needs both takes the search mutex
 * first or locks them together.
 */
#include "PDF/Text/LinkifyPDF.h"

#include <algorithm>

#include "Common/Ascii.h"
#include "PDF/Annots/Link.h"
#include "PDF/PDFDoc.h"
#include "PDF/Text/FindAddresses.h"
#include "PDF/Text/Search/SearchText.h"
#include "PDF/Text/SourceIndex.h"
#include "PDF/TextExtractor.h"
#include "SDF/Damage.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

namespace {

constexpr const char* e_no_such_page = "The instance hasn't been initialized yet.";

/// Most pages have none, and this is far quicker than making their text ready for a search.
bool MayHoldAddress(std::u16string_view text) {
    constexpr std::u16string_view e_signs[] = {u"@", u"://", u"www.", u"ftp."};
    const auto has_sign = [&](std::u16string_view sign) {
        // Just the text is lowered, so the signs must be written in lower case.
        return !std::ranges::search(text, sign, {}, Ascii::ToLower<char16_t>).empty();
    };
    // Full-width forms such as U+FF20 don't match the plain signs, so a page that has one goes on
    // to the full search.
    const auto is_wide_letter = [](char16_t unit) { return unit > 0xFF00 && unit < 0xFF5F; };
    return std::ranges::any_of(e_signs, has_sign) || std::ranges::any_of(text, is_wide_letter);
}

std::vector<Rect> GetLinkRects(const Page& page) {
    std::vector<Rect> rects;
    for (size_t i = 0; i < page.GetNumAnnots(); ++i)
        if (const Annot annot(page.GetAnnot(i)); annot.IsValid() && annot.GetType() == Annot::e_Link)
            rects.push_back(annot.GetRect());
    return rects;
}

void AddLinks(SDF::SDFDoc& doc, Page page, const std::vector<LinkifyPDF::LinkInfo>& links) {
    // The list grows with each link added, so a second find inside the same rectangle adds
    // nothing. One that is covered in part still gets its link.
    std::vector<Rect> covered = GetLinkRects(page);
    for (const LinkifyPDF::LinkInfo& info : links) {
        if (std::ranges::any_of(covered, [&](const Rect& rect) { return rect.ContainsRect(info.rect); }))
            continue;
        Annots::Link link = Annots::Link::Create(doc, info.rect, Action::CreateURI(doc, info.address));
        link.SetBorderStyle(Annot::BorderStyle(Annot::BorderStyle::e_solid, 0));
        page.AnnotPushFront(link.GetSDFObj());
        covered.push_back(info.rect);
    }
}

}  // namespace

LinkifyPDF::LinkifyPDF() = default;
LinkifyPDF::~LinkifyPDF() = default;

LinkifyPDF::LinkifyPDF(PDFDoc& doc) : mp_doc(&doc) {
    const int page_count = doc.GetPageCount();
    VNX_CHECK(page_count > 0, e_no_such_page);
    for (int page_num = 1; page_num <= page_count; ++page_num)
        SDF::SurviveDamage([&] { LinkifyPage(&doc, page_num); });
}

void LinkifyPDF::CreateLinkAnnots() {
    VNX_CHECK(mp_doc, "Operation on invalid object");
    const std::scoped_lock lock(m_search_mutex, m_links_mutex);
    for (const auto& [page_num, page_dict] : m_done_pages)
        if (const auto& links = m_links[page_dict]; !links.empty())
            AddLinks(mp_doc->GetSDFDoc(), Page(page_dict), links);
}

bool LinkifyPDF::LinkifyPage(const PDFDoc* doc, int page_num) {
    const std::lock_guard search_lock(m_search_mutex);
    // True doesn't mean here that the page was searched: it isn't marked as done, and a later call
    // can still search it.
    if (Common::IsCancelled(mp_cancel) || !doc)
        return true;
    VNX_CHECK(page_num >= 1 && page_num <= doc->GetPageCount(), e_no_such_page);
    const Page page = doc->GetPage(page_num);
    SDF::Obj* const page_dict = SDF::Identity(page.GetSDFObj());
    // Another page may have taken the place of one that was removed.
    if (const auto done = m_done_pages.find(page_num); done != m_done_pages.end() && done->second == page_dict)
        return true;

    std::vector<LinkInfo> links = FindLinks(page, page_num);
    // A cancelled search may have seen just part of the text. Without an entry in m_done_pages,
    // the page is searched anew next time.
    if (Common::IsCancelled(mp_cancel))
        return false;

    m_done_pages[page_num] = page_dict;
    const std::lock_guard links_lock(m_links_mutex);
    m_links[page_dict] = std::move(links);
    return true;
}

std::vector<LinkifyPDF::LinkInfo> LinkifyPDF::FindLinks(const Page& page, int page_num) {
    TextExtractor extractor;
    extractor.Begin(page, nullptr, TextExtractor::e_none, mp_cancel);
    if (!MayHoldAddress(extractor.GetStore()->GetText()))
        return {};
    const SearchText text(extractor.GetStore(), {.drops_marks = false, .folds_case = true});
    const SourceIndex source_index(extractor.GetStore(), page_num);
    std::vector<LinkInfo> links;
    for (const ICU::TextRange address : FindAddresses(text.Get())) {
        // Addresses are found in the case-folded text, whose offsets needn't fit the raw one. The
        // way back gives both the place on the page and the spelling that the link keeps.
        const TextRange raw = text.ToRaw(address, false, false);
        std::vector<Highlights::Run> runs;
        for (const Highlights::Highlight& range : source_index.FindRanges(text.GetSourceOffsets(raw)))
            source_index.AppendRuns(range, runs);
        // An address with several runs gives as many entries, each with the whole address, so
        // either part of a broken one leads to the same place.
        for (const Highlights::Run& run : runs)
            links.push_back({GetQuadBBox(run.quad), UString(text.GetRaw(raw)).ConvertToUtf8(), true});
    }
    return links;
}

LinkifyPDF::LinkInfo LinkifyPDF::GetLinkAt(const SDF::Obj* page_dict, int x, int y) const {
    const std::lock_guard lock(m_links_mutex);
    if (const auto found = m_links.find(SDF::Identity(page_dict)); found != m_links.end())
        for (const LinkInfo& link : found->second)
            if (link.rect.Contains(x, y))
                return link;
    return {};
}

void LinkifyPDF::Reset() {
    // With the links mutex alone, a search under way could store its result after the maps were
    // cleared.
    const std::scoped_lock lock(m_search_mutex, m_links_mutex);
    m_done_pages.clear();
    m_links.clear();
}

}  // namespace vnx::PDF
