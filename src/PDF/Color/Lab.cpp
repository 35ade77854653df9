#include "PDF/Color/Lab.h"

#include <algorithm>

#include "PDF/Color/CMS/BuiltInProfiles.h"
#include "PDF/Color/DeviceSpace.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Color {

namespace {

/// A little less than 100 / 255: white samples come out as 254.
constexpr double e_lightness_per_sample = 0.39215686274509;

double Linearize(double t) { return t >= 6.0 / 29 ? t * t * t : (t - 4.0 / 29) * (108.0 / 841); }

/// Unlike std::clamp it allows `low` above `high`.
double Limit(double value, double low, double high) { return std::max(low, std::min(value, high)); }

}  // namespace

std::array<double, 3> NormalizeLab(const double* lab) {
    return {lab[0] / 100, (lab[1] + 128) / 255, (lab[2] + 128) / 255};
}

Lab::Lab(SDF::Obj* cs_obj)
    : ColorSpaceImpl(cs_obj, ColorSpace::e_lab, 3),
      m_white(*cs_obj->GetAt(1)),
      m_range(ReadNumbers<4>(*cs_obj->GetAt(1), "Range", {-100, 100, -100, 100})) {}

void Lab::InitComponentRanges(std::vector<double>& out_decode_low, std::vector<double>& out_decode_range) const {
    out_decode_low = {0, m_range[0], m_range[2]};
    out_decode_range = {100, m_range[1] - m_range[0], m_range[3] - m_range[2]};
}

void Lab::Convert(DeviceModel target, const double* in, double* out) const {
    const double lab[] = {Limit(in[0], 0, 100), Limit(in[1], m_range[0], m_range[1]),
                          Limit(in[2], m_range[2], m_range[3])};
    const WhitePoint::XYZ& white = m_white.Get();
    if (const auto* transform = m_transforms.Get(target, [&] { return std::apply(CMS::CreateLabProfile, white); }))
        return transform->Transform(NormalizeLab(lab).data(), out);

    const double m = (lab[0] + 16) / 116;
    double rgb[3];
    m_white.ToRGB(
        {white[0] * Linearize(m + lab[1] / 500), white[1] * Linearize(m), white[2] * Linearize(m - lab[2] / 200)}, rgb);
    ConvertDeviceColor(DeviceModel::e_rgb, target, rgb, out);
}

double Lab::DecodeSample(int component, uint8_t sample) const {
    if (component == 0)
        return sample * e_lightness_per_sample;
    const double low = m_range[2 * component - 2], high = m_range[2 * component - 1];
    return sample * (high - low) / 255 + low;
}

}  // namespace vnx::PDF::Color
