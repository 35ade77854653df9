#pragma once

#include <string>
#include <vector>

#include "Markup/DocumentIndex.h"
#include "PDF/PDFDraw.h"
#include "PDF2SVG/PageWriter.h"

namespace vnx {

/// Writes pages as SVG files into a folder, with the fonts, pictures and thumbnails that belong to them. One object
/// serves one conversion; it only reads what it is given. What has to be left out is noted with the document.
class PDF2SVGIMPL {
public:
    /// The names of all files begin with `base_name`.
    PDF2SVGIMPL(const PDF::SVGOutputOptions& options, const std::string& folder, const std::string& base_name);

    /// `number` is the page's in the document that the index tells of, and `suffix` sets its files apart.
    void WritePage(const PDF::Page& page, int number, const std::string& suffix);
    /// Of the page written last. `size` is that of the longer side, in pixels.
    void WriteThumbnail(const PDF::Page& page, const std::string& suffix, uint32_t size);

    // After the last page

    void WriteXmlIndex(SDF::SDFDoc& doc) const;
    /// The fonts, unless the pages have them or do without.
    void WriteFontStyleSheet();

private:
    std::string MakeHead(const pdf2svg::StyleClasses& classes);
    std::string MakeSvgFont(const pdf2xps::XPSFont& font, const std::string& family);
    const char* GetExtension() const { return m_parts.options.compress ? "svgz" : "svg"; }
    UString GetPath(const std::string& file_name) const { return UString::FromUtf8(m_folder + '/' + file_name); }

    const std::string m_folder, m_base_name;
    pdf2svg::SharedParts m_parts;
    std::vector<pdf2html::IndexedPage> m_pages;
    PDF::PDFDraw m_thumbnails;
};

}  // namespace vnx
