#pragma once

#include <set>

#include "Convert/OutputOptions.h"
#include "Convert/Pdf2Html/Reflow/ByProducts.h"
#include "DLA/PageStore.h"
#include "Markup/ResourceTracker.h"
#include "Markup/XmlWriter.h"
#include "PDF/PDFDoc.h"

namespace vnx::pdf2html {

/// Writes the text, tables and pictures of a document as one web page that fits any window, into a folder with all that
/// it needs. The file has the document's name.
class WebPageReflowConverter {
public:
    /// Creates the folder, but not the one that it is to stand in. The document must outlive the converter, which
    /// leaves it as it is.
    WebPageReflowConverter(const PDF::PDFDoc& doc, const UString& folder, const PDF::HTMLOutputOptions& options);

    void SetByProducts(const ReflowByProducts& by_products) { m_by_products = by_products; }
    void Convert();

private:
    void WritePage(const DLA::PageStore& page, int page_num, XmlWriter& out);
    /// Each name once. `make_file` returns the content.
    template <class MakeFile>
    void WriteImageFile(const std::string& name, int page_num, MakeFile&& make_file);
    /// One that the page refers to by that address. An earlier page with other files is lost with the first of them.
    void WriteFile(const std::string& address, std::span<const uint8_t> content) const;
    std::string MakeHead() const;

    const PDF::PDFDoc& m_doc;
    const PDF::PDFDoc m_copy;  ///< with all that its pages show as their content
    const UString m_folder;
    const std::string m_name;    ///< Of the page, without its ending.
    std::string m_files_folder;  ///< An address, as all in the page.
    ResourceTracker m_resources;
    std::set<std::string> m_image_files;
    ReflowByProducts m_by_products;
};

}  // namespace vnx::pdf2html
