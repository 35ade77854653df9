#pragma once

#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Color/SampleTables.h"

namespace vnx::PDF::Color {

/// [/Indexed base hival lookup]: a palette. An index outside it stands for the nearest entry.
class Indexed final : public ColorSpaceImpl {
public:
    explicit Indexed(SDF::Obj* cs_obj);
    Indexed(const Indexed& other, const ColorSpace& base);

    void InitComponentRanges(std::vector<double>& out_decode_low, std::vector<double>& out_decode_range) const override;
    void Convert(DeviceModel target, const double* in, double* out) const override;
    void ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const override;

    ColorSpace GetBaseColorSpace() const override { return m_base; }
    std::unique_ptr<ColorSpaceImpl> CopyOver(const ColorSpace& base) const override;

    int GetHighVal() const override { return m_highval; }
    const uint8_t* GetLookupTable() const override { return m_lookup.data(); }
    void GetBaseColor(uint8_t index, ColorPt& out_color) const override;
    int GetBaseCompNum() const override { return static_cast<int>(m_base_low.size()); }

private:
    double DecodeSample(int, uint8_t sample) const override { return sample; }
    void ReadLookup(const SDF::Obj& lookup);
    void DecodeEntry(int index, double* out) const;

    ColorSpace m_base;
    std::vector<double> m_base_low, m_base_range;
    int m_highval;
    std::vector<uint8_t> m_lookup;
    SampleTables m_tables;
};

}  // namespace vnx::PDF::Color
