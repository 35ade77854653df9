#include "PDF/Render/PageExport.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "Common/Exception.h"
#include "Common/ScopeExit.h"
#include "Filters/BufFilter.h"
#include "Filters/JPEGCompress.h"
#include "Filters/MemoryFilter.h"
#include "Filters/PNGCompress.h"
#include "Filters/TIFFCompress.h"
#include "PDF/Image/PixelConversion.h"
#include "PDF/Render/PageBands.h"
#include "PDF/Render/PaletteImage.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

using namespace Filters;

constexpr struct {
    std::string_view name, lower_case_name;
    PageExport::FileType type;
    PageExport::Colors colors = PageExport::e_color;
} file_formats[] = {
  // clang-format off
    {"PNG", "png", PageExport::e_png},
    {"PNG8", "png8", PageExport::e_png, PageExport::e_palette},
    {"JPEG", "jpeg", PageExport::e_jpeg},
    {"JPG", "jpg", PageExport::e_jpeg},
    {"TIFF", "tiff", PageExport::e_tiff},
    {"TIF", "tif", PageExport::e_tiff},
    {"TIFF8", "tiff8", PageExport::e_tiff, PageExport::e_palette},
    {"TIF8", "tif8", PageExport::e_tiff, PageExport::e_palette},
    {"BMP", "bmp", PageExport::e_bmp},
    {"RAW", "raw", PageExport::e_raw},
  // clang-format on
};

/// What a pixel holds, as each encoder calls it.
struct Samples {
    int count;
    int bits;
    PNG::ColorModel png;
    TIF::ColorModel tiff;
};
constexpr Samples e_bilevel_samples{1, 1, PNG::e_gray, TIF::e_gray};
constexpr Samples e_index_samples{1, 8, PNG::e_palette, TIF::e_palette};

Samples GetSamples(PDFDraw::PixelFormat format) {
    switch (format) {
        case PDFDraw::e_gray:
            return {1, 8, PNG::e_gray, TIF::e_gray};
        case PDFDraw::e_gray_alpha:
            return {2, 8, PNG::e_gray_alpha, TIF::e_gray_alpha};
        case PDFDraw::e_rgb:
            return {3, 8, PNG::e_rgb, TIF::e_rgb};
        default:
            return {4, 8, PNG::e_rgb_alpha, format == PDFDraw::e_cmyk ? TIF::e_cmyk : TIF::e_rgb_alpha};
    }
}

struct Picture : PDFDraw::BitmapInfo {
    Samples samples;
    const uint8_t* palette = nullptr;
};

void WriteBMP(const Picture& picture, FilterWriter& out) {
    constexpr uint32_t e_header_size = 54, e_info_size = 40;
    const uint64_t row_size = (uint64_t{3} * picture.width + 3) / 4 * 4;
    const std::pair<uint64_t, int> fields[] = {
        {row_size * picture.height + e_header_size, 4},
        {0,                                         4},
        {e_header_size,                             4},
        {e_info_size,                               4},
        {picture.width,                             4},
        {picture.height,                            4},
        {1,                                         2},
        {24,                                        2},
        {0,                                         8},
        {0,                                         8},
        {0,                                         8}
    };
    out.WriteString("BM");
    for (const auto& [value, size] : fields)
        out.WriteLittleEndian(value, size);

    std::vector<uint8_t> row(row_size);
    const int count = picture.samples.count;
    for (int y = picture.height - 1; y >= 0; --y) {
        const uint8_t* pixel = picture.pixels + y * picture.stride;
        for (size_t x = 0; x < size_t{3} * picture.width; x += 3, pixel += count) {
            row[x] = pixel[count - 1];
            row[x + 1] = pixel[count / 2];
            row[x + 2] = pixel[0];
        }
        out.WriteBuffer(row);
    }
}

void WriteTIFF(const Picture& picture, FilterReader& rows, FilterWriter& out) {
    // The format is written with seeks from offset 0, which the caller's output may not allow.
    MemoryFilter file;
    FilterWriter writer(file);
    TIF::TIFFCompress(writer, rows, picture.height, picture.width, static_cast<int32_t>(picture.stride),
                      picture.samples.tiff, picture.samples.bits, picture.palette, picture.dpi);
    out.WriteBuffer(file.GetData());
}

/// `rows` gives all pixels; those in `picture` are for formats that are written from the bottom up.
void Encode(const Picture& picture, FilterReader& rows, PageExport::FileType type, int quality, FilterWriter& out) {
    const auto stride = static_cast<int32_t>(picture.stride);
    switch (type) {
        case PageExport::e_png:
            return PNG::PNGCompress(out, rows, picture.height, picture.width, stride, picture.samples.png,
                                    picture.samples.bits, picture.palette, picture.dpi);
        case PageExport::e_jpeg:
            out.CleanUp();
            return JPEG::JPEGCompress(*out.GetAttachedFilter(), rows, picture.height, picture.width, stride,
                                      picture.samples.count == 1 ? JPEG::e_gray : JPEG::e_rgb, quality, picture.dpi);
        case PageExport::e_tiff:
            WriteTIFF(picture, rows, out);
            break;
        case PageExport::e_bmp:
            WriteBMP(picture, out);
            break;
        case PageExport::e_raw:
            for (int y = 0; y < picture.height; ++y)
                out.WriteBuffer(picture.pixels + y * picture.stride, size_t{1} * picture.width * picture.samples.count);
            break;
    }
    out.FlushAll();
}

/// The rows of a page, drawn as they are read.
class DrawnRows final : public BufFilter {
public:
    using DrawBand = std::function<PDFDraw::BitmapInfo(int first_row, int end_row)>;

    DrawnRows(int height, int band_height, DrawBand draw_band)
        : BufFilter(nullptr, 0, true),
          m_height(height),
          m_band_height(band_height),
          m_draw_band(std::move(draw_band)) {}

    const char* GetName() const override { return "DrawnRows"; }

private:
    size_t Process() override {
        if (m_next_row >= m_height)
            return 0;
        const PDFDraw::BitmapInfo band = m_draw_band(m_next_row, m_next_row + m_band_height);
        m_next_row += m_band_height;
        UseBuffer({band.pixels, band.stride * band.height});
        return band.stride * band.height;
    }

    const int m_height, m_band_height;
    const DrawBand m_draw_band;
    int m_next_row = 0;
};

}  // namespace

PageExport::PageExport(PDFDraw& draw, std::string_view format, const SDF::Obj* hints) : m_draw(draw) {
    const auto* entry = std::ranges::find_if(
        file_formats, [format](const auto& each) { return each.name == format || each.lower_case_name == format; });
    VNX_CHECK(entry != std::end(file_formats), "The specified file format is not supported.");
    m_type = entry->type;
    m_colors = entry->colors;
    if (hints && hints->IsDict())
        ReadHints(*hints);
}

void PageExport::Write(const Page& page, FilterWriter& out) const {
    const PDFDraw::PixelFormat format = GetPixelFormat();
    // PNG has straight alpha, TIFF has it premultiplied.
    const PDFDraw::Backdrop backdrop = m_colors == e_palette ? PDFDraw::e_opaque
                                       : m_type == e_tiff    ? PDFDraw::e_premultiplied
                                                             : PDFDraw::e_straight;
    const bool demult = m_type == e_png && m_colors != e_palette;
    BilevelPage bilevel;
    if (m_colors == e_bilevel)
        bilevel = DrawBilevel(m_draw, page, m_dither);
    Picture picture = bilevel.owner
                          ? Picture{bilevel, e_bilevel_samples}
                          : Picture{m_draw.RenderToBuffer(page, format, backdrop, demult), GetSamples(format)};
    VNX_CHECK(!Common::IsCancelled(m_draw.mp_cancel), "The export was cancelled");

    PaletteImage indexed;
    if (m_colors == e_palette) {
        indexed = m_type == e_png ? QuantizeFinely(picture) : QuantizeQuickly(picture, m_dither);
        picture.pixels = indexed.indices.data();
        picture.stride = picture.width;
        picture.samples = e_index_samples;
        picture.palette = indexed.palette.data();
    }
    ExtBufInputFilter pixels(picture.pixels, picture.stride * picture.height);
    FilterReader rows(pixels);
    Encode(picture, rows, m_type, m_quality, out);
}

PageExport::BilevelPage PageExport::DrawBilevel(PDFDraw& draw, const Page& page, bool dither) {
    draw.m_options.is_bilevel = true;
    const Common::ScopeExit restore([&draw] { draw.m_options.is_bilevel = false; });
    BilevelPage result{draw.RenderToBuffer(page, PDFDraw::e_gray, PDFDraw::e_opaque, false)};
    Img::GrayToMonochrome(result.owner, result.pixels, result.width, result.height, result.stride, dither);
    VNX_CHECK_AS(Common::BadAllocException, result.owner, "Bad image dimensions");
    result.pixels = result.owner.GetRow(0);
    result.stride = result.owner.GetStride();
    return result;
}

void PageExport::WriteInBands(const Page& page, FilterWriter& out) const {
    constexpr int e_band_pixels = 2 << 20;
    const PDFDraw::Layout layout = m_draw.CalcDevMtx(page, m_draw.m_dpi, m_draw.m_width, m_draw.m_height);
    const int band_height = std::max(1, e_band_pixels / std::max(1, layout.width));
    const bool is_plain = (m_type == e_png || m_type == e_jpeg) && m_colors == e_color && !m_draw.m_is_transparent &&
                          m_draw.GetColorPostProcessMode() == RasterizerOptions::e_postprocess_none;
    if (!is_plain || layout.height <= band_height ||
        !CanDrawInBands(page, m_draw.m_options.oc_context, layout.device_mtx, band_height))
        return Write(page, out);

    DrawnRows pixels(layout.height, band_height, [&](int first_row, int end_row) {
        const auto band = m_draw.RenderToBuffer(page, PDFDraw::e_rgb, PDFDraw::e_opaque, false, first_row, end_row);
        VNX_CHECK(!Common::IsCancelled(m_draw.mp_cancel), "The export was cancelled");
        return band;
    });
    FilterReader rows(pixels);
    Picture picture;
    picture.width = layout.width;
    picture.height = layout.height;
    picture.stride = GetBufferStride(layout.width, layout.height, 3);
    picture.dpi = layout.dpi;
    picture.samples = GetSamples(PDFDraw::e_rgb);
    Encode(picture, rows, m_type, m_quality, out);
}

void PageExport::ReadHints(const SDF::Obj& hints) {
    const std::string_view color_space = hints.FindName("ColorSpace");
    if (color_space == "CMYK" && m_type == e_tiff && m_colors != e_palette)
        m_colors = e_cmyk;
    else if (hints.FindInt("BPC") == 1)
        m_colors = m_type == e_png || m_type == e_tiff ? e_bilevel : e_gray;
    else if (color_space == "Gray")
        m_colors = e_gray;
    m_dither = hints.FindBool("Dither");
    m_quality = std::clamp(hints.FindInt("Quality", m_quality), 10, 100);
}

PDFDraw::PixelFormat PageExport::GetPixelFormat() const {
    const bool has_alpha = m_draw.m_is_transparent && m_type != e_jpeg && m_type != e_bmp;
    switch (m_colors) {
        case e_cmyk:
            return PDFDraw::e_cmyk;
        case e_palette:
            return PDFDraw::e_bgra;
        case e_bilevel:
            return PDFDraw::e_gray;
        case e_gray:
            return has_alpha ? PDFDraw::e_gray_alpha : PDFDraw::e_gray;
        default:
            return has_alpha ? PDFDraw::e_rgba : PDFDraw::e_rgb;
    }
}

}  // namespace vnx::PDF
