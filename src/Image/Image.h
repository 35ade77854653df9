#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "Filters/Filter.h"
#include "Image/Samples.h"

/// Image files, read for embedding.
namespace vnx::Img {

enum ImageType { e_jpeg, e_jpeg2000, e_png, e_tiff, e_hdphoto };

enum ColorModel { e_gray, e_rgb, e_cmyk, e_indexed, e_devicen, e_icc, e_none };

/// What an image file holds. A subclass for each format fills it in its constructor.
/// JPEG and JPEG 2000 files stay as they are, in m_file_data; all others are decoded into m_samples. Of a PNG file that
/// has no transparency, m_file_data may hold the same once more: its rows, as a Flate stream with PNG predictors.
class Image {
public:
    /// Tells the format by the first bytes. Null when it is none of ours; nothing is consumed then.
    /// `profile`: an ICC profile that a JPEG XR image takes in place of its own, or null.
    static std::unique_ptr<Image> Create(Filters::Filter& file, Filters::Filter* profile = nullptr);

    virtual ~Image() = default;

    ImageType GetType() const { return m_type; }
    bool IsValid() const { return m_width != 0; }
    SampleLayout GetLayout() const { return {m_width, m_height, m_bpc, m_comps}; }

    // Each of these filters has a copy of its data.
    std::unique_ptr<Filters::Filter> GetEncodedData() const;
    std::unique_ptr<Filters::Filter> GetSampleFilter() const;
    /// Throws unless the colour model is e_icc.
    std::unique_ptr<Filters::Filter> GetICCProfile() const;

    uint32_t m_width = 0;
    uint32_t m_height = 0;
    uint16_t m_bpc = 0;
    uint16_t m_comps = 0;  ///< with the alpha sample, if there is one
    ColorModel m_color = e_none;
    bool m_is_inverted = false;  ///< as the CMYK of a JPEG file with an Adobe marker is
    double m_xres = 96;          ///< pixels per inch; always finite and above 0
    double m_yres = 96;
    int m_orientation = 1;      ///< as in Exif: 1 is upright; 2 to 8 are mirrored, turned or both
    bool m_is_damaged = false;  ///< some samples couldn't be decoded, and are made up
    bool m_lacks_inks = false;  ///< the file has more channels, such as spot colours

    /// Transparency lies in the palette, or else in the colour key, or else in the last sample of each pixel.
    bool m_has_alpha = false;
    std::vector<uint8_t> m_palette;     ///< R, G, B, and with m_has_alpha A
    std::vector<uint16_t> m_color_key;  ///< the one colour that is transparent

    std::vector<uint8_t> m_file_data;
    std::vector<uint8_t> m_samples;
    std::vector<uint8_t> m_icc_buf;

protected:
    explicit Image(ImageType type) : m_type(type) {}

    void SetLayout(const SampleLayout& layout);
    void SetOrientation(int orientation) { m_orientation = orientation >= 1 && orientation <= 8 ? orientation : 1; }
    /// Changes nothing, and returns false, unless both make sense.
    bool SetResolution(double x, double y, bool is_per_centimetre = false);

private:
    ImageType m_type;
};

}  // namespace vnx::Img
