#pragma once

#include "Convert/Pdf2Html/HtmlConverter.h"

namespace vnx::pdf2html {

/// Writes the pages and all that they need into a folder, and on request an index of them.
class WebPageConverter final : public HtmlConverter {
public:
    /// Creates the folder, but not the one that it is to stand in.
    WebPageConverter(const PDF::PDFDoc& doc, const UString& folder, const PDF::HTMLOutputOptions& options);

    /// "container.xml": the document's information, its pages with their sizes, and its bookmarks.
    void SetWritesIndex(bool writes_index) { m_writes_index = writes_index; }

private:
    using HtmlConverter::WriteFile;
    void WriteFile(const std::string& path, std::span<const uint8_t> content) override;
    void EndDocument() override;
    std::string MakeIndex() const;

    const UString m_folder;
    bool m_writes_index = false;
};

}  // namespace vnx::pdf2html
