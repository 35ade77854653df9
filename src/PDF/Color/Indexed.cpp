#include "PDF/Color/Indexed.h"

#include <algorithm>

#include "Common/Numeric.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Color {

Indexed::Indexed(SDF::Obj* cs_obj)
    : ColorSpaceImpl(cs_obj, ColorSpace::e_indexed, 1),
      m_base(ReadUnderlying(cs_obj->GetAt(1))),
      m_highval(std::min(cs_obj->GetAt(2)->GetInt(), 255)) {  // some producers give the number of entries
    VNX_CHECK(m_highval >= 0, "Indexed hival can be no less than 0");
    m_base.InitComponentRanges(m_base_low, m_base_range);
    ReadLookup(*cs_obj->GetAt(3));
}

Indexed::Indexed(const Indexed& other, const ColorSpace& base)
    : ColorSpaceImpl(other.GetSDFObj(), ColorSpace::e_indexed, 1),
      m_base(base),
      m_highval(other.m_highval),
      m_lookup(other.m_lookup) {
    m_base.InitComponentRanges(m_base_low, m_base_range);
}

void Indexed::ReadLookup(const SDF::Obj& lookup) {
    const size_t lookup_sz = size_t(m_highval + 1) * GetBaseCompNum();
    if (lookup.IsStream()) {
        m_lookup = ReadBytes(lookup, lookup_sz);
    } else {
        const std::span<const uint8_t> bytes = lookup.GetBytes();
        VNX_CHECK(bytes.size() >= lookup_sz, "Lookup table string too short for Indexed ColorSpace");
        m_lookup.assign(bytes.begin(), bytes.begin() + lookup_sz);
    }
    m_lookup.resize(lookup_sz);
}

std::unique_ptr<ColorSpaceImpl> Indexed::CopyOver(const ColorSpace& base) const {
    return std::make_unique<Indexed>(*this, base);
}

void Indexed::InitComponentRanges(std::vector<double>& out_decode_low, std::vector<double>& out_decode_range) const {
    out_decode_low.assign(1, 0);
    out_decode_range.assign(1, m_highval);
}

void Indexed::DecodeEntry(int index, double* out) const {
    const int count = GetBaseCompNum();
    for (int i = 0; i < count; ++i)
        out[i] = m_lookup[index * count + i] / 255.0 * m_base_range[i] + m_base_low[i];
}

void Indexed::GetBaseColor(uint8_t index, ColorPt& out_color) const {
    if (index > m_highval)
        return;
    out_color.SetColorantNum(GetBaseCompNum());
    DecodeEntry(index, out_color.Data());
}

void Indexed::Convert(DeviceModel target, const double* in, double* out) const {
    double color[ColorSpace::e_max_components];
    DecodeEntry(std::clamp(Common::SaturateCast<int>(in[0] + 0.5), 0, m_highval), color);
    m_base.Impl().Convert(target, color, out);
}

void Indexed::ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const {
    m_tables.ConvertRow(*this, target, in, pixel_count, out);
}

}  // namespace vnx::PDF::Color
