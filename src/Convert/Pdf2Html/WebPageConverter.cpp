#include "Convert/Pdf2Html/WebPageConverter.h"

#include "Common/ByteSpan.h"
#include "Common/XMLEscape.h"
#include "Convert/Pdf2Html/OutputFolder.h"
#include "Convert/Pdf2Html/SharedFiles.h"
#include "Markup/DocumentIndex.h"

namespace vnx::pdf2html {

WebPageConverter::WebPageConverter(const PDF::PDFDoc& doc, const UString& folder, const PDF::HTMLOutputOptions& options)
    : HtmlConverter(doc, options), m_folder(folder) {
    CreateFolder(folder);
}

void WebPageConverter::WriteFile(const std::string& path, std::span<const uint8_t> content) {
    WriteIntoFolder(m_folder, path, content);
}

void WebPageConverter::EndDocument() {
    if (m_writes_index)
        WriteFile("container.xml", Common::AsBytes(MakeIndex()));
}

std::string WebPageConverter::MakeIndex() const {
    std::vector<IndexedPage> pages;
    for (int page_num = 1; page_num <= GetDoc().GetPageCount(); ++page_num) {
        const PDF::Page page = GetDoc().GetPage(page_num);
        pages.push_back({page_num, GetPageFileName(page_num), page.GetPageWidth(), page.GetPageHeight()});
    }
    const std::string name = Common::XMLEscapeCodePoints(GetDocumentTitle(GetDoc(), m_folder));
    return MakeDocumentIndex(GetDoc().GetSDFDoc(), "name=\"" + name + "\"", pages, /*decimals=*/2);
}

}  // namespace vnx::pdf2html
