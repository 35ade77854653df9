#pragma once

#include "Convert/Pdf2Html/Epub/EpubPackage.h"
#include "Convert/Pdf2Html/Epub/ManifestItem.h"
#include "Convert/Pdf2Html/HtmlConverter.h"
#include "PDF/Bookmark.h"

namespace vnx::Common {
class IndentingXMLWriter;
}

namespace vnx::pdf2html {

/// Makes an EPUB 3 book whose pages look like those of the document. They all get the size that most of them have:
/// the others are scaled into it.
class EpubConverter final : public HtmlConverter {
public:
    EpubConverter(const PDF::PDFDoc& doc, const UString& path, const PDF::HTMLOutputOptions& options,
                  const PDF::EPUBOutputOptions& epub_options);

private:
    struct Chapter {
        std::string title;
        int page_num = 0;
        std::vector<Chapter> parts;
    };

    using HtmlConverter::WriteFile;
    void WriteFile(const std::string& path, std::span<const uint8_t> content) override;
    void BeginDocument() override;
    void WritePage(int page_num) override;
    void EndDocument() override;
    PageSize GetPageSize(const PDF::Page&) const override { return m_page_size; }
    double GetFitScale(const PDF::Page& page) const override;
    void WritePageExtras(const PDF::Page& page, XmlWriter& out) override;

    Point GetMargin(const PDF::Page& page) const;
    void WriteCoverImage();
    void WriteCoverPage();

    void WriteContainer();
    void WriteDisplayOptions();
    void WriteNavigation();
    static std::vector<Chapter> ListChapters(PDF::Bookmark bookmark);
    void WriteChapters(const std::vector<Chapter>& chapters, Common::IndentingXMLWriter& out) const;
    void WritePackageDocument();
    void WriteMetadata(Common::IndentingXMLWriter& out) const;

    const UString m_path;
    const PDF::EPUBOutputOptions m_epub_options;
    std::unique_ptr<EpubPackage> mp_package;
    std::vector<ManfiestItem> m_manifest;
    PageSize m_page_size{0, 0};
};

}  // namespace vnx::pdf2html
