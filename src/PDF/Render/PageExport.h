#pragma once

#include "Common/PixHandle.h"
#include "PDF/PDFDraw.h"

namespace vnx::PDF {

/// Draws a page and writes it as an image file. `PDFDraw::Export` explains the formats and hints.
class PageExport {
public:
    enum FileType { e_png, e_jpeg, e_tiff, e_bmp, e_raw };
    enum Colors { e_color, e_gray, e_bilevel, e_palette, e_cmyk };

    /// Throws for a format that it doesn't know.
    PageExport(PDFDraw& draw, std::string_view format, const SDF::Obj* hints);

    /// Flushes the chain of `out`.
    void Write(const Page& page, Filters::FilterWriter& out) const;
    /// The same file, of which only some rows at a time are in memory where that takes hardly longer.
    void WriteInBands(const Page& page, Filters::FilterWriter& out) const;

    /// Black and white, with 8 pixels to the byte.
    struct BilevelPage : PDFDraw::BitmapInfo {
        Img::PixHandle owner;  ///< of the pixels
    };
    /// Every line keeps at least one pixel, however thin it is.
    static BilevelPage DrawBilevel(PDFDraw& draw, const Page& page, bool dither);

private:
    void ReadHints(const SDF::Obj& hints);
    PDFDraw::PixelFormat GetPixelFormat() const;

    PDFDraw& m_draw;
    FileType m_type;
    Colors m_colors;
    bool m_dither = false;
    int m_quality = 60;
};

}  // namespace vnx::PDF
