#include "Filters/JPXEncode.h"

#include <algorithm>
#include <bit>

#include "Common/ByteOrder.h"
#include "Filters/JP2Header.h"
#include "Filters/OpenJPEG.h"
#include "Filters/RowSize.h"

namespace vnx::Filters::JPX {
namespace {

constexpr int e_quality_layers = 12;

OpenJPEG::Image ReadPlanes(FilterReader& reader, uint32_t width, uint32_t height, size_t row_bytes, int color_model,
                           int components) {
    const size_t row_size = RowSize(width, components, 8);
    ImageSize(row_size, height);
    std::vector<opj_image_cmptparm_t> planes(components, {.dx = 1, .dy = 1, .w = width, .h = height, .prec = 8});
    const OPJ_COLOR_SPACE space = color_model == e_cmyk  ? OPJ_CLRSPC_CMYK
                                  : color_model >= e_rgb ? OPJ_CLRSPC_SRGB
                                                         : OPJ_CLRSPC_GRAY;
    OpenJPEG::Image image(opj_image_create(components, planes.data(), space));
    VNX_CHECK(image && height > 0, OpenJPEG::e_failure);
    image->x1 = width;
    image->y1 = height;
    if (components == (color_model == e_gray_alpha ? 2 : color_model == e_rgb_alpha ? 4 : 0))
        image->comps[components - 1].alpha = 1;

    std::vector<uint8_t> row(std::max(row_bytes, row_size));
    for (size_t y = 0; y < height; ++y) {
        reader.Read(row.data(), row_bytes);
        for (int c = 0; c < components; ++c)
            for (size_t x = 0; x < width; ++x)
                image->comps[c].data[y * width + x] = row[x * components + c];
    }
    return image;
}

opj_cparameters_t LosslessParameters(const opj_image_t& image) {
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    // Each resolution halves the image, and the library wants a pixel to remain.
    parameters.numresolution = std::min<int>(parameters.numresolution, std::bit_width(std::min(image.x1, image.y1)));
    parameters.tcp_mct = image.color_space == OPJ_CLRSPC_SRGB && image.numcomps >= 3;
    parameters.cp_disto_alloc = 1;
    parameters.tcp_numlayers = e_quality_layers;
    for (int layer = 0; layer < e_quality_layers - 1; ++layer)  // the last has no limit
        parameters.tcp_rates[layer] = static_cast<float>(1 << (e_quality_layers - 1 - layer));
    return parameters;
}

}  // namespace

std::unique_ptr<MemoryFilter> EncodeImage(FilterReader& reader, uint32_t width, uint32_t height, size_t row_bytes,
                                          int color_model, int components) {
    const OpenJPEG::Image image = ReadPlanes(reader, width, height, row_bytes, color_model, components);
    opj_cparameters_t parameters = LosslessParameters(*image);
    auto file = std::make_unique<MemoryFilter>();
    const OpenJPEG::Stream stream = OpenJPEG::OpenStream(*file);
    const OpenJPEG::Codec codec(opj_create_compress(OPJ_CODEC_JP2));
    const bool is_encoded = codec && opj_setup_encoder(codec.get(), &parameters, image.get()) &&
                            opj_start_compress(codec.get(), image.get(), stream.get()) &&
                            opj_encode(codec.get(), stream.get()) && opj_end_compress(codec.get(), stream.get());
    VNX_CHECK(is_encoded, OpenJPEG::e_failure);

    // The library names no colour space for CMYK.
    if (const auto header = JP2Header::Read(file->GetData());
        color_model == e_cmyk && header && header->color_space_offset)
        Common::StoreBigEndian(file->GetBuffer() + header->color_space_offset, JP2Header::e_cmyk, 4);
    return file;
}

}  // namespace vnx::Filters::JPX
