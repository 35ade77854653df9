/*
 * Searches a range of pages in steps: each `Run` goes on from the kept page and position until
 * there is something to report. It loads the text of a page when needed, asks the pattern for the
 * next match, and turns the page when there is none. `Begin` must succeed first. Settings may
 * change between runs: what alters the extraction drops the page's text, to be read again, while a
 * new pattern keeps it where it can.
 */
#include "PDF/TextSearch.h"

#include <algorithm>
#include <utility>

#include "Common/Exception.h"
#include "PDF/OCG/Context.h"
#include "PDF/PDFDoc.h"
#include "PDF/Text/Search/SearchPattern.h"
#include "PDF/Text/SourceIndex.h"

namespace vnx::PDF {

TextSearch::TextSearch() = default;
TextSearch::~TextSearch() = default;

bool TextSearch::Begin(const PDFDoc& doc, const UString& pattern, uint32_t mode, int start_page, int end_page) {
    // Cleared first and set again at the very end, so after a failed `Begin` the next `Run` throws
    // instead of going on with the old search. Only a pointer is kept: the document must outlive
    // the search.
    mp_doc = nullptr;
    LeavePage();
    const int page_count = doc.GetPageCount();
    // Two numbers below 1 mean the whole document. With 0 and 5 the start stays 0, and the range
    // is refused.
    if (start_page <= 0 && end_page <= 0) {
        start_page = 1;
        end_page = page_count;
    }
    if (pattern.Empty() || start_page < 1 || start_page > end_page || end_page > page_count)
        return false;

    Prepare(pattern, mode);
    m_first_page = start_page;
    m_last_page = end_page;
    m_page = m_start_page = mode & e_search_up ? end_page : start_page;
    m_page_count = end_page - start_page + 1;
    m_pages_done = 0;
    mp_doc = &doc;
    return true;
}

bool TextSearch::SetPattern(const UString& pattern) {
    if (!pattern.Empty())
        Prepare(pattern, m_mode);
    return !pattern.Empty();
}

void TextSearch::SetMode(uint32_t mode) {
    // Must be worked out before `Prepare` overwrites `m_mode`.
    const bool turns_around = (mode ^ m_mode) & e_search_up;
    if (mp_pattern)
        Prepare(m_pattern_text, mode);
    m_mode = mode;
    if (turns_around && mp_text && mp_text->Size() > 0)
        TurnAround();
}

void TextSearch::Prepare(const UString& pattern, uint32_t mode) {
    mp_pattern = std::make_unique<SearchPattern>(pattern.View(), mode);
    m_pattern_text = pattern;
    m_mode = mode;
    // Comes before the text is converted: a change of direction drops the text, and then there is
    // nothing to convert.
    ChooseDirection();
    if (mp_text && mp_text->GetForm() != mp_pattern->GetForm()) {
        // The two forms of a text may differ in length, so the end is kept as the end: 500 of 500
        // becomes 520 of 520. Other positions keep their number, cut down to the new size.
        const bool is_at_end = m_position == mp_text->Size();
        mp_text = std::make_unique<SearchText>(mp_text->GetStore(), mp_pattern->GetForm());
        m_position = is_at_end ? mp_text->Size() : std::min(m_position, mp_text->Size());
    }
}

// The position stands just outside the last hit. One unit into that hit is far enough not to find it again.
void TextSearch::TurnAround() {
    const size_t size = mp_text->Size();
    if (m_mode & e_search_up)
        m_position = m_position == size ? size - 1 : std::max<size_t>(m_position, 2) - 2;
    else
        m_position = m_position == size ? 1 : std::min(m_position + 2, size);
}

TextSearch::ResultCode TextSearch::Run(int& page_num, UString& found, UString& ambient, Highlights& highlights) {
    ResetCancel();
    page_num = 0;
    found = ambient = {};
    highlights.Clear();
    m_pages_done = 0;
    VNX_CHECK(mp_doc, "The instance hasn't been initialized yet.");

    while (!IsCancelled()) {
        if (m_is_stopped)
            return e_stopped;
        // A downward search that is over has moved one page past the range, so further runs end
        // here at once.
        if (m_page > m_last_page && !m_wraps_around)
            return e_done;
        // Loading is a pass of its own, so that a cancel is noticed before the search. The text is
        // then still null, and the next `Run` loads the page again.
        if (!mp_text) {
            LoadPage();
        } else if (FindOnPage(found, ambient, highlights)) {
            page_num = m_page;
            return e_found;
        } else if ((m_mode & e_page_stop) && !std::exchange(m_is_page_reported, true)) {
            page_num = m_page;
            return e_page;
        } else if (!TurnPage()) {
            return e_done;
        }
    }
    return e_cancelled;
}

bool TextSearch::FindOnPage(UString& found, UString& ambient, Highlights& highlights) {
    // `m_position` moves on with each match, so the next call continues behind it in the direction
    // of the search.
    const std::optional<TextRange> match = mp_pattern->FindNext(*mp_text, m_position);
    if (!match)
        return false;
    m_is_page_reported = false;

    // The match counts in the pattern's form of the text, while strings, context and source
    // offsets need places in the raw text.
    const TextRange raw = mp_pattern->ToRaw(*mp_text, *match);
    found = UString(mp_text->GetRaw(raw));
    if (m_mode & e_ambient_string)
        ambient = UString(mp_text->GetRaw(mp_text->GetContext(raw, m_mode & e_highlight)));
    if (m_mode & e_highlight) {
        // Built at the first highlighted hit of a page and kept for the others. The highlights
        // share it, so it outlives the turning of the page.
        if (!mp_source_index)
            mp_source_index = std::make_shared<const SourceIndex>(mp_text->GetStore(), m_page);
        for (const Highlights::Highlight& range : mp_source_index->FindRanges(mp_text->GetSourceOffsets(raw)))
            highlights.Add(range);
        highlights.Attach(mp_doc, mp_source_index);
    }
    return true;
}

void TextSearch::LoadPage() {
    const PageIterator page = mp_doc->PageFind(m_page);  // it may have gone since the search began
    // A page that has gone is read as an invalid one: it has no text, and the search passes on to
    // the next.
    m_extractor.Begin(page != mp_doc->PageEnd() ? *page : Page(), nullptr, TextExtractor::e_none,
                      mp_owner_cancel ? mp_owner_cancel : &m_is_cancelled);
    // A cancelled extraction may hold only part of the page, so its text is not taken over.
    if (IsCancelled())
        return;
    mp_text = std::make_unique<SearchText>(m_extractor.GetStore(), mp_pattern->GetForm());
    // An upward search starts on the last unit. On an empty page, size minus 1 would wrap round,
    // so the position is 0.
    m_position = (m_mode & e_search_up) && mp_text->Size() > 0 ? mp_text->Size() - 1 : 0;
}

void TextSearch::LeavePage() {
    mp_text.reset();
    mp_source_index.reset();
    m_is_page_reported = false;
}

bool TextSearch::TurnPage() {
    const bool is_upward = m_mode & e_search_up;
    // Checked before the page is left, so an upward search ends while still on its first page. A
    // downward one over pages 3 to 7 goes on to 8, which the range check below turns into the end.
    if (is_upward && m_page <= m_first_page && !m_wraps_around)
        return false;

    LeavePage();
    ++m_pages_done;
    if (is_upward)
        m_page = m_page > m_first_page ? m_page - 1 : m_last_page;
    else
        m_page = m_page < m_last_page || !m_wraps_around ? m_page + 1 : m_first_page;
    if (!m_wraps_around)
        return m_page <= m_last_page;
    // A full round ends back at the start page. For pages 3 to 5 with a start at 9, that page
    // never comes again: 3, 4 and 5 follow, and the fourth turn exceeds the count of 3.
    return m_page != m_start_page && m_pages_done <= m_page_count;  // the start may lie outside the range
}

int TextSearch::GetCurrentPage() const { return !mp_doc ? -1 : m_page > m_last_page ? 0 : m_page; }

void TextSearch::SetCurrentPage(int page_num, bool defer) {
    if (!mp_doc || page_num < 1 || page_num > mp_doc->GetPageCount())
        return;
    // Choosing the current page again keeps its text and position.
    if (page_num != m_page)
        LeavePage();
    m_page = m_start_page = page_num;
    if (!defer && !mp_text)
        LoadPage();
}

void TextSearch::SetRightToLeftLanguage(bool right_to_left) {
    m_is_right_to_left = right_to_left;
    ChooseDirection();
}

void TextSearch::ChooseDirection() {
    const bool is_right_to_left = m_is_right_to_left || (mp_pattern && mp_pattern->IsRightToLeft());
    // The loaded text is in the other reading order, so it can't be used any more. The page is
    // read again and searched from its beginning.
    if (is_right_to_left != m_extractor.IsRightToLeft())
        LeavePage();
    m_extractor.SetRightToLeft(is_right_to_left);
}

void TextSearch::SetScope(Scope scope, const OCG::Context* layers) {
    // Layers are compared by content, so passing an equal context again doesn't lose the place on
    // the page.
    const bool has_same_layers = layers ? mp_layers && mp_layers->IsLike(*layers) : !mp_layers;
    if (scope == m_scope && has_same_layers)
        return;
    LeavePage();
    m_scope = scope;
    mp_layers = layers ? std::make_shared<const OCG::Context>(*layers) : nullptr;
    m_extractor.SetScope(scope, layers);
}

float TextSearch::GetProgress() const {
    const int page_count = m_page_count;
    // The cap is needed because a round that starts outside the range turns one page more than it
    // has: 4 of 3 counts as 1.
    return page_count > 0 ? std::min(static_cast<float>(m_pages_done) / page_count, 1.0f) : 1.0f;
}

}  // namespace vnx::PDF
