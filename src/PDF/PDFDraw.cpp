#include "PDF/PDFDraw.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

#include "Common/Exception.h"
#include "Common/Fractions.h"
#include "Filters/WriteFileSafely.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/DispCache/DispCache.h"
#include "PDF/Image/PixelConversion.h"
#include "PDF/Render/DrawnBox.h"
#include "PDF/Render/PageExport.h"
#include "PDF/Render/RasterizerBase.h"

namespace vnx::PDF {
namespace {

constexpr double e_size_mode = -100;

/// By `PDFDraw::PixelFormat`.
constexpr struct {
    std::optional<PixelConversion> conversion;
    bool has_alpha;
} formats[] = {
    {e_bgra_to_rgba,       true },
    {std::nullopt,         true },
    {e_bgra_to_rgb,        false},
    {e_bgra_to_bgr,        false},
    {e_bgra_to_gray,       false},
    {e_bgra_to_gray_alpha, true },
    {e_cmyka_to_cmyk,      false},
};

std::array<uint8_t, 5> ToOpaqueInk(const RasterizerOptions::PageColor& color) {
    std::array<uint8_t, 5> pixel{0, 0, 0, 0, 255};
    if (color.red == 255 && color.green == 255 && color.blue == 255)
        return pixel;
    ColorPt ink;
    ColorSpace::CreateDeviceRGB().Convert2CMYK({color.red / 255.0, color.green / 255.0, color.blue / 255.0}, ink);
    for (int i = 0; i < 4; ++i)
        pixel[i] = ToByte(ink.Get(i));
    return pixel;
}

}  // namespace

void PDFDraw::SetImageSize(int width, int height, bool preserve_aspect_ratio, bool fit) {
    m_dpi = e_size_mode;
    m_width = width;
    m_height = height;
    m_preserves_aspect_ratio = preserve_aspect_ratio;
    m_fits_page = fit;
}

PDFDraw::BitmapInfo PDFDraw::GetBitmap(const Page& page, PixelFormat format, bool demult) {
    return RenderToBuffer(page, format, e_straight, demult);
}

void PDFDraw::Export(const Page& page, const UString& filename, std::string_view format, const SDF::Obj* hints) {
    Common::TranslateExceptions([&] {
        const PageExport image(*this, format, hints);
        Filters::WriteFileSafely(filename, [&](Filters::FilterWriter& out) { image.Write(page, out); });
    });
}

void PDFDraw::Export(const Page& page, Filters::FilterWriter& out, std::string_view format, const SDF::Obj* hints) {
    Common::TranslateExceptions([&] { PageExport(*this, format, hints).Write(page, out); });
}

void PDFDraw::DrawInRect(const Page& page, Platform::OutputDevice& device, const Rect& rect) {
    DrawOnto(device, page, rect);
}

void PDFDraw::DrawInRect(const Page& page, Platform::Canvas& canvas, const Rect& rect) { DrawOnto(canvas, page, rect); }

template <class Target>
void PDFDraw::DrawOnto(Target& device, const Page& page, const Rect& rect) {
    const CommonRect target = rect.Normalized();
    Layout layout = CalcDevMtx(page, e_size_mode, CountWholePixels(target.Width()), CountWholePixels(target.Height()));
    layout.device_mtx.Translate(target.x1, target.y1);
    m_rasterizer.CopyOptionsFrom(*this);
    m_rasterizer.SetDefaultPageColor(255, 255, 255, 255);
    m_rasterizer.Rasterize(page, device, layout.device_mtx, CountWholePixels(m_dpi));
}

PDFDraw::Layout PDFDraw::CalcDevMtx(const Page& page, double dpi, int width, int height) const {
    VNX_CHECK(page.GetSDFObj(), "Page was not specified.");
    const Page::Box box = GetDrawnBox(page, m_page_box);
    const Common::Matrix2D upright = page.GetDefaultMatrix(m_flip_y, box, m_rotation);
    double page_width = page.GetPageWidth(box);
    double page_height = page.GetPageHeight(box);
    if (m_rotation == Page::e_90 || m_rotation == Page::e_270)
        std::swap(page_width, page_height);

    if (!(dpi < 0)) {
        VNX_CHECK(dpi > 0, "DPI must be larger than 0.");
        const double scale = dpi / 72;
        return {CountWholePixels(scale * page_width), CountWholePixels(scale * page_height),
                dpi / GetPointsPerUnit(page), Common::Matrix2D(scale, 0, 0, scale, 0, 0) * upright};
    }

    VNX_CHECK(width > 0 && height > 0 && page_width > 0 && page_height > 0, "Bad image dimensions");
    double scale_x = width / page_width;
    double scale_y = height / page_height;
    if (m_preserves_aspect_ratio) {
        scale_x = scale_y = std::min(scale_x, scale_y);
        if (m_fits_page) {
            width = std::max(CountWholePixels(scale_x * page_width), 1);
            height = std::max(CountWholePixels(scale_y * page_height), 1);
        }
    }
    const Common::Matrix2D centred(scale_x, 0, 0, scale_y, (width - scale_x * page_width) / 2,
                                   (height - scale_y * page_height) / 2);
    return {width, height, 72 * std::max(scale_x, scale_y) / GetPointsPerUnit(page), centred * upright};
}

PDFDraw::BitmapInfo PDFDraw::RenderToBuffer(const Page& page, PixelFormat format, Backdrop backdrop, bool demult,
                                            int first_row, int end_row) {
    VNX_CHECK(static_cast<size_t>(format) < std::size(formats), "Enum value out of range");
    const int num_comps = format == e_cmyk ? 5 : 4;
    RasterizerBase::CheckFormat(m_options, num_comps);
    if (!m_is_transparent || !formats[format].has_alpha)
        backdrop = e_opaque;

    const Layout layout = CalcDevMtx(page, m_dpi, m_width, m_height);
    if (SDF::SDFDoc* doc = m_notes_page ? page.GetSDFObj()->GetDoc() : nullptr)
        DispCache::Get(*doc)->SetCurrentPage(page.GetIndex());
    const std::array<uint8_t, 5> pixel = GetBackdropPixel(format, backdrop);
    const PixelBox whole{0, 0, layout.width, layout.height};
    const PixelBox part = whole.Intersection({0, first_row, layout.width, end_row});
    BitmapInfo bitmap = PrepareBuffer(part.Width(), part.Height(), std::span(pixel).first(num_comps));
    bitmap.dpi = layout.dpi;

    m_rasterizer.CopyOptionsFrom(*this);
    m_rasterizer.SetDefaultPageColor(m_page_color.red, m_page_color.green, m_page_color.blue,
                                     backdrop == e_opaque ? 255 : m_page_color.alpha);
    const PixelBuffer target{bitmap.pixels, static_cast<ptrdiff_t>(bitmap.stride), part, num_comps};
    m_rasterizer.Draw(page, {.target = target,
                             .whole = whole,
                             .straight_alpha = demult && formats[format].has_alpha,
                             .device_mtx = layout.device_mtx,
                             .cancel = mp_cancel,
                             .target_is_blank = true});

    if (const auto conversion = formats[format].conversion; conversion && !Common::IsCancelled(mp_cancel))
        bitmap.stride = ConvertInPlace(bitmap.pixels, bitmap.width, bitmap.height, bitmap.stride, *conversion);
    return bitmap;
}

PDFDraw::BitmapInfo PDFDraw::PrepareBuffer(int width, int height, std::span<const uint8_t> pixel) {
    const size_t stride = GetBufferStride(width, height, static_cast<int>(pixel.size()));
    const size_t size = stride * height;
    if (m_buffer.GetSize() < size || m_buffer.GetSize() / 2 > size)
        m_buffer.Allocate(size);

    uint8_t* pixels = m_buffer.GetData();
    if (std::ranges::count(pixel, pixel.front()) == std::ssize(pixel)) {
        std::memset(pixels, pixel.front(), size);
    } else {
        for (size_t i = 0; i < stride; ++i)
            pixels[i] = pixel[i % pixel.size()];
        for (int y = 1; y < height; ++y)
            std::memcpy(pixels + y * stride, pixels, stride);
    }
    return {pixels, width, height, stride};
}

std::array<uint8_t, 5> PDFDraw::GetBackdropPixel(PixelFormat format, Backdrop backdrop) const {
    if (format == e_cmyk)
        return ToOpaqueInk(m_page_color);
    const uint8_t alpha = backdrop == e_opaque ? 255 : m_page_color.alpha;
    const int factor = backdrop == e_premultiplied || alpha == 0 ? alpha : 255;
    const auto scaled = [factor](uint8_t value) { return static_cast<uint8_t>(Mul255(value, factor)); };
    return {scaled(m_page_color.blue), scaled(m_page_color.green), scaled(m_page_color.red), alpha};
}

}  // namespace vnx::PDF
