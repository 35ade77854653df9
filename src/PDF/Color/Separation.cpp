#include "PDF/Color/Separation.h"

#include <algorithm>

#include "SDF/Obj.h"

namespace vnx::PDF::Color {

Separation::Separation(SDF::Obj* cs_obj)
    : TintSpace(cs_obj, ColorSpace::e_separation, {std::string(cs_obj->GetAt(1)->GetNameView())}) {}

void Separation::Convert(DeviceModel target, const double* in, double* out) const {
    if (!IsAll())
        return TintSpace::Convert(target, in, out);
    const double value = target == DeviceModel::e_cmyk ? in[0] : 1 - in[0];
    std::fill_n(out, Channels(target), value);
}

void Separation::ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const {
    m_tables.ConvertRow(*this, target, in, pixel_count, out);
}

std::unique_ptr<ColorSpaceImpl> Separation::CopyOver(const ColorSpace& alternate) const {
    return std::make_unique<Separation>(*this, alternate);
}

}  // namespace vnx::PDF::Color
