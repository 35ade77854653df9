// TextExtractor's outputs of a whole page: plain text and XML.

#include <vector>

#include "Common/NumberText.h"
#include "Common/Unicode.h"
#include "Common/XMLEscape.h"
#include "PDF/Text/Characters.h"
#include "PDF/Text/StyleAttribute.h"
#include "PDF/Text/TextExtractorImpl.h"
#include "PDF/TextExtractor.h"

namespace vnx::PDF {
namespace {

using Common::FormatGeneral;

/// A control character on a page is a glyph whose font gives no better name, often a quote or a ligature. Were it white
/// space, it would swallow the blank before it. So would joiners, direction marks and blanks without width.
bool IsWhite(char16_t c) {
    const bool is_zero_width = c >= 0x200B && c <= 0x200F;
    return c == '\n' || (c >= ' ' && Common::IsUnicodeSpace(c) && !is_zero_width);
}

/// The hyphens at which a word is split, and not one that a figure or a name ends with: "1990-", "AA-".
std::vector<size_t> FindSplits(const TextExtractorImpl& store) {
    std::vector<size_t> hyphens;
    const std::u16string_view text = store.GetText();
    const auto lines = store.GetLines();
    for (size_t i = 0; i + 1 < lines.size(); ++i) {
        const size_t next_line = store.GetWords()[lines[i].first_word + lines[i].word_count].first_char;
        if (lines[i].ends_with_hyphen && lines[i].flow == lines[i + 1].flow && IsLetter(text[next_line - 3]) &&
            IsSmallLetter(text[next_line]))
            hyphens.push_back(next_line - 2);
    }
    return hyphens;
}

/// The line break of a joined word moves behind it. Of a run of white space only the last unit stays.
std::u16string Dehyphenate(std::u16string_view text, std::span<const size_t> hyphens) {
    std::u16string result;
    result.reserve(text.size());
    bool owes_line_break = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const char16_t c = text[i];
        if (!hyphens.empty() && i == hyphens[0]) {
            hyphens = hyphens.subspan(1);
            owes_line_break = true;
            ++i;
        } else if (!IsWhite(c)) {
            result += c;
        } else if (c == '\n' || (owes_line_break && !IsWhite(text[i - 1]))) {
            if (!result.empty())
                result += '\n';
            owes_line_break = false;
        } else if (i + 1 == text.size() || !IsWhite(text[i + 1])) {
            result += c;
        }
    }
    return result;
}

class PageXMLWriter {
public:
    explicit PageXMLWriter(uint32_t flags) : m_flags(flags) {}

    std::string Write(const Page& page, TextExtractor::Line line) {
        m_xml = std::string("<?xml version=\"1.0\" encoding=\"") + (m_flags & e_ascii_only ? "utf-16" : "utf-8") +
                "\" ?>\n";
        WritePageTag(page);
        for (; line.IsValid(); line = line.GetNextLine()) {
            if (line.GetNumWords() > 0) {
                EnterParagraph(line.GetFlowID(), line.GetParagraphID());
                WriteLine(line);
            }
        }
        EnterParagraph(e_closed, e_closed);
        return std::move(m_xml += "</Page>\n");
    }

private:
    static constexpr uint32_t e_ascii_only = 8;
    static constexpr int e_closed = -1;

    static std::string FormatBox(const CommonRect& box) {
        return FormatGeneral(box.x1) + ", " + FormatGeneral(box.y1) + ", " + FormatGeneral(box.Width()) + ", " +
               FormatGeneral(box.Height());
    }

    std::string Escape(const UString& text) const {
        const UString units = Uni::ReplaceNonCharacters(text.View());
        return m_flags & e_ascii_only ? Common::XMLEscapeCodePoints(units) : Common::XMLEscapeToUtf8(units);
    }

    void WriteAttribute(const char* name, const std::string& value) {
        m_xml.append(" ").append(name).append("=\"").append(value).append("\"");
    }

    void WritePageTag(const Page& page) {
        const Rect letter(0, 0, 612, 792);
        m_xml += "<Page";
        WriteAttribute("num", std::to_string(page.IsValid() ? page.GetIndex() : 0));
        WriteAttribute("crop_box", FormatBox(page.IsValid() ? page.GetCropBox() : letter));
        WriteAttribute("media_box", FormatBox(page.IsValid() ? page.GetMediaBox() : letter));
        WriteAttribute("rotate", std::to_string(page.IsValid() ? 90 * page.GetRotation() : 0));
        m_xml += ">\n";
    }

    void EnterParagraph(int flow, int paragraph) {
        if (flow == m_flow && paragraph == m_paragraph)
            return;
        if (m_paragraph != e_closed)
            m_xml += "</Para>\n";
        if (flow != m_flow && m_flow != e_closed)
            m_xml += "</Flow>\n";
        if (flow != m_flow && flow != e_closed)
            m_xml += "<Flow id=\"" + std::to_string(flow) + "\">\n";
        if (paragraph != e_closed)
            m_xml += "<Para id=\"" + std::to_string(paragraph) + "\">\n";
        m_flow = flow;
        m_paragraph = paragraph;
    }

    /// Returns the style, when that is asked for.
    template <class LineOrWord>
    TextExtractor::Style WriteStartTag(const char* start, const LineOrWord& item, TextExtractor::Style inherited) {
        const auto style = m_flags & TextExtractor::e_output_style_info ? item.GetStyle() : inherited;
        m_xml += start;
        if (m_flags & TextExtractor::e_output_bbox)
            WriteAttribute("box", FormatBox(item.GetBBox()));
        if (style != inherited)
            WriteAttribute("style", FormatStyleAttribute(style, Escape(style.GetFontName())));
        m_xml += '>';
        return style;
    }

    void WriteLine(const TextExtractor::Line& line) {
        const TextExtractor::Style style = WriteStartTag("<Line", line, {});
        m_xml += '\n';
        for (auto word = line.GetFirstWord(); word.IsValid(); word = word.GetNextWord()) {
            if (m_flags & TextExtractor::e_words_as_elements) {
                WriteStartTag("<Word", word, style);
                m_xml += Escape(word.GetString()) + "</Word>\n";
            } else {
                m_xml.append(word.GetCurrentNum() > 1 ? " " : "").append(Escape(word.GetString()));
            }
        }
        m_xml += "</Line>\n";
    }

    uint32_t m_flags;
    std::string m_xml;
    int m_flow = e_closed;
    int m_paragraph = e_closed;
};

}  // namespace

UString TextExtractor::GetAsText(bool dehyphen) const {
    if (!mp_store)
        return {};
    return dehyphen ? Dehyphenate(mp_store->GetText(), FindSplits(*mp_store)) : std::u16string(mp_store->GetText());
}

UString TextExtractor::GetAsXML(uint32_t xml_output_flags) const {
    return UString::FromUtf8(PageXMLWriter(xml_output_flags).Write(m_page, GetFirstLine()));
}

}  // namespace vnx::PDF
