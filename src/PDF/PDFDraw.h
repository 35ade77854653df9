#pragma once

#include <array>
#include <climits>
#include <string_view>

#include "Common/AlignedBuffer.h"
#include "Common/UString.h"
#include "PDF/PDFRasterizer.h"

namespace vnx::Filters {
class FilterWriter;
}

namespace vnx::PDF {

/// Turns pages into bitmaps and image files, at a resolution or of a size. One thread uses it at a time.
/// What is wrong with a page's content goes to the error procedure, and the rest is drawn; wrong settings throw, and so
/// does a want of memory.
class VNX_API PDFDraw : public RasterizerOptions {
public:
    /// The bytes of a pixel in the order of memory. Callers store these values: never renumber them.
    enum PixelFormat { e_rgba, e_bgra, e_rgb, e_bgr, e_gray, e_gray_alpha, e_cmyk };

    /// Its pixels belong to the `PDFDraw`, and are good until that draws again.
    struct BitmapInfo {
        uint8_t* pixels = nullptr;
        int width = 0;
        int height = 0;
        size_t stride = 0;  ///< A multiple of 4.
        double dpi = 0;     ///< On paper, where a page's units can be larger than points.
    };

    explicit PDFDraw(double dpi = 92) : m_dpi(dpi) {}

    /// Of these two the last call counts. An inch has 72 of the page's units.
    void SetDPI(double dpi) { m_dpi = dpi; }
    /// A page that keeps its aspect ratio is centred in the image, or with `fit` the image shrinks to it.
    void SetImageSize(int width, int height, bool preserve_aspect_ratio = true, bool fit = false);

    void SetPageBox(Page::Box region) { m_page_box = region; }
    /// Added to the page's own rotation.
    void SetRotate(Page::Rotate angle) { m_rotation = angle; }
    /// On at first: the top of the page is the first row.
    void SetFlipYAxis(bool flip_y) { m_flip_y = flip_y; }
    /// Formats with alpha then start from a transparent page.
    void SetPageTransparent(bool is_transp) { m_is_transparent = is_transp; }
    /// `alpha` counts only for a transparent page.
    void SetDefaultPageColor(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha = 0) {
        m_page_color = {red, green, blue, alpha};
    }
    void SetRasterizerType(PDFRasterizer::Type type) { m_rasterizer.SetRasterizerType(type); }
    /// For a viewer that keeps display lists: those near the page drawn last stay longest.
    void SetNotesCurrentPage(bool notes_page) { m_notes_page = notes_page; }
    /// The flag must outlive the drawing. Once it is set, a bitmap stays as it was drawn, with 4 bytes a pixel (CMYK:
    /// 5), and an export fails.
    void SetCancelFlag(const Common::CancelFlag* cancel) { mp_cancel = cancel; }

    /// `demult` asks for straight alpha.
    BitmapInfo GetBitmap(const Page& page, PixelFormat format = e_bgra, bool demult = false);

    /// `format`: "PNG", "PNG8", "JPEG", "JPG", "TIFF", "TIF", "TIFF8", "TIF8", "BMP" or "RAW", or that in lower case,
    /// whatever the file's name ends in.
    /// `hints` is a dictionary: /ColorSpace /Gray, or /CMYK for TIFF; /BPC 1; /Dither true; /Quality 10 to 100.
    /// The file is replaced only when the new one is complete.
    void Export(const Page& page, const UString& filename, std::string_view format = "PNG",
                const SDF::Obj* hints = nullptr);
    void Export(const Page& page, Filters::FilterWriter& out, std::string_view format = "PNG",
                const SDF::Obj* hints = nullptr);

    /// `rect` is in points from the device's origin.
    void DrawInRect(const Page& page, Platform::OutputDevice& device, const Rect& rect);
    /// The same on a canvas, which gets the page as paths and images if the rasterizer's type is `e_GDIPlus`.
    void DrawInRect(const Page& page, Platform::Canvas& canvas, const Rect& rect);

private:
    friend class PageExport;

    /// The image that a page becomes.
    struct Layout {
        int width;
        int height;
        double dpi;
        Common::Matrix2D device_mtx;
    };

    /// How the page colour of a transparent page enters the buffer.
    enum Backdrop { e_opaque, e_straight, e_premultiplied };

    template <class Target>
    void DrawOnto(Target& device, const Page& page, const Rect& rect);
    Layout CalcDevMtx(const Page& page, double dpi, int width, int height) const;
    /// Draws all rows, or those from `first_row` to before `end_row`.
    BitmapInfo RenderToBuffer(const Page& page, PixelFormat format, Backdrop backdrop, bool demult, int first_row = 0,
                              int end_row = INT_MAX);
    BitmapInfo PrepareBuffer(int width, int height, std::span<const uint8_t> pixel);
    std::array<uint8_t, 5> GetBackdropPixel(PixelFormat format, Backdrop backdrop) const;

    PDFRasterizer m_rasterizer;
    Common::AlignedBuffer m_buffer;
    const Common::CancelFlag* mp_cancel = nullptr;

    double m_dpi;  ///< Negative while the size is what counts.
    int m_width = 0;
    int m_height = 0;
    bool m_preserves_aspect_ratio = true;
    bool m_fits_page = false;
    Page::Box m_page_box = Page::e_crop;
    Page::Rotate m_rotation = Page::e_0;
    bool m_flip_y = true;
    bool m_is_transparent = false;
    bool m_notes_page = false;
    PageColor m_page_color{255, 255, 255, 0};
};

}  // namespace vnx::PDF
