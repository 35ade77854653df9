#pragma once

#include <array>

#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Function/Function.h"

namespace vnx::PDF::Color {

/// What Separation and DeviceN share: named colourants, whose tints a function turns into an alternate space.
class TintSpace : public ColorSpaceImpl {
public:
    /// Full tints.
    void InitColor(double* out_colorants) const override;
    /// Where the function's inputs or outputs don't fit the spaces, missing values are 0 and others are dropped.
    void Convert(DeviceModel target, const double* in, double* out) const override;

    ColorSpace GetAlternateColorSpace() const override { return m_alternate; }
    bool IsNone() const override { return m_is_none; }

    std::span<const std::string> GetColorantNames() const override { return m_names; }
    const int* GetProcessColorants() const override;
    const int* GetProcessColorantIndices() const override;

protected:
    TintSpace(SDF::Obj* cs_obj, ColorSpace::Type type, std::vector<std::string> names);
    TintSpace(const TintSpace& other, const ColorSpace& alternate);

    /// 0 for Cyan to 3 for Black; -1 for any other name.
    static int GetProcessIndex(std::string_view name);

    Function m_tint_transform;

private:
    ColorSpace m_alternate;
    std::vector<std::string> m_names;
    bool m_is_none = false;
    std::array<int, 4> m_process_positions = {};
    std::vector<int> m_process_indices;
};

}  // namespace vnx::PDF::Color
