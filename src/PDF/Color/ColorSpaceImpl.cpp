#include "PDF/Color/ColorSpaceImpl.h"

#include <algorithm>

#include "Common/Fractions.h"
#include "Common/NestingGuard.h"
#include "PDF/Color/CalGray.h"
#include "PDF/Color/CalRGB.h"
#include "PDF/Color/DeviceN.h"
#include "PDF/Color/DeviceSpace.h"
#include "PDF/Color/ICC.h"
#include "PDF/Color/Indexed.h"
#include "PDF/Color/Lab.h"
#include "PDF/Color/Pattern.h"
#include "PDF/Color/Separation.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Color {

namespace {

[[noreturn]] void Refuse(const char* operation) {
    VNX_THROW(std::string(operation) + "() can't be applied to this type of color space.");
}

void ConvertBytes(const ColorSpaceImpl& space, DeviceModel target, const uint8_t* in, size_t in_size, uint8_t* out) {
    if (space.GetComponentNum() > 0)
        space.ConvertRow(target, in, in_size / space.GetComponentNum(), out);
}

}  // namespace

std::unique_ptr<ColorSpaceImpl> ColorSpaceImpl::Create(SDF::Obj* cs_obj) {
    const Common::NestingGuard guard(ResourceDepth(), Common::Limits::e_max_resource_nesting);
    switch (const ColorSpace::Type type = ColorSpace::GetType(cs_obj)) {
        case ColorSpace::e_device_gray:
        case ColorSpace::e_device_rgb:
        case ColorSpace::e_device_cmyk:
            return std::make_unique<DeviceSpace>(cs_obj, static_cast<DeviceModel>(type));
        case ColorSpace::e_cal_gray:
            return std::make_unique<CalGray>(cs_obj);
        case ColorSpace::e_cal_rgb:
            return std::make_unique<CalRGB>(cs_obj);
        case ColorSpace::e_lab:
            return std::make_unique<Lab>(cs_obj);
        case ColorSpace::e_icc:
            return std::make_unique<ICC>(cs_obj);
        case ColorSpace::e_indexed:
            return std::make_unique<Indexed>(cs_obj);
        case ColorSpace::e_pattern:
            return std::make_unique<Pattern>(
                cs_obj, ColorSpace(cs_obj->IsArray() && cs_obj->Size() >= 2 ? cs_obj->GetAt(1) : nullptr));
        case ColorSpace::e_separation:
            return std::make_unique<Separation>(cs_obj);
        case ColorSpace::e_device_n:
            return std::make_unique<DeviceN>(cs_obj);
        default:
            VNX_THROW("Unknown color space.");
    }
}

ColorSpace ColorSpaceImpl::ReadUnderlying(SDF::Obj* cs_obj) {
    const ColorSpace space(cs_obj);
    VNX_CHECK(space.GetComponentNum() > 0, "Bad cs");

    // A space that the document has cached is not built again, so the guard of the factory doesn't see its depth.
    int depth = 0;
    for (ColorSpace link = space; link.IsNotNull();) {
        VNX_CHECK(++depth < Common::Limits::e_max_resource_nesting, "Exceeds maximum nesting level");
        link = link.GetType() == ColorSpace::e_indexed ? link.GetBaseColorSpace() : link.GetAlternateColorSpace();
    }
    return space;
}

void ColorSpaceImpl::InitColor(double* out_colorants) const { std::fill_n(out_colorants, m_component_num, 0.0); }

void ColorSpaceImpl::InitComponentRanges(std::vector<double>& out_decode_low,
                                         std::vector<double>& out_decode_range) const {
    out_decode_low.assign(m_component_num, 0);
    out_decode_range.assign(m_component_num, 1);
}

double ColorSpaceImpl::DecodeSample(int, uint8_t sample) const { return sample / 255.0; }

void ColorSpaceImpl::ConvertPixel(DeviceModel target, const uint8_t* in, uint8_t* out) const {
    double color[ColorSpace::e_max_components];
    for (int i = 0; i < m_component_num; ++i)
        color[i] = DecodeSample(i, in[i]);
    Convert(target, color, color);
    std::transform(color, color + Channels(target), out, TruncateToByte);
}

void ColorSpaceImpl::ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const {
    if (m_component_num == 0)
        return;
    uint8_t previous[ColorSpace::e_max_components], pixel[4];
    for (size_t i = 0; i < pixel_count; ++i, in += m_component_num) {
        if (i == 0 || !std::equal(in, in + m_component_num, previous)) {
            std::copy_n(in, m_component_num, previous);
            ConvertPixel(target, in, pixel);
        }
        out = std::copy_n(pixel, Channels(target), out);
    }
}

void ColorSpaceImpl::Convert2Gray(const uint8_t* in, size_t in_size, uint8_t* out) const {
    ConvertBytes(*this, DeviceModel::e_gray, in, in_size, out);
}

void ColorSpaceImpl::Convert2RGB(const uint8_t* in, size_t in_size, uint8_t* out) const {
    ConvertBytes(*this, DeviceModel::e_rgb, in, in_size, out);
}

void ColorSpaceImpl::Convert2CMYK(const uint8_t* in, size_t in_size, uint8_t* out) const {
    ConvertBytes(*this, DeviceModel::e_cmyk, in, in_size, out);
}

std::unique_ptr<ColorSpaceImpl> ColorSpaceImpl::CopyOver(const ColorSpace&) const { return nullptr; }

int ColorSpaceImpl::GetHighVal() const { Refuse(__func__); }
const uint8_t* ColorSpaceImpl::GetLookupTable() const { Refuse(__func__); }
void ColorSpaceImpl::GetBaseColor(uint8_t, ColorPt&) const { Refuse(__func__); }
int ColorSpaceImpl::GetBaseCompNum() const { Refuse(__func__); }
Function ColorSpaceImpl::GetTintFunction() const { Refuse(__func__); }
bool ColorSpaceImpl::IsAll() const { Refuse(__func__); }
bool ColorSpaceImpl::IsNone() const { Refuse(__func__); }

}  // namespace vnx::PDF::Color
