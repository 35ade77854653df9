#include "PDF/Text/Selection/TextSelectionData.h"

#include <algorithm>

#include "Common/Exception.h"

namespace vnx::PDF {

void TextSelectionData::SetRightToLeft(bool right_to_left) {
    if (right_to_left != m_is_right_to_left)
        *this = TextSelectionData(m_keep_limit, m_text_limit, right_to_left);
}

template <class Select>
bool TextSelectionData::SelectOnPage(int page_num, Select select) {
    if (const PagePtr selected = FindPage(page_num))
        return select(*selected);
    const PagePtr selection = GetOrCreatePage(page_num);
    const bool has_selected = select(*selection);
    if (has_selected)
        InsertPage(selection);
    return has_selected;
}

bool TextSelectionData::SelectRect(const CommonRect& rect, const Page& page, int page_num, bool html, bool whole_line,
                                   bool release) {
    const bool has_selected = SelectOnPage(
        page_num, [&](auto& on_page) { return on_page.SelectRect(rect, page, page_num, html, whole_line); });
    LimitText(page_num, release);
    return has_selected;
}

bool TextSelectionData::SelectStructural(Point from, Point to, const Page& page, int page_num, bool html,
                                         bool release) {
    const bool has_selected =
        SelectOnPage(page_num, [&](auto& on_page) { return on_page.SelectStructural(from, to, page, page_num, html); });
    LimitText(page_num, release);
    return has_selected;
}

bool TextSelectionData::SelectToPageEdge(Point from, const Page& page, bool to_end, bool html) {
    const int page_num = page.GetIndex();
    return SelectOnPage(page_num,
                        [&](auto& on_page) { return on_page.SelectToPageEdge(from, page, page_num, to_end, html); });
}

void TextSelectionData::AddQuad(const QuadPoint& quad, const UString& text, const Page& page) {
    AddRun({page.GetIndex(), text, quad}, false);
}

void TextSelectionData::AddRun(const Highlights::Run& run, bool html) {
    SelectOnPage(run.page_num, [&](SinglePageTextSelection& on_page) {
        on_page.AddQuad(run.quad, run.text.View(), run.page_num, html);
        return true;
    });
}

std::optional<Highlights::Run> TextSelectionData::SelectHighlights(const PDFDoc& doc, const Highlights& highlights,
                                                                   bool html) {
    Clear();
    const std::vector<Highlights::Run> runs = highlights.GetRuns(doc);
    for (const Highlights::Run& run : runs)
        AddRun(run, html);
    return runs.empty() ? std::nullopt : std::optional(runs.front());
}

void TextSelectionData::LimitText(int page_num, bool release) {
    if (release)
        return (HasPage(page_num) ? m_selected : m_kept)[page_num]->ReleaseText();

    // Only pages that still have text count: the farthest of all would be the same page time after time.
    const auto has_text = [](const SinglePageTextSelection& page) { return page.HasText(); };
    const auto count = std::ranges::count_if(m_selected, [&](const auto& entry) { return has_text(*entry.second); });
    if (const PagePtr farthest = count > m_text_limit ? FindFarthest(page_num, has_text) : nullptr)
        farthest->ReleaseText();
}

void TextSelectionData::Clear() {
    while (!m_kept.empty() && std::ssize(m_selected) + std::ssize(m_kept) > m_keep_limit)
        m_kept.erase(m_kept.begin());
    for (auto page = m_selected.begin(); page != m_selected.end() && std::ssize(m_kept) < m_keep_limit; ++page)
        m_kept.insert(*page);
    m_selected.clear();
}

void TextSelectionData::KeepPages(int first_page, int last_page) {
    std::erase_if(m_selected, [=](const auto& entry) { return entry.first < first_page || entry.first > last_page; });
}

const Selection& TextSelectionData::GetSelection(int page_num) const {
    static const Selection nothing;
    const PagePtr page = FindPage(page_num);
    return page ? page->GetSelection() : nothing;
}

void TextSelectionData::SetPageMark(int page_num, bool mark) {
    if (const PagePtr page = FindPage(page_num))
        page->mark = mark;
}

bool TextSelectionData::GetPageMark(int page_num) const { return HasPage(page_num) && FindPage(page_num)->mark; }

TextSelectionData::PagePtr TextSelectionData::FindPage(int page_num) const {
    const auto found = m_selected.find(page_num);
    return found != m_selected.end() ? found->second : nullptr;
}

TextSelectionData::PagePtr TextSelectionData::GetOrCreatePage(int page_num) {
    PagePtr& page = m_kept[page_num];
    if (!page)
        page = std::make_shared<SinglePageTextSelection>(m_is_right_to_left);
    page->Reset();
    return page;
}

void TextSelectionData::InsertPage(PagePtr selection) {
    const int page_num = selection->GetCurrentPage();
    VNX_CHECK(!HasPage(page_num), "TextSelectionData::InsertPage: page selection already exists");
    m_selected[page_num] = std::move(selection);
}

TextSelectionData::PagePtr TextSelectionData::FarthestPage(int page_num) const {
    return FindFarthest(page_num, [](const SinglePageTextSelection&) { return true; });
}

TextSelectionData::PagePtr TextSelectionData::FindFarthest(int page_num,
                                                           bool (*counts)(const SinglePageTextSelection&)) const {
    PagePtr farthest;
    int64_t distance = 0;
    for (const auto& [number, page] : m_selected) {
        if (std::abs(int64_t{number} - page_num) > distance && counts(*page)) {
            distance = std::abs(int64_t{number} - page_num);
            farthest = page;
        }
    }
    return farthest;
}

}  // namespace vnx::PDF
