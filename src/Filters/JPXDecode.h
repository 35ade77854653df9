#pragma once

#include <functional>

#include "Common/Hook.h"
#include "Filters/JPXFrame.h"
#include "Filters/ReadingFilter.h"
#include "Filters/ReducibleImage.h"

namespace vnx::Filters {

class JPXImage;

/// Converts pixels as the colour space DeviceCMYK does. While it is empty, a plain formula is used.
inline Common::Hook<void(const uint8_t* cmyk, size_t pixel_count, uint8_t* rgb)> convert_cmyk_to_rgb;

/// From pixels of one byte a sample to RGB.
using PixelConverter = std::function<void(const uint8_t* samples, size_t pixel_count, uint8_t* rgb)>;

/// Makes a converter for the colours of an ICC profile; an empty one where that can't be done.
inline Common::Hook<PixelConverter(std::span<const uint8_t> profile)> convert_through_profile;

/// Decodes JPEG 2000 files and codestreams to rows of one byte a sample. A damaged image keeps its size. Of a
/// composition or a film, the pixels are those of the first frame.
class VNX_API JPXDecode : public ReadingFilter, public ReducibleImage {
public:
    /// `components`: those of the colour space that the image is said to have; -1 when its colours are those that the
    /// file itself names.
    /// Where DeliversRGB says so, a pixel is R, G, B, and with `alpha` also A. Otherwise it holds the components
    /// as they are stored, scaled to `precision` bits. Throws when the header is unreadable.
    JPXDecode(std::unique_ptr<Filter> source, int components, bool alpha = false, int precision = 8,
              bool stripe = false);
    ~JPXDecode() override;

    const char* GetName() const override { return "JPXDecode"; }
    int Reduce(int width, int height, int levels) override;

    /// `stripe` asks for the stored components, as an image with a Decode array needs them.
    static bool DeliversRGB(int components, bool stripe) {
        return !stripe && (components <= 0 || components == 3 || components == 4);
    }

    /// False when the filter delivers no readable JP2 or JPX file; a bare codestream is none.
    static bool ReadImageParams(Filter& filter, int& width, int& height, int& components, int& bits_per_component);

protected:
    size_t Process() override;

private:
    struct Layer {
        std::unique_ptr<JPXDecode> image;
        JPXFrame::Area source, target;
    };

    void DecodeImage();
    void DrawFrame();
    void DrawLayer(Layer& layer);
    void ReadRGBRow();
    void ReadStoredRow();
    template <class Change>
    void ForEachPixel(Change change);

    std::unique_ptr<JPXImage> mp_image;
    int m_components;
    int m_precision;
    bool m_is_rgb;
    bool m_has_alpha;
    PixelConverter m_convert;
    std::vector<Layer> m_layers;
    uint32_t m_frame_width = 0, m_frame_height = 0;  ///< Of a composition.
    size_t m_channels = 0;
    uint32_t m_row = 0;
};

}  // namespace vnx::Filters
