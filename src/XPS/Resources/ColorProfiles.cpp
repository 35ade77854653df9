#include "XPS/Resources/ColorProfiles.h"

#include <cmath>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Filters/FilterReader.h"
#include "PDF/Color/CMS/BuiltInProfiles.h"
#include "XPS/Package.h"

namespace vnx::xps {

namespace {

double ToSRGB(double linear) {
    return linear <= 0.0031308 ? 12.92 * linear : 1.055 * std::pow(linear, 1 / 2.4) - 0.055;
}

}  // namespace

ColorProfiles::Profile& ColorProfiles::Load(const std::string& part_name) {
    Profile& loaded = m_profiles[part_name];
    if (!loaded.profile) {
        const auto stream = m_package.GetPartStream(part_name);
        VNX_CHECK(stream, "ICC profile: " + part_name + " was not found.");
        loaded.profile = CMS::ColorProfile::Open(Filters::ReadAll(*stream, Common::Limits::max_stream_bytes));
        VNX_CHECK(loaded.profile, "Failed to open input icc profile");
    }
    return loaded;
}

const CMS::ColorProfile& ColorProfiles::Get(const std::string& part_name) { return *Load(part_name).profile; }

Color ColorProfiles::ConvertToRGB(const Color& color) {
    const auto& c = color.components;
    if (color.kind == Color::e_srgb)
        return color;
    if (color.kind == Color::e_scrgb)
        return {color.alpha, ToSRGB(c.Get(0)), ToSRGB(c.Get(1)), ToSRGB(c.Get(2))};
    if (color == m_last_color)
        return m_last_result;

    Profile& source = Load(color.profile);
    VNX_CHECK(color.count >= source.profile->GetComponentNum(), "The colour has fewer components than its profile");
    if (!source.to_rgb)
        source.to_rgb =
            CMS::ColorTransform::Create(*source.profile, *CMS::GetBuiltInProfile(PDF::Color::DeviceModel::e_rgb));
    VNX_CHECK(source.to_rgb, "Color transformation failed");
    double rgb[3];
    source.to_rgb->Transform(c.Data(), rgb);
    m_last_color = color;
    return m_last_result = {color.alpha, rgb[0], rgb[1], rgb[2]};
}

}  // namespace vnx::xps
