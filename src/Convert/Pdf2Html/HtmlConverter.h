#pragma once

#include <memory>

#include "Common/Exception.h"
#include "Convert/OutputOptions.h"
#include "Markup/FontCollector.h"
#include "Markup/XmlWriter.h"
#include "PDF/OCG/InitialContext.h"
#include "PDF/PDFDoc.h"

namespace vnx::pdf2html {

class PageBackgrounds;

/// Turns each page of a document into one for browsers that looks like it: a picture of all graphics, the text over it,
/// and links on top. Subclasses store the files; an e-book also has pages of one size.
class HtmlConverter {
public:
    /// The document must outlive the converter. It stays as it is: a copy is worked on.
    HtmlConverter(const PDF::PDFDoc& doc, const PDF::HTMLOutputOptions& options);
    virtual ~HtmlConverter();

    void Convert();

protected:
    struct PageSize {
        double width, height;
    };

    /// `path` is relative to the page documents. A later file replaces one of the same name.
    virtual void WriteFile(const std::string& path, std::span<const uint8_t> content) = 0;
    void WriteFile(const std::string& path, const XmlWriter& content);

    virtual void BeginDocument() {}
    virtual void WritePage(int page_num);
    /// After the files that the pages share.
    virtual void EndDocument() {}

    /// In points, before the scale that the options ask for.
    virtual PageSize GetPageSize(const PDF::Page& page) const;
    /// Of the page's content within that size.
    virtual double GetFitScale(const PDF::Page& /*page*/) const { return 1; }
    /// Called within the element of the page, before all that it shows.
    virtual void WritePageExtras(const PDF::Page& /*page*/, XmlWriter& /*out*/) {}

    const PDF::PDFDoc& GetDoc() const { return m_doc; }
    const PDF::HTMLOutputOptions& GetOptions() const { return m_options; }
    const ResourceTracker& GetResources() const { return m_resources; }
    /// "cover", "page002": without the ending.
    std::string GetPageBaseName(int page_num) const;
    std::string GetPageFileName(int page_num) const { return GetPageBaseName(page_num) + ".xhtml"; }
    std::string GetPageTitle(int page_num) const;
    /// Of a picture: ".jpg" or ".png".
    const char* GetImageExtension() const { return m_options.images.prefers_jpeg ? ".jpg" : ".png"; }

private:
    /// What the picture behind the text is called, and where it lies on the page as displayed.
    struct Picture {
        std::string path;
        CommonRect box;
        bool shows_text;
    };

    void MeasureText(const PDF::Page& page);
    std::optional<Picture> WritePicture(int page_num);
    void WriteHead(int page_num, const std::optional<Picture>& picture, XmlWriter& out) const;
    void WritePageStyle(int page_num, const std::optional<Picture>& picture, XmlWriter& out) const;
    void WriteText(const PDF::Page& page, bool is_transparent, XmlWriter& out);
    /// Tells the caller's document what the output lacks.
    void NoteLoss(int page_num, const Common::Exception& failure) const;
    void WriteSharedFiles();
    std::string PadNumber(int page_num) const;

    const PDF::PDFDoc& m_doc;
    const PDF::HTMLOutputOptions m_options;
    PDF::PDFDoc m_copy;
    const std::unique_ptr<PDF::OCG::Context> mp_layers;  ///< those that the document shows when it is opened
    ResourceTracker m_resources;
    FontCollector m_fonts{m_resources};
    std::unique_ptr<PageBackgrounds> mp_backgrounds;
};

}  // namespace vnx::pdf2html
