#include "Filters/IndentingXMLWriter.h"

#include <utility>

#include "Common/Exception.h"
#include "Common/XMLEscape.h"

namespace vnx::Common {

IndentingXMLWriter::IndentingXMLWriter(Filters::FilterWriter& output) : m_output(output) {
    m_output.WriteString(R"(<?xml version="1.0" encoding="UTF-8"?>)");
}

void IndentingXMLWriter::AddAttribute(std::string_view name, std::string_view value) {
    m_attributes.insert(0, ' ' + XMLEscapeUtf8(name) + "=\"" + XMLEscapeUtf8(value) + '"');
}

void IndentingXMLWriter::StartElement(std::string_view name) {
    std::string escaped = XMLEscapeUtf8(name);
    WriteStartTag(escaped);
    m_open_elements.push_back(std::move(escaped));
}

void IndentingXMLWriter::WriteElement(std::string_view name, std::string_view text, bool escape) {
    WriteElement(name, [&](Filters::FilterWriter& output) {
        output.WriteString(escape ? XMLEscapeUtf8(text) : text.substr(0, text.find('\0')));
    });
}

void IndentingXMLWriter::WriteElement(std::string_view name,
                                      const std::function<void(Filters::FilterWriter&)>& write_content) {
    const std::string escaped = XMLEscapeUtf8(name);
    WriteStartTag(escaped);
    write_content(m_output);
    m_output.WriteString("</" + escaped + '>');
}

void IndentingXMLWriter::EndElement() {
    VNX_CHECK(!m_open_elements.empty(), "No XML element is open");
    const std::string name = std::move(m_open_elements.back());
    m_open_elements.pop_back();
    StartLine();
    m_output.WriteString("</" + name + '>');
}

void IndentingXMLWriter::EndAll() {
    while (!m_open_elements.empty())
        EndElement();
}

void IndentingXMLWriter::StartLine() { m_output.WriteString('\n' + std::string(m_open_elements.size(), '\t')); }

void IndentingXMLWriter::WriteStartTag(const std::string& name) {
    StartLine();
    m_output.WriteString('<' + name + std::exchange(m_attributes, {}) + '>');
}

}  // namespace vnx::Common
