#pragma once

#include <vector>

#include "Filters/JP2Header.h"
#include "Filters/OpenJPEG.h"

namespace vnx::Filters {

/// A JPEG 2000 image, as planes of samples. Of a file with several codestreams, it is the first.
class JPXImage {
public:
    /// Reads the header, and throws when it is unreadable or the image too large.
    /// Without `apply_palette`, an image with a palette keeps its indices.
    JPXImage(std::vector<uint8_t> file, bool apply_palette);

    /// Before `Decode`: leaves out up to so many of the finest resolutions. Returns how many.
    int Reduce(int levels);
    /// Never throws on damaged data: what can't be decoded reads as 0. False if that was the case.
    bool Decode();

    uint32_t GetWidth() const { return mp_image->comps[0].w; }
    uint32_t GetHeight() const { return mp_image->comps[0].h; }
    /// A palette adds to them when the image is decoded.
    size_t GetComponentCount() const { return mp_image->numcomps; }
    bool IsAlpha(size_t component) const { return mp_image->comps[component].alpha != 0; }
    JP2Header::ColorSpace GetColorSpace() const;
    /// An ICC profile; empty when the file has none.
    std::vector<uint8_t> GetProfile() const { return m_header ? m_header->profile : std::vector<uint8_t>(); }

    /// One row of a component at full size, scaled to `precision` bits (1 to 8), to every `step`th byte of `out`.
    void ReadSamples(size_t component, uint32_t y, int precision, uint8_t* out, size_t step) const;

private:
    void CheckSize() const;

    std::vector<uint8_t> m_file;
    bool m_applies_palette;
    std::optional<JP2Header> m_header;
    MemoryFilter m_input;
    OpenJPEG::Stream mp_stream;
    OpenJPEG::Codec mp_codec;
    OpenJPEG::Image mp_image;
};

}  // namespace vnx::Filters
