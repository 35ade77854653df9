#pragma once

#include <compare>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "Common/CancelFlag.h"
#include "Common/Export.h"
#include "Common/UString.h"
#include "PDF/QuadPoint.h"

namespace vnx::PDF {

class PDFDoc;
class SourceIndex;

/// Ranges of characters on the pages of a document, in order and without repeats: the hits of a search, for example.
/// They count what the page's content shows. Once text before them has gone, by a redaction for example, they mark
/// other words: search again.
///
///     for (highlights.Begin(doc); highlights.HasNext(); highlights.Next())
///         Mark(highlights.GetCurrentPageNumber(), highlights.GetCurrentQuads());
class VNX_API Highlights {
public:
    struct Highlight {
        int page_num = 0;  ///< from 1
        int position = 0;  ///< a source offset: see TextExtractor::Word::GetSourceOffset
        int length = 0;
        auto operator<=>(const Highlight&) const = default;
    };

    /// Characters that follow each other on one line.
    struct Run {
        int page_num;
        UString text;  ///< without the blanks between words
        QuadPoint quad;
    };

    Highlights() = default;
    /// A copy is not in the middle of a walk.
    Highlights(const Highlights& other) { *this = other; }
    Highlights& operator=(const Highlights& other);

    const std::set<Highlight>& GetEntries() const { return m_entries; }
    void Add(const Highlight& highlight) { m_entries.insert(highlight); }
    void Add(const Highlights& other);
    void Clear();

    /// Replaces the entries by those of highlights XML: the text itself, or without a "<" the name of a file.
    /// A file that can't be read holds none.
    void Load(const UString& file_name_or_text);
    /// The file is replaced only when the new one is complete.
    void Save(const UString& file_name) const;

    /// The document and the flag, which ends the reading of a page, must outlive the walk.
    void Begin(const PDFDoc& doc, const Common::CancelFlag* cancel = nullptr);
    bool HasNext() const { return m_current.has_value(); }
    void Next();
    /// 0 at the end.
    int GetCurrentPageNumber() const { return m_current ? m_current->page_num : 0; }
    /// One for each run. None at the end, and for a range that the document doesn't have.
    std::vector<QuadPoint> GetCurrentQuads();

    /// The runs of all entries. Those of neighbouring entries join.
    std::vector<Run> GetRuns(const PDFDoc& doc) const;

    /// For the search: the text of a page of `doc` that need not be extracted again.
    void Attach(const PDFDoc* doc, std::shared_ptr<const SourceIndex> text);

private:
    /// What was read of a page. Most ranges lie in its content; all is read only for the others.
    struct PageTexts {
        const SourceIndex* Find(const PDFDoc& doc, const Highlight& range, const Common::CancelFlag* cancel);

        std::shared_ptr<const SourceIndex> attached, content, everything;
    };

    PageTexts StartTexts(const PDFDoc& doc) const;

    std::set<Highlight> m_entries;
    std::optional<Highlight> m_current;
    const PDFDoc* mp_doc = nullptr;
    const Common::CancelFlag* mp_cancel = nullptr;
    PageTexts m_texts;

    const PDFDoc* mp_attached_doc = nullptr;
    std::shared_ptr<const SourceIndex> mp_attached;
};

}  // namespace vnx::PDF
