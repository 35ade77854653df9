#include "PDF/Color/ColorSpace.h"

#include <algorithm>

#include "Common/Exception.h"
#include "Filters/FilterReader.h"
#include "Filters/StdFile.h"
#include "PDF/Color/ICC.h"
#include "PDF/Function/Function.h"
#include "SDF/Name.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

namespace {

using Color::ColorSpaceImpl;
using Color::DeviceModel;

constexpr struct {
    std::string_view name;
    ColorSpace::Type type;
} e_types[] = {
    {"DeviceRGB",  ColorSpace::e_device_rgb },
    {"DeviceGray", ColorSpace::e_device_gray},
    {"DeviceCMYK", ColorSpace::e_device_cmyk},
    {"ICCBased",   ColorSpace::e_icc        },
    {"Indexed",    ColorSpace::e_indexed    },
    {"Pattern",    ColorSpace::e_pattern    },
    {"Separation", ColorSpace::e_separation },
    {"DeviceN",    ColorSpace::e_device_n   },
    {"CalGray",    ColorSpace::e_cal_gray   },
    {"CalRGB",     ColorSpace::e_cal_rgb    },
    {"Lab",        ColorSpace::e_lab        },
    {"RGB",        ColorSpace::e_device_rgb },
    {"G",          ColorSpace::e_device_gray},
    {"CMYK",       ColorSpace::e_device_cmyk},
    {"I",          ColorSpace::e_indexed    },
};

void Convert(const ColorSpaceImpl& space, DeviceModel target, const ColorPt& in_color, ColorPt& out_color) {
    if (space.GetComponentNum() <= in_color.GetColorantNum())
        return space.Convert(target, in_color.Data(), out_color.Data());

    double padded[ColorSpace::e_max_components] = {};
    std::ranges::copy(in_color.Values(), padded);
    space.Convert(target, padded, out_color.Data());
}

}  // namespace

ColorSpace::ColorSpace(SDF::Obj* cs_obj) {
    if (!cs_obj)
        return;
    // Every image and shading names its device space anew; those would only crowd the document's cache.
    if (cs_obj->IsName("DeviceRGB"))
        *this = CreateDeviceRGB();
    else if (cs_obj->IsName("DeviceGray"))
        *this = CreateDeviceGray();
    else if (cs_obj->IsName("DeviceCMYK"))
        *this = CreateDeviceCMYK();
    else
        m_handle =
            SDF::ResourceHandle::FindOrBuild<ColorSpaceImpl>(*cs_obj, [=] { return ColorSpaceImpl::Create(cs_obj); });
}

template <ColorSpace::Type>
ColorSpace ColorSpace::GetShared(const char* name) {
    static const auto& shared =
        *new ColorSpace(SDF::ResourceHandle::MakeStatic(ColorSpaceImpl::Create(new SDF::Name(name))));
    return shared;
}

ColorSpace ColorSpace::CreateDeviceGray() { return GetShared<e_device_gray>("DeviceGray"); }
ColorSpace ColorSpace::CreateDeviceRGB() { return GetShared<e_device_rgb>("DeviceRGB"); }
ColorSpace ColorSpace::CreateDeviceCMYK() { return GetShared<e_device_cmyk>("DeviceCMYK"); }
ColorSpace ColorSpace::CreatePattern() { return GetShared<e_pattern>("Pattern"); }

ColorSpace ColorSpace::CreateICC(SDF::SDFDoc& doc, const UString& filepath) {
    return CreateICC(doc, std::make_unique<Filters::StdFile>(filepath));
}

ColorSpace ColorSpace::CreateICC(SDF::SDFDoc& doc, std::unique_ptr<Filters::Filter> stm) {
    VNX_CHECK(stm, "Bad ICC profile");
    const std::vector<uint8_t> data = Filters::ReadAll(*stm);
    return CreateICC(doc, data.data(), data.size());
}

ColorSpace ColorSpace::CreateICC(SDF::SDFDoc& doc, const uint8_t* buf, size_t buf_sz) {
    const CMS::ProfilePtr profile = CMS::ColorProfile::Open({buf, buf + buf_sz});
    VNX_CHECK(profile, "Bad ICC profile");
    return Color::CreateICCSpace(doc, *profile);
}

ColorSpace::Type ColorSpace::GetType(SDF::Obj* cs_obj) {
    if (!cs_obj)
        return e_null;
    if (cs_obj->IsStream() && cs_obj->FindObj("N"))
        return e_icc;
    const std::string_view name = (cs_obj->IsArray() ? cs_obj->GetAt(0) : cs_obj)->GetNameView();
    for (const auto& known : e_types)
        if (known.name == name)
            return known.type;
    return e_null;
}

int ColorSpace::GetComponentNum(Type cs_type, SDF::Obj* cs_obj) {
    VNX_CHECK(cs_obj || (cs_type != e_icc && cs_type != e_device_n), "Bad cs");
    switch (cs_type) {
        case e_device_gray:
        case e_cal_gray:
        case e_indexed:
        case e_separation:
            return 1;
        case e_device_rgb:
        case e_cal_rgb:
        case e_lab:
            return 3;
        case e_device_cmyk:
            return 4;
        case e_icc:
            return cs_obj->GetAt(1)->GetValue("N")->GetInt();
        case e_device_n:
            return static_cast<int>(cs_obj->GetAt(1)->Size());
        case e_pattern: {
            SDF::Obj* base = cs_obj && cs_obj->IsArray() && cs_obj->Size() >= 2 ? cs_obj->GetAt(1) : nullptr;
            const Type base_cs_type = GetType(base);
            VNX_CHECK(base_cs_type != ColorSpace::e_pattern, "Invalid base color space for the Pattern.");
            return GetComponentNum(base_cs_type, base);
        }
        default:
            return 0;
    }
}

const ColorSpaceImpl* ColorSpace::GetImpl() const { return m_handle.Get<ColorSpaceImpl>(); }

const ColorSpaceImpl& ColorSpace::Impl() const {
    VNX_CHECK(IsNotNull(), "Bad cs: none was set, or nothing used it when the document was saved. Create it again.");
    return *GetImpl();
}

SDF::Obj* ColorSpace::GetSDFObj() const { return IsNull() ? nullptr : Impl().GetSDFObj(); }

ColorSpace::Type ColorSpace::GetType() const { return IsNull() ? e_null : Impl().GetType(); }

int ColorSpace::GetComponentNum() const { return Impl().GetComponentNum(); }

void ColorSpace::InitColor(ColorPt& out_colorants) const {
    out_colorants.SetColorantNum(GetComponentNum());
    Impl().InitColor(out_colorants.Data());
}

void ColorSpace::InitComponentRanges(std::vector<double>& out_decode_low, std::vector<double>& out_decode_range) const {
    Impl().InitComponentRanges(out_decode_low, out_decode_range);
}

void ColorSpace::Convert2Gray(const ColorPt& in_color, ColorPt& out_color) const {
    Convert(Impl(), DeviceModel::e_gray, in_color, out_color);
}

void ColorSpace::Convert2RGB(const ColorPt& in_color, ColorPt& out_color) const {
    Convert(Impl(), DeviceModel::e_rgb, in_color, out_color);
}

void ColorSpace::Convert2CMYK(const ColorPt& in_color, ColorPt& out_color) const {
    Convert(Impl(), DeviceModel::e_cmyk, in_color, out_color);
}

ColorSpace ColorSpace::GetAlternateColorSpace() const { return Impl().GetAlternateColorSpace(); }
ColorSpace ColorSpace::GetBaseColorSpace() const { return Impl().GetBaseColorSpace(); }
int ColorSpace::GetHighVal() const { return Impl().GetHighVal(); }
const uint8_t* ColorSpace::GetLookupTable() const { return Impl().GetLookupTable(); }
Function ColorSpace::GetTintFunction() const { return Impl().GetTintFunction(); }
bool ColorSpace::IsAll() const { return Impl().IsAll(); }
bool ColorSpace::IsNone() const { return Impl().IsNone(); }

ColorSpace ColorSpace::WithDefault(const ColorSpace& default_space, Type device_type) const {
    if (IsNull() || default_space.IsNull() || default_space.GetComponentNum() != GetComponentNum(device_type, nullptr))
        return *this;
    const Type type = GetType();
    if (type == device_type)
        return default_space;

    const ColorSpace underlying =
        type == e_indexed || type == e_pattern ? GetBaseColorSpace() : GetAlternateColorSpace();
    const ColorSpace replaced = underlying.WithDefault(default_space, device_type);
    auto copy = replaced == underlying ? nullptr : Impl().CopyOver(replaced);
    return copy ? ColorSpace(SDF::ResourceHandle(std::move(copy))) : *this;
}

}  // namespace vnx::PDF
