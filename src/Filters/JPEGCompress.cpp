#include "Filters/JPEGCompress.h"

#include <algorithm>
#include <vector>

#include "Common/Numeric.h"
#include "Common/ScopeExit.h"
#include "Filters/FilterWriter.h"
#include "Filters/JPEGErrors.h"

namespace vnx::Filters::JPEG {
namespace {

/// Colours have half the resolution, which would leave little of them in smaller images.
constexpr uint32_t e_small_side = 64;

/// Lets libjpeg write straight into a filter's window.
struct FilterDestination : jpeg_destination_mgr {
    explicit FilterDestination(Filter& filter) : jpeg_destination_mgr{}, writer(filter) {
        init_destination = term_destination = [](j_compress_ptr info) { NextWindow(info, info->dest->free_in_buffer); };
        empty_output_buffer = [](j_compress_ptr info) -> boolean {
            NextWindow(info, 0);
            return TRUE;
        };
    }

    static void NextWindow(j_compress_ptr info, size_t unused) {
        auto& self = *static_cast<FilterDestination*>(info->dest);
        static_cast<JPEGErrors*>(info->err)->guard.InCallback([&] {
            self.writer.Advance(self.window.size() - unused);
            self.window = self.writer.Window();
        });
        self.next_output_byte = self.window.data();
        self.free_in_buffer = self.window.size();
    }

    FilterWriter writer;
    std::span<uint8_t> window;
};

}  // namespace

void JPEGCompress(Filter& out, FilterReader& in, uint32_t height, uint32_t width, int32_t row_bytes,
                  uint32_t color_model, int quality, double dpi, bool progressive) {
    JPEGErrors errors;
    FilterDestination destination(out);
    jpeg_compress_struct info{};
    info.err = &errors;
    const Common::ScopeExit destroy([&] { jpeg_destroy_compress(&info); });
    const auto call = [&](auto&& calls) {
        const bool err = !errors.guard.Run(calls);
        VNX_CHECK(!err, "An error encountered during JPEG compression");
    };

    call([&] {
        jpeg_create_compress(&info);
        info.dest = &destination;
        info.image_width = width;
        info.image_height = height;
        info.input_components = color_model == e_cmyk ? 4 : color_model == e_rgb ? 3 : 1;
        info.in_color_space = color_model == e_cmyk ? JCS_CMYK : color_model == e_rgb ? JCS_RGB : JCS_GRAYSCALE;
        jpeg_set_defaults(&info);
        if (std::min(width, height) < e_small_side)
            info.comp_info[0].h_samp_factor = info.comp_info[0].v_samp_factor = 1;
        if (dpi >= 1) {
            info.density_unit = 1;
            info.X_density = info.Y_density = Common::SaturateCast<uint16_t>(dpi);
        }
        if (quality >= 0)
            jpeg_set_quality(&info, quality, TRUE);
        if (progressive)
            jpeg_simple_progression(&info);
        jpeg_start_compress(&info, TRUE);
    });

    const size_t stride = std::max(row_bytes, 0);
    std::vector<uint8_t> row(std::max<size_t>(stride, width * info.input_components));
    for (uint8_t* samples = row.data(); info.next_scanline < height;) {
        std::fill(row.begin() + in.Read(samples, stride), row.end(), 0);
        call([&] { jpeg_write_scanlines(&info, &samples, 1); });
    }
    call([&] { jpeg_finish_compress(&info); });
    destination.writer.FlushAll();
}

}  // namespace vnx::Filters::JPEG
