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

/// Null once it is cancelled.
std::shared_ptr<const SourceIndex> ReadText(const PDFDoc& doc, int page_num, TextExtractor::Scope scope,
                                            const Common::CancelFlag* cancel) {
    TextExtractor extractor;
    extractor.SetScope(scope);
    extractor.Begin(doc.GetPage(page_num), nullptr, TextExtractor::e_none, cancel);
    return Common::IsCancelled(cancel) ? nullptr : std::make_shared<const SourceIndex>(extractor.GetStore(), page_num);
}

bool IsOfPage(const std::shared_ptr<const SourceIndex>& text, int page_num) {
    return text && text->GetPageNumber() == page_num;
}

}  // namespace

/// The text in which the range can be seen. Null when there is none.
const SourceIndex* Highlights::PageTexts::Find(const PDFDoc& doc, const Highlight& range,
                                               const Common::CancelFlag* cancel) {
    const int page_num = range.page_num;
    if (page_num < 1 || page_num > doc.GetPageCount() || range.position < 0 || range.length < 1)
        return nullptr;
    if (IsOfPage(attached, page_num) && attached->HasEnds(range))
        return attached.get();
    if (!IsOfPage(content, page_num))
        content = ReadText(doc, page_num, TextExtractor::e_content, cancel);
    if (!content || content->HasEnds(range))
        return content.get();
    if (!IsOfPage(everything, page_num))
        everything = ReadText(doc, page_num, TextExtractor::e_everything, cancel);
    return everything && everything->HasEnds(range) ? everything.get() : content.get();
}

Highlights::PageTexts Highlights::StartTexts(const PDFDoc& doc) const {
    return {.attached = mp_attached_doc == &doc ? mp_attached : nullptr};
}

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
    m_texts = StartTexts(doc);
    m_current = m_entries.empty() ? std::nullopt : std::optional(*m_entries.begin());
}

void Highlights::Next() {
    const auto next = m_current ? m_entries.upper_bound(*m_current) : m_entries.end();
    m_current = next == m_entries.end() ? std::nullopt : std::optional(*next);
}

std::vector<QuadPoint> Highlights::GetCurrentQuads() {
    const SourceIndex* text = m_current ? m_texts.Find(*mp_doc, *m_current, mp_cancel) : nullptr;
    std::vector<Run> runs;
    if (text)
        text->AppendRuns(*m_current, runs);
    std::vector<QuadPoint> quads;
    for (const Run& run : runs)
        quads.push_back(run.quad);
    return quads;
}

std::vector<Highlights::Run> Highlights::GetRuns(const PDFDoc& doc) const {
    std::vector<Run> runs;
    PageTexts texts = StartTexts(doc);
    for (const Highlight& entry : m_entries)
        if (const SourceIndex* text = texts.Find(doc, entry, nullptr))
            text->AppendRuns(entry, runs);
    return runs;
}

void Highlights::Attach(const PDFDoc* doc, std::shared_ptr<const SourceIndex> text) {
    mp_attached_doc = doc;
    mp_attached = std::move(text);
}

}  // namespace vnx::PDF
