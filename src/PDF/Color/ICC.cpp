#include "PDF/Color/ICC.h"

#include <algorithm>

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "PDF/Color/DeviceSpace.h"
#include "PDF/Color/Lab.h"
#include "PDF/Utility/ObjReading.h"
#include "SDF/Array.h"
#include "SDF/Damage.h"
#include "SDF/PDFA/PDFAComplianceImpl.h"
#include "SDF/SDFDoc.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF::Color {

namespace {

constexpr const char* e_bad_count = "N in ICC must be 1, 3, or 4";

SDF::Obj* GetProfileStream(SDF::Obj* cs_obj) { return cs_obj->IsArray() ? cs_obj->GetAt(1) : cs_obj; }

/// A profile's colour space is named in its header.
bool HasLabProfile(const SDF::Obj& stream) {
    std::vector<uint8_t> start;
    Common::SurviveDamage([&] { start = ReadBytes(stream, 20); });
    return Common::AsText(start).ends_with("Lab ");
}

/// What the components of Lab profiles span.
constexpr double e_lab_ranges[] = {0, 100, -128, 127, -128, 127};

/// With the white point of all profiles.
ColorSpace GetLabSpace() {
    static const ColorSpace& space = *new ColorSpace([] {
        auto* const definition = new SDF::Array;
        definition->PushBackName("Lab");
        SDF::Obj* const entries = definition->PushBackDict();
        for (const double coordinate : {0.9642, 1.0, 0.8249})
            entries->FindOrPutArray("WhitePoint")->PushBackNumber(coordinate);
        for (const double limit : std::span(e_lab_ranges).subspan(2))
            entries->FindOrPutArray("Range")->PushBackNumber(limit);
        return definition;
    }());
    return space;
}

}  // namespace

ColorSpace CreateICCSpace(SDF::SDFDoc& doc, const CMS::ColorProfile& profile) {
    const int count = profile.GetComponentNum();
    VNX_CHECK(count == 1 || count == 3 || count == 4, "PDF does not support this ICC profile");

    SDF::Obj* stream = doc.CreateIndirectStream(profile.GetData());
    stream->PutNumber("N", count);
    SDF::Obj* array = doc.CreateIndirectArray();
    array->PushBackName("ICCBased");
    array->PushBack(stream);
    return ColorSpace(array);
}

ICC::ICC(SDF::Obj* cs_obj)
    : ColorSpaceImpl(cs_obj, ColorSpace::e_icc, GetProfileStream(cs_obj)->GetValue("N")->GetInt()),
      mp_stream(GetProfileStream(cs_obj)) {
    const int count = GetComponentNum();
    VNX_CHECK(count >= 1 && count <= ColorSpace::e_max_components, e_bad_count);
    ReadAlternate();

    const SDF::Obj* range = mp_stream->FindArray("Range");
    const bool is_lab = count == 3 && m_alternate.GetType() == ColorSpace::e_lab && HasLabProfile(*mp_stream);
    for (size_t i = 0; i < 2 * size_t(count); ++i)
        m_range.push_back(NumberAt(range, i, is_lab ? e_lab_ranges[i] : i % 2));

    if (SDF::PDFA::GetErrors(cs_obj->GetDoc()))
        m_has_unusable_profile = !ReadProfile();  // which reports what is wrong with it
}

void ICC::ReadAlternate() {
    const ColorSpace device = GetDeviceSpace(GetComponentNum());
    if (SDF::Obj* alternate = mp_stream->FindObj("Alternate"))
        SDF::SurviveDamage(*mp_stream, [&] { m_alternate = ReadUnderlying(alternate); });
    if (m_alternate.IsNull() || (m_alternate.GetComponentNum() != GetComponentNum() && device.IsNotNull()))
        m_alternate = GetComponentNum() == 3 && HasLabProfile(*mp_stream) ? GetLabSpace() : device;
    VNX_CHECK(m_alternate.IsNotNull(), e_bad_count);
}

CMS::ProfilePtr ICC::GetProfile() const {
    if (!CMS::GetService())
        return nullptr;
    std::call_once(m_profile_once, [this] { mp_profile = ReadProfile(); });
    return mp_profile;
}

CMS::ProfilePtr ICC::ReadProfile() const {
    if (!mp_stream->IsStream())
        return nullptr;
    SDF::PDFAComplianceImpl* const errors = SDF::PDFA::GetErrors(mp_stream->GetDoc());
    const auto record = [&](SDF::PDFA::ErrorCode code) {
        if (errors)
            errors->AddErrorRef(code, GetSDFObj());
    };

    CMS::ProfilePtr profile;
    SDF::SurviveDamage(*mp_stream, [&] { profile = CMS::ColorProfile::Open(SDF::ReadDecodedStream(*mp_stream)); });
    if (!profile || profile->GetColorSpace() == CMS::ColorProfile::e_other_space ||
        profile->GetDeviceClass() > CMS::ColorProfile::e_color_space) {
        record(SDF::PDFA::e_PDFA2_3_2);
        return nullptr;
    }
    uint8_t major, minor;
    profile->GetVersion(major, minor);
    if (errors && major > (errors->IsPDFA1() ? 2 : 4))
        record(SDF::PDFA::e_PDFA2_3_2);

    if (profile->GetComponentNum() != GetComponentNum()) {
        record(SDF::PDFA::e_PDFA2_3_3);
        return nullptr;
    }
    return profile;
}

const CMS::ColorTransform* ICC::GetTransform(DeviceModel target) const {
    return m_transforms.Get(target, [this] { return GetProfile(); });
}

void ICC::InitComponentRanges(std::vector<double>& out_decode_low, std::vector<double>& out_decode_range) const {
    ColorSpaceImpl::InitComponentRanges(out_decode_low, out_decode_range);
    for (int i = 0; i < GetComponentNum(); ++i) {
        out_decode_low[i] = m_range[2 * i];
        out_decode_range[i] = m_range[2 * i + 1] - m_range[2 * i];
    }
}

void ICC::Convert(DeviceModel target, const double* in, double* out) const {
    if (const CMS::ColorTransform* transform = GetTransform(target)) {
        const bool is_lab = mp_profile->GetColorSpace() == CMS::ColorProfile::e_lab;
        return transform->Transform(is_lab ? NormalizeLab(in).data() : in, out);
    }
    const ColorSpaceImpl& alternate = m_alternate.Impl();
    if (alternate.GetComponentNum() <= GetComponentNum())
        return alternate.Convert(target, in, out);

    double padded[ColorSpace::e_max_components] = {};
    std::copy_n(in, GetComponentNum(), padded);
    alternate.Convert(target, padded, out);
}

void ICC::ConvertRow(DeviceModel target, const uint8_t* in, size_t pixel_count, uint8_t* out) const {
    if (const CMS::ColorTransform* transform = GetTransform(target))
        transform->Transform(in, pixel_count, out);
    else if (m_alternate.GetComponentNum() == GetComponentNum())
        m_alternate.Impl().ConvertRow(target, in, pixel_count, out);
    else
        ColorSpaceImpl::ConvertRow(target, in, pixel_count, out);
}

}  // namespace vnx::PDF::Color
