#include "PDF/Color/DeviceSpace.h"

#include <algorithm>
#include <array>

#include "PDF/Color/CMS/LittleCMS.h"
#include "PDF/Color/ColorFormulas.h"
#include "PDF/Color/ColorManagement.h"

namespace vnx::PDF::Color {

using enum DeviceModel;

namespace {

void GrayRowToRGB(const uint8_t* in, size_t pixel_count, uint8_t* out) {
    for (size_t i = 0; i < pixel_count; ++i)
        std::fill_n(out + 3 * i, 3, in[i]);
}

void GrayRowToCMYK(const uint8_t* in, size_t pixel_count, uint8_t* out) {
    for (size_t i = 0; i < pixel_count; ++i) {
        std::fill_n(out + 4 * i, 3, 0);
        out[4 * i + 3] = 255 - in[i];
    }
}

}  // namespace

ColorSpace GetDeviceSpace(int component_num) {
    return component_num == 1   ? ColorSpace::CreateDeviceGray()
           : component_num == 3 ? ColorSpace::CreateDeviceRGB()
           : component_num == 4 ? ColorSpace::CreateDeviceCMYK()
                                : ColorSpace();
}

void ConvertDeviceColor(DeviceModel source, DeviceModel target, const double* in, double* out) {
    if (source == target) {
        for (int i = 0; i < Channels(source); ++i)
            out[i] = in[i];
        return;
    }
    if (const auto service = CMS::GetService())
        if (const CMS::ColorTransform* transform = service->GetTransform(source, target))
            return transform->Transform(in, out);

    if (target == e_gray)
        out[0] = source == e_rgb ? RGBToGray(in) : CMYKToGray(in);
    else if (source == e_rgb)
        RGBToCMYK(in, out);
    else if (source == e_cmyk)
        CMYKToRGB(in, out);
    else if (target == e_rgb)
        out[2] = out[1] = out[0] = in[0];
    else
        std::ranges::copy(std::array{0.0, 0.0, 0.0, 1 - in[0]}, out);
}

bool ConvertManagedRow(DeviceModel source, DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) {
    const auto service = CMS::GetService();
    const CMS::ColorTransform* transform = service ? service->GetTransform(source, target) : nullptr;
    if (transform)
        transform->Transform(in, pixel_count, out);
    return transform != nullptr;
}

void DeviceSpace::InitColor(double* out_colorants) const {
    ColorSpaceImpl::InitColor(out_colorants);
    if (m_model == e_cmyk)
        out_colorants[3] = 1;
}

void DeviceSpace::Convert(DeviceModel target, const double* in, double* out) const {
    ConvertDeviceColor(m_model, target, in, out);
}

void DeviceSpace::ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const {
    if (target == m_model) {
        if (in != out)
            std::copy_n(in, pixel_count * Channels(target), out);
    } else if (m_model == e_gray && target == e_cmyk) {
        GrayRowToCMYK(in, pixel_count, out);  // black ink only, whatever colour management would say
    } else if (ConvertManagedRow(m_model, target, in, pixel_count, out)) {
        return;
    } else if (m_model == e_gray) {
        GrayRowToRGB(in, pixel_count, out);
    } else if (m_model == e_cmyk && target == e_rgb) {
        CMYKToRGB(in, pixel_count, out);
    } else {
        ColorSpaceImpl::ConvertRow(target, in, pixel_count, out);
    }
}

}  // namespace vnx::PDF::Color
