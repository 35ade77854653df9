#pragma once

#include <vector>

#include "Filters/MemoryFilter.h"
#include "Filters/TIFFFile.h"
#include "Image/Samples.h"

namespace vnx::Img {

/// The pages of a TIFF file, one after the other: their tags, and their samples as they are stored.
class TIFFReader {
public:
    static bool HasSignature(std::span<const uint8_t> file);

    /// Stands at the first page.
    explicit TIFFReader(Filters::Filter& file);
    /// False after the last.
    bool NextPage();

    TIFF* Get() const { return m_file.Get(); }
    /// `Value` must be the type in which the library hands that tag out.
    template <class Value>
    Value GetTag(uint32_t tag, Value fallback) const {
        TIFFGetField(Get(), tag, &fallback);
        return fallback;
    }

    /// One plane, or with contiguous samples the only one. Samples of several bytes come high byte first.
    /// Strips and tiles that can't be decoded stay 0.
    std::vector<uint8_t> ReadPlane(uint16_t plane, const SampleLayout& layout);
    /// Whether some samples of the page couldn't be decoded.
    bool IsPageDamaged() const { return m_is_page_damaged; }

private:
    void ReadStrips(uint16_t plane, const SampleLayout& layout, uint8_t* out);
    void ReadTiles(uint16_t plane, const SampleLayout& layout, uint8_t* out);
    void CheckComplete() const;

    std::vector<uint8_t> m_data;
    Filters::MemoryFilter m_input;
    Filters::TIFFFile m_file;
    bool m_is_page_damaged = false;
};

}  // namespace vnx::Img
