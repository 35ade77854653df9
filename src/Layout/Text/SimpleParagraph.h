#pragma once

#include "Layout/Text/SimpleTextRun.h"

namespace vnx::Layout {

/// Texts and other elements that flow in lines.
class SimpleParagraph final : public iContentNode {
public:
    /// With a style of its own, which begins as a copy.
    SimpleParagraph(ResourceProvider& resources, const SimpleParagraphStyle& prototype);

    SimpleParagraphStyle& GetStyle() const { return m_style; }

    /// UTF-8. Its style begins as that of the paragraph.
    SimpleTextRun& AddTextRun(std::string text) { return AddTextRun(std::move(text), m_style); }
    /// A copy, with a style of its own.
    SimpleTextRun& AddTextRun(const SimpleTextRun& other) { return AddTextRun(other.GetText(), other.GetStyle()); }
    SimpleParagraph& AddParagraph();
    /// Without those of nested paragraphs.
    std::vector<SimpleTextRun*> GetTextRuns() const;

    /// A paragraph within another stands behind a tab, so that some text must have one.
    bool Validate(std::vector<std::string>& errors) const override;
    iMutableElement* AsMutable(const PaginationCtx& ctx) override;
    void Describe(iDescriptionWriter& writer) const override;

private:
    SimpleTextRun& AddTextRun(std::string text, const SimpleTextStyle& prototype);
    bool HasTab() const;

    SimpleParagraphStyle& m_style;
};

}  // namespace vnx::Layout
