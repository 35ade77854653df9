#include "PDF/Color/CalGray.h"

#include <cmath>

#include "Common/Fractions.h"
#include "PDF/Color/DeviceSpace.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Color {

CalGray::CalGray(SDF::Obj* cs_obj)
    : ColorSpaceImpl(cs_obj, ColorSpace::e_cal_gray, 1),
      m_white(*cs_obj->GetAt(1)),
      m_gamma(cs_obj->GetAt(1)->FindNumber("Gamma", 1)) {}

void CalGray::Convert(DeviceModel target, const double* in, double* out) const {
    const double luminance = std::pow(ClampUnit(in[0]), m_gamma);
    const auto [x, y, z] = m_white.Get();
    double rgb[3];
    m_white.ToRGB({luminance * x, luminance * y, luminance * z}, rgb);
    ConvertDeviceColor(DeviceModel::e_rgb, target, rgb, out);
}

}  // namespace vnx::PDF::Color
