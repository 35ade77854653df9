#pragma once

#include "Common/Hook.h"
#include "Filters/ReadingFilter.h"
#include "Filters/ReducibleImage.h"

namespace vnx::Filters {

class JPXImage;

/// Converts pixels as the colour space DeviceCMYK does. While it is empty, a plain formula is used.
inline Common::Hook<void(const uint8_t* cmyk, size_t pixel_count, uint8_t* rgb)> convert_cmyk_to_rgb;

/// Decodes JPEG 2000 files and codestreams to rows of one byte a sample. A damaged image keeps its size.
class VNX_API JPXDecode : public ReadingFilter, public ReducibleImage {
public:
    /// `components`: those of the colour space that the image is said to have; -1 when unknown.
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
    void DecodeImage();
    void ReadRGBRow();
    void ReadStoredRow();
    template <class Change>
    void ForEachPixel(Change change);

    std::unique_ptr<JPXImage> mp_image;
    int m_components;
    int m_precision;
    bool m_is_rgb;
    bool m_has_alpha;
    size_t m_channels = 0;
    uint32_t m_row = 0;
};

}  // namespace vnx::Filters
