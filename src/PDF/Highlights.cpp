#include "PDF/Highlights.h"

#include "Common/ByteSpan.h"
#include "Common/Damage.h"
#include "Filters/FilterReader.h"
#include "Filters/WriteFileSafely.h"
#include "PDF/PDFDoc.h"
#include "PDF/Text/HighlightFormat.h"
#include "PDF/Text/SourceIndex.h"
#include "PDF/TextExtractor.h"
#include "Platform/FileSystem.h"

namespace vnx::PDF {

namespace {

/// `text` is what was extracted last; it is replaced if the range lies on another page.
void AppendRuns(const PDFDoc& doc, const Highlights::Highlight& range, const Common::CancelFlag* cancel,
                std::shared_ptr<const SourceIndex>& text, std::vector<Highlights::Run>& runs) {
    if (range.page_num < 1 || range.page_num > doc.GetPageCount() || range.position < 0 || range.length < 1)
        return;
    if (!text || text->GetPageNumber() != range.page_num) {
        TextExtractor extractor;
        extractor.Begin(doc.GetPage(range.page_num), nullptr, TextExtractor::e_none, cancel);
        if (Common::IsCancelled(cancel))
            return;
        text = std::make_shared<const SourceIndex>(extractor.GetStore(), range.page_num);
    }
    text->AppendRuns(range, runs);
}

}  // namespace

Highlights& Highlights::operator=(const Highlights& other) {
    m_entries = other.m_entries;
    m_current.reset();
    Attach(other.mp_attached_doc, other.mp_attached);
    return *this;
}

void Highlights::Add(const Highlights& other) {
    if (&other != this)
        m_entries.insert(other.m_entries.begin(), other.m_entries.end());
}

void Highlights::Clear() {
    m_entries.clear();
    m_current.reset();
    Attach(nullptr, nullptr);
}

void Highlights::Load(const UString& file_name_or_text) {
    Clear();
    if (file_name_or_text.View().find(u'<') != std::u16string_view::npos)
        return ParseHighlightFormat(file_name_or_text.ConvertToAscii(), m_entries);

    Common::SurviveDamage([&] {  // what names no file is taken for the text itself, which names no highlight
        if (Platform::IsRegularFile(Common::ToPath(file_name_or_text))) {
            Filters::StdFile file(file_name_or_text);
            ParseHighlightFormat(Common::AsText(Filters::ReadAll(file)), m_entries);
        }
    });
}

void Highlights::Save(const UString& file_name) const {
    Filters::WriteFileSafely(file_name,
                             [&](Filters::FilterWriter& writer) { writer.WriteString(FormatHighlights(m_entries)); });
}

void Highlights::Begin(const PDFDoc& doc, const Common::CancelFlag* cancel) {
    mp_doc = &doc;
    mp_cancel = cancel;
    mp_loaded.reset();
    m_current = m_entries.empty() ? std::nullopt : std::optional(*m_entries.begin());
}

void Highlights::Next() {
    const auto next = m_current ? m_entries.upper_bound(*m_current) : m_entries.end();
    m_current = next == m_entries.end() ? std::nullopt : std::optional(*next);
}

std::vector<QuadPoint> Highlights::GetCurrentQuads() {
    if (!m_current)
        return {};
    if (mp_attached && mp_attached_doc == mp_doc && mp_attached->GetPageNumber() == m_current->page_num)
        mp_loaded = mp_attached;

    std::vector<Run> runs;
    AppendRuns(*mp_doc, *m_current, mp_cancel, mp_loaded, runs);
    std::vector<QuadPoint> quads;
    for (const Run& run : runs)
        quads.push_back(run.quad);
    return quads;
}

std::vector<Highlights::Run> Highlights::GetRuns(const PDFDoc& doc) const {
    std::vector<Run> runs;
    std::shared_ptr<const SourceIndex> text;
    for (const Highlight& entry : m_entries)
        AppendRuns(doc, entry, nullptr, text, runs);
    return runs;
}

void Highlights::Attach(const PDFDoc* doc, std::shared_ptr<const SourceIndex> text) {
    mp_attached_doc = doc;
    mp_attached = std::move(text);
}

}  // namespace vnx::PDF
