#include "Image/HDPhotoImage.h"

#include <lcms2.h>

#include <algorithm>
#include <bit>
#include <cmath>

#include "Common/ByteOrder.h"
#include "Common/Exception.h"
#include "Common/Fractions.h"
#include "Common/Owned.h"
#include "Filters/FilterReader.h"
#include "Image/JXRDecoder.h"

namespace vnx::Img {
namespace {

double FromHalf(uint32_t half) {
    const int exponent = half >> 10 & 31;
    const double magnitude = std::ldexp((half & 1023) + (exponent ? 1024 : 0), std::max(exponent, 1) - 25);
    return half & 0x8000 ? -magnitude : magnitude;
}

/// Appends the one or three bytes that a stored number stands for.
void AppendBytes(uint32_t number, JXRPixels::Numbers kind, size_t bits, std::vector<uint8_t>& out) {
    const auto fields = [&](auto... values) { (out.push_back(static_cast<uint8_t>(values)), ...); };
    const auto shared = [&](int shift) {
        return TruncateToByte(std::ldexp(number >> shift & 255, static_cast<int>(number >> 24) - 136));
    };
    switch (kind) {
        case JXRPixels::e_unsigned:
            return fields(number >> (bits - 8));
        case JXRPixels::e_fixed_point:
            return fields(TruncateToByte(bits == 16 ? static_cast<int16_t>(number) * 0x1p-13
                                                    : static_cast<int32_t>(number) * 0x1p-24));
        case JXRPixels::e_float:
            return fields(TruncateToByte(bits == 16 ? FromHalf(number) : std::bit_cast<float>(number)));
        case JXRPixels::e_rgbe:
            return fields(shared(0), shared(8), shared(16));
        case JXRPixels::e_packed_555:
            return fields(number >> 7 & 0xF8, number >> 2 & 0xF8, number << 3);
        case JXRPixels::e_packed_565:
            return fields(number >> 8 & 0xF8, number >> 3 & 0xFC, number << 3);
        case JXRPixels::e_packed_101010:
            return fields(number >> 22, number >> 12, number >> 2);
    }
}

/// To whole numbers of at most 16 bits, high byte first, without padding, not premultiplied.
void MakePlainSamples(JXRPixels& pixels) {
    SampleLayout& layout = pixels.layout;
    if (pixels.numbers == JXRPixels::e_unsigned && layout.bpc <= 16) {
        SwapSampleBytes(pixels.samples, layout.bpc);
    } else {
        std::vector<uint8_t> bytes;
        for (size_t at = 0, size = layout.bpc / 8; at < pixels.samples.size(); at += size)
            AppendBytes(static_cast<uint32_t>(Common::ReadLittleEndian(pixels.samples, at, size)), pixels.numbers,
                        layout.bpc, bytes);
        pixels.samples = std::move(bytes);
        layout.bpc = 8;
        layout.spp = pixels.samples.size() / (layout.width * layout.height);
    }
    if (layout.spp > pixels.channels)
        SeparateES(pixels.samples, layout, layout.spp - pixels.channels);
    if (pixels.is_premultiplied)
        Unpremultiply(pixels.samples, layout);
}

/// To 8-bit sRGB, through the image's profile.
void ConvByProf(JXRPixels& pixels) {
    SampleLayout& layout = pixels.layout;
    if (layout.bpc != 8)
        NormalizeTo8Bits(pixels.samples, layout);

    const Common::Owned<_cmsContext_struct, cmsDeleteContext> context(cmsCreateContext(nullptr, nullptr));
    using Profile = Common::Owned<void, cmsCloseProfile>;
    const Profile input(cmsOpenProfileFromMemTHR(context.get(), pixels.profile.data(), pixels.profile.size()));
    VNX_CHECK(input, "Import HDPhoto: Cannot open input color profile");
    const Profile output(cmsCreate_sRGBProfileTHR(context.get()));
    VNX_CHECK(output, "Import HDPhoto: Cannot open output color profile");

    const uint32_t colors = layout.spp - pixels.has_alpha, alpha = pixels.has_alpha;
    const Common::Owned<void, cmsDeleteTransform> transform(cmsCreateTransformTHR(
        context.get(), input.get(), CHANNELS_SH(colors) | EXTRA_SH(alpha) | BYTES_SH(1), output.get(),
        alpha ? TYPE_RGBA_8 : TYPE_RGB_8, INTENT_PERCEPTUAL, cmsFLAGS_NOOPTIMIZE | cmsFLAGS_COPY_ALPHA));
    VNX_CHECK(transform && cmsChannelsOf(cmsGetColorSpace(input.get())) == colors,
              "Import HDPhoto: Cannot create transformation");

    layout.spp = 3 + alpha;
    std::vector<uint8_t> converted(layout.GetSize());
    cmsDoTransform(transform.get(), pixels.samples.data(), converted.data(), layout.width * layout.height);
    pixels.samples = std::move(converted);
    pixels.profile.clear();
}

/// Without a profile, three channels are taken for RGB, and the first four of more for CMYK.
ColorModel ReduceChannels(JXRPixels& pixels) {
    if (!pixels.profile.empty())
        ConvByProf(pixels);
    const size_t colors = pixels.layout.spp - pixels.has_alpha;
    VNX_CHECK(colors >= 3, "Invalid number of components for n-channel image.  Must have 3 or more components.");
    if (colors > 4)
        SeparateES(pixels.samples, pixels.layout, colors - 4, pixels.has_alpha);
    return colors == 3 ? e_rgb : e_cmyk;
}

}  // namespace

HDPhotoImage::HDPhotoImage(Filters::Filter& file, Filters::Filter* profile) : Image(e_hdphoto) {
    std::optional<JXRPixels> pixels = DecodeJXR(Filters::ReadAll(file));
    if (!pixels)
        return;
    if (profile)
        pixels->profile = Filters::ReadAll(*profile);
    MakePlainSamples(*pixels);

    constexpr ColorModel plain_models[] = {e_gray, e_rgb, e_cmyk};
    if (pixels->colors == JXRPixels::e_n_channels)
        m_color = ReduceChannels(*pixels);
    else
        m_color = pixels->profile.empty() ? plain_models[pixels->colors] : e_icc;

    SetLayout(pixels->layout);
    SetResolution(pixels->x_resolution, pixels->y_resolution);
    m_has_alpha = pixels->has_alpha;
    m_samples = std::move(pixels->samples);
    m_icc_buf = std::move(pixels->profile);
}

}  // namespace vnx::Img
