#include "PDF2XPS/Paint/PagePicture.h"

#include <algorithm>
#include <cstring>

#include "Common/Numeric.h"
#include "Filters/FilterReader.h"
#include "Filters/FilterWriterSink.h"
#include "Filters/JPEGCompress.h"
#include "Filters/MemoryFilter.h"
#include "Filters/PNGCompress.h"
#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Image/PixelConversion.h"
#include "PDF/Render/BuiltInRasterizer.h"
#include "SDF/Damage.h"

namespace vnx::pdf2xps {

using Common::Matrix2D;

namespace {

/// So a pixel is as large as a unit of markup.
constexpr double e_image_dpi = 96;
constexpr int e_default_jpeg_quality = 40;
/// Around what changes, in pixels: markup is drawn by others, whose edges lie a little elsewhere.
constexpr int e_margin = 2;
/// A picture that covers more of the page may as well be all of it.
constexpr double e_max_changed_part = 0.9;

void NoteFailure(const char* message, void* page) {
    SDF::NoteDamage(*static_cast<const SDF::Obj*>(page), {.message = message});
}

}  // namespace

PagePicture::PagePicture(const PDF::Page& page, Extent extent, const PageOptions& options, bool simulates_overprint,
                         PDF::OCG::Context* layers)
    : m_extent(extent), m_area(page.GetCropBox().Normalized()) {
    if (extent == e_nothing)
        return;
    const PDF::RasterSize size =
        PDF::ComputeRasterSize(m_area.Width(), m_area.Height(), options.dpi, options.max_image_pixels);
    m_width = static_cast<int>(size.width);
    m_height = static_cast<int>(size.height);
    const double x_scale = m_width / m_area.Width(), y_scale = m_height / m_area.Height();

    PDF::BuiltInRasterizer rasterizer;
    rasterizer.SetDrawAnnotations(options.draw_annotations);
    rasterizer.SetPrintMode(options.print_mode);
    rasterizer.SetOCGContext(layers);
    rasterizer.SetErrorReportProc(&NoteFailure, page.GetSDFObj());
    const auto draw = [&](bool with_effects) {
        std::vector<uint8_t> pixels(Common::CheckedProduct(m_width, m_height, 4), 255);
        rasterizer.SetBlendModesEnabled(with_effects);
        rasterizer.SetOverprint(with_effects && simulates_overprint ? PDF::RasterizerOptions::e_op_on
                                                                    : PDF::RasterizerOptions::e_op_off);
        PDF::ElementReaderImpl reader;
        rasterizer.Rasterize({
            .reader = reader,
            .page = page,
            .job = {.target = PDF::PixelBuffer::Over(pixels.data(), m_width, m_height, 0, 4),
                    .device_mtx = {x_scale, 0, 0, y_scale, -m_area.x1 * x_scale, -m_area.y1 * y_scale},
                    .target_is_blank = true}
        });
        return pixels;
    };

    m_pixels = draw(true);
    if (extent == e_changes)
        KeepChanges(draw(false));
    if (m_extent != e_whole_page)
        return;
    m_stride = ConvertInPlace(m_pixels.data(), m_width, m_height, size_t{4} * m_width, PDF::e_bgra_to_rgb);
    m_pixels.resize(m_stride * m_height);
    m_is_jpeg = options.prefer_jpeg;
    m_jpeg_quality = options.jpeg_quality >= 0 ? options.jpeg_quality : e_default_jpeg_quality;
}

/// `plain` is the page as markup shows it.
void PagePicture::KeepChanges(const std::vector<uint8_t>& plain) {
    std::vector<bool> is_kept(size_t(m_width) * m_height);
    size_t count = 0;
    int x1 = m_width, y1 = m_height, x2 = 0, y2 = 0;
    for (int y = 0; y < m_height; ++y) {
        const size_t row = size_t(m_width) * y;
        if (std::memcmp(&m_pixels[row * 4], &plain[row * 4], size_t{4} * m_width) == 0)
            continue;
        for (int x = 0; x < m_width; ++x) {
            if (std::memcmp(&m_pixels[(row + x) * 4], &plain[(row + x) * 4], 3) == 0)
                continue;
            const int left = std::max(x - e_margin, 0), right = std::min(x + e_margin + 1, m_width);
            const int bottom = std::max(y - e_margin, 0), top = std::min(y + e_margin + 1, m_height);
            x1 = std::min(x1, left);
            y1 = std::min(y1, bottom);
            x2 = std::max(x2, right);
            y2 = std::max(y2, top);
            for (int near_y = bottom; near_y < top; ++near_y) {
                for (int near_x = left; near_x < right; ++near_x) {
                    const size_t i = size_t(m_width) * near_y + near_x;
                    count += !is_kept[i];
                    is_kept[i] = true;
                }
            }
        }
    }
    if (count > e_max_changed_part * m_width * m_height) {
        m_extent = e_whole_page;
        return;
    }

    const std::vector<uint8_t> page = std::exchange(m_pixels, {});
    if (count == 0) {
        m_extent = e_nothing;
        return;
    }
    const double x_size = m_area.Width() / m_width, y_size = m_area.Height() / m_height;
    m_stride = size_t{4} * (x2 - x1);
    m_pixels.resize(m_stride * (y2 - y1));
    uint8_t* out = m_pixels.data();
    for (int y = y1; y < y2; ++y) {
        for (int x = x1; x < x2; ++x, out += 4) {
            const size_t i = size_t(m_width) * y + x;
            if (!is_kept[i])
                continue;
            std::reverse_copy(&page[4 * i], &page[4 * i] + 3, out);
            out[3] = 255;
        }
    }
    m_area =
        CommonRect(m_area.x1 + x1 * x_size, m_area.y1 + y1 * y_size, m_area.x1 + x2 * x_size, m_area.y1 + y2 * y_size);
    m_width = x2 - x1;
    m_height = y2 - y1;
}

void PagePicture::Write(Filters::FilterWriter& part) const {
    Filters::MemoryFilter pixels(m_pixels);
    Filters::FilterReader rows(pixels);
    const auto stride = static_cast<int32_t>(m_stride);
    if (!m_is_jpeg)
        return PNGCompress(part, rows, m_height, m_width, stride,
                           m_extent == e_changes ? Filters::PNG::e_rgb_alpha : Filters::PNG::e_rgb, 8, nullptr,
                           e_image_dpi);
    Filters::FilterWriterSink sink(part);
    JPEGCompress(sink, rows, m_height, m_width, stride, Filters::JPEG::e_rgb, m_jpeg_quality, e_image_dpi,
                 /*progressive=*/true);
}

}  // namespace vnx::pdf2xps
