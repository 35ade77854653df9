#pragma once

#include "PDF/Color/CMS/LazyTransforms.h"
#include "PDF/Color/ColorSpaceImpl.h"

namespace vnx::PDF::Color {

/// Embeds the profile as it is.
ColorSpace CreateICCSpace(SDF::SDFDoc& doc, const CMS::ColorProfile& profile);

/// [/ICCBased stream]. Converts through the profile while colour management is on, and through the alternate space
/// while it is off or if the profile is unusable. Where the file names none, that is a device space, or Lab for a
/// profile in Lab. But for its header, the profile is not read before it is needed.
class ICC final : public ColorSpaceImpl {
public:
    explicit ICC(SDF::Obj* cs_obj);

    void InitComponentRanges(std::vector<double>& out_decode_low, std::vector<double>& out_decode_range) const override;
    void Convert(DeviceModel target, const double* in, double* out) const override;
    void ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const override;
    ColorSpace GetAlternateColorSpace() const override { return m_alternate; }

    /// Null while colour management is off, and if the profile is unusable or hasn't /N components.
    /// During a check for PDF/A, reading it records what is wrong with it.
    CMS::ProfilePtr GetProfile() const;
    /// Known during a check for PDF/A only.
    bool HasUnusableProfile() const { return m_has_unusable_profile; }

private:
    void ReadAlternate();
    CMS::ProfilePtr ReadProfile() const;
    const CMS::ColorTransform* GetTransform(DeviceModel target) const;

    SDF::Obj* mp_stream;
    ColorSpace m_alternate;
    std::vector<double> m_range;  // two numbers for each component
    bool m_has_unusable_profile = false;

    mutable std::once_flag m_profile_once;
    mutable CMS::ProfilePtr mp_profile;
    CMS::LazyTransforms m_transforms;
};

}  // namespace vnx::PDF::Color
