#pragma once

#include <string>
#include <string_view>

#include "SDF/Obj.h"

namespace vnx::FDF::xfdf {

/// Puts the rich text of an XFDF comment or answer together again from what an XML parser tells of it.
/// Names and texts are as the parser gives them: UTF-8, names of attributes in a namespace as "URI@local".
class RichText {
public:
    /// `text_before` is what stood between this tag and the last one.
    void StartElement(std::string_view local_name, const char** attributes, std::string_view text_before);
    void EndElement(std::string_view local_name, std::string_view text_before);
    /// The last text, which counts only where there was no markup: some programs write nothing else.
    void End(std::string_view text);

    /// In UTF-8.
    const std::string& GetPlainText() const { return m_plain_text; }
    /// Stores /RC, and /Contents unless the annotation has one: the text alone, as most programs show it.
    void PutInto(SDF::Obj& annot) const;

private:
    bool IsInsideLine() const;
    void WriteSpace(bool is_before_word);
    void AppendText(std::string_view text);

    std::string m_markup, m_plain_text;
    std::string m_space;  ///< since the last word: blanks and line breaks, which may only lay out the XML
};

}  // namespace vnx::FDF::xfdf
