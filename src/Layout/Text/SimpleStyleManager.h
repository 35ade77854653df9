#pragma once

#include <deque>

#include "Layout/Text/SimpleParagraphStyle.h"

namespace vnx::Layout {

/// Owns the styles of a document. A style stays where it is for as long as the manager lives.
class SimpleStyleManager {
public:
    SimpleTextStyle& CreateTextStyle(const SimpleTextStyle& prototype) { return m_text_styles.emplace_back(prototype); }
    SimpleParagraphStyle& CreateParagraphStyle(const SimpleParagraphStyle& prototype) {
        return m_paragraph_styles.emplace_back(prototype);
    }

    /// The one that new paragraphs begin with.
    SimpleParagraphStyle& GetDefaultParagraphStyle() { return m_default_paragraph_style; }
    const SimpleParagraphStyle& GetDefaultParagraphStyle() const { return m_default_paragraph_style; }

private:
    std::deque<SimpleTextStyle> m_text_styles;
    std::deque<SimpleParagraphStyle> m_paragraph_styles;
    SimpleParagraphStyle m_default_paragraph_style;
};

}  // namespace vnx::Layout
