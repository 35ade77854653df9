#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "Filters/BufFilter.h"
#include "PDF/Image/Image.h"

namespace vnx::PDF {

/// The raw samples of an image, and what it takes to understand them.
struct VNX_API ImageSamples {
    /// Opens the image's data. The colour key is its Mask.
    static ImageSamples Of(const ImageBase& image);

    int width = 0;
    int height = 0;
    int bits_per_component = 8;
    int components = 0;
    bool is_image_mask = false;  ///< if so, the samples are DeviceGray whatever `color_space` says
    ColorSpace color_space;
    const SDF::Obj* decode = nullptr;
    std::unique_ptr<Filters::Filter> data;
    const SDF::Obj* color_key = nullptr;  ///< ignored unless it is an array of at least two numbers for each component
};

/// One byte for each letter. Alpha is 0 where the colour key hides a pixel and 255 elsewhere; no other mask is applied.
enum class PixelLayout {
    e_gray,  ///< the red of e_rgb
    e_rgb,
    e_bgr,
    e_cmyk,
    e_rgba,
    e_bgra,
    e_cmyka,
    e_device_n  ///< the space's own components (of an Indexed space: its base's), then alpha if there is a colour key
};

/// Delivers any image as width x height pixels of one layout, without padding between the rows.
/// Read it as a filter or with ReadRow, but not both ways.
///
/// If the data ends too soon, palette images, gray images of up to 8 bits and layouts with alpha end there too, after
/// their last whole pixel; all others go on as if the missing samples were 0.
class VNX_API SampleConverter : public Filters::BufFilter {
public:
    /// With `clear_masked`, a hidden pixel also loses its colour.
    SampleConverter(PixelLayout layout, ImageSamples samples, bool clear_masked = true);
    ~SampleConverter() override;

    int GetPixelBytes() const;

    /// Converts the next row straight into `out`, which has room for width x GetPixelBytes() bytes.
    /// Returns the number of pixels written: less than the width only at the end.
    size_t ReadRow(uint8_t* out);

    const char* GetName() const override;
    void SetStreamLength(uint64_t bytes) override;
    void Flush() override;

protected:
    size_t Process() override;

private:
    class Pipeline;
    std::unique_ptr<Pipeline> mp_pipeline;
};

/// A converter by the name of its layout. Made from an image, it keeps the colour of hidden pixels.
template <PixelLayout layout>
class Image2 final : public SampleConverter {
public:
    explicit Image2(ImageSamples samples) : SampleConverter(layout, std::move(samples)) {}
    explicit Image2(const ImageBase& image) : SampleConverter(layout, ImageSamples::Of(image), false) {}
    explicit Image2(SDF::Obj* image_xobject) : Image2(Image(image_xobject)) {}
};

using Image2Gray = Image2<PixelLayout::e_gray>;
using Image2RGB = Image2<PixelLayout::e_rgb>;
using Image2BGR = Image2<PixelLayout::e_bgr>;
using Image2CMYK = Image2<PixelLayout::e_cmyk>;
using Image2RGBA = Image2<PixelLayout::e_rgba>;
using Image2BGRA = Image2<PixelLayout::e_bgra>;
using Image2CMYKA = Image2<PixelLayout::e_cmyka>;
using Image2DeviceN = Image2<PixelLayout::e_device_n>;

}  // namespace vnx::PDF
