#include "Markup/XmlWriter.h"

#include <algorithm>

#include "Common/NumberText.h"

namespace vnx::pdf2html {

XmlWriter& XmlWriter::AddAttribute(std::string_view name, std::string_view value) {
    std::erase_if(m_attributes, [name](const auto& attribute) { return attribute.first == name; });
    m_attributes.emplace_back(name, value);
    return *this;
}

XmlWriter& XmlWriter::AddAttribute(std::string_view name, double value) {
    return AddAttribute(name, Common::FormatGeneral(value));
}

XmlWriter& XmlWriter::AddStyle(std::string_view name, std::string_view value) {
    m_styles.emplace_back(name, value);
    return *this;
}

XmlWriter& XmlWriter::AddStyle(std::string_view name, const CssLength& length) {
    return AddStyle(name, LengthToCSS(length, true));
}

XmlWriter& XmlWriter::AddForAllBrowsers(const std::string& name, std::string_view value) {
    for (const char* prefix : {"", "-moz-", "-ms-", "-o-", "-webkit-"})
        AddStyle(prefix + name, value);
    return *this;
}

void XmlWriter::StartElement(std::string_view name) {
    WriteTag(name, ">");
    m_open.emplace_back(name);
}

void XmlWriter::WriteEmptyElement(std::string_view name) { WriteTag(name, "/>"); }

void XmlWriter::WriteElement(std::string_view name, std::string_view text) {
    StartElement(name);
    WriteRaw(text);
    EndElement();
}

void XmlWriter::EndElement() {
    if (m_open.empty())
        return;
    m_text.append("</").append(m_open.back()).append(">");
    m_open.pop_back();
}

void XmlWriter::EndAll() {
    while (!m_open.empty())
        EndElement();
}

void XmlWriter::WriteStyleRule(std::string_view selector) {
    if (m_styles.empty())
        return;
    const bool is_single = m_styles.size() == 1;
    m_text.append(selector).append(" {");
    for (auto style = m_styles.rbegin(); style != m_styles.rend(); ++style) {
        m_text += is_single ? " " : "\n\t";
        AppendStyle(style->first, style->second, m_text);
    }
    m_text += is_single ? " }\n" : "\n}\n";
    m_styles.clear();
}

void XmlWriter::WriteTag(std::string_view name, std::string_view end) {
    m_text.append("<").append(name);
    for (auto attribute = m_attributes.rbegin(); attribute != m_attributes.rend(); ++attribute)
        m_text.append(" ").append(attribute->first).append("=\"").append(attribute->second).append("\"");
    m_text += end;
    m_attributes.clear();
}

}  // namespace vnx::pdf2html
