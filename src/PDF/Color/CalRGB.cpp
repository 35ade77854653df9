#include "PDF/Color/CalRGB.h"

#include <cmath>

#include "Common/Fractions.h"
#include "PDF/Color/ColorFormulas.h"
#include "PDF/Color/DeviceSpace.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Color {

CalRGB::CalRGB(SDF::Obj* cs_obj)
    : ColorSpaceImpl(cs_obj, ColorSpace::e_cal_rgb, 3),
      m_white(*cs_obj->GetAt(1)),
      m_gammas(ReadNumbers<3>(*cs_obj->GetAt(1), "Gamma", {1, 1, 1})),
      m_matrix(ReadNumbers<9>(*cs_obj->GetAt(1), "Matrix", {1, 0, 0, 0, 1, 0, 0, 0, 1})) {}

void CalRGB::Convert(DeviceModel target, const double* in, double* out) const {
    if (target == DeviceModel::e_gray) {
        out[0] = ClampUnit(RGBToGray(in));
        return;
    }
    WhitePoint::XYZ color = {};
    for (int i = 0; i < 3; ++i) {
        const double linear = std::pow(ClampUnit(in[i]), m_gammas[i]);
        for (int j = 0; j < 3; ++j)
            color[j] += linear * m_matrix[3 * i + j];
    }
    double rgb[3];
    m_white.ToRGB(color, rgb);
    ConvertDeviceColor(DeviceModel::e_rgb, target, rgb, out);
}

void CalRGB::ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const {
    if (target == DeviceModel::e_rgb)
        ColorSpace::CreateDeviceRGB().Impl().ConvertRow(target, in, pixel_count, out);
    else if (!ConvertManagedRow(DeviceModel::e_rgb, target, in, pixel_count, out))
        ColorSpaceImpl::ConvertRow(target, in, pixel_count, out);
}

}  // namespace vnx::PDF::Color
