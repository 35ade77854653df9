#include "PDF/Image/InkImage.h"

#include "Filters/CodedGeometry.h"
#include "Filters/JPXDecode.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Damage.h"

namespace vnx::PDF {
namespace {

constexpr int e_inks = 4;

bool EndsWithJPX(SDF::Obj* const filters) {
    const auto names = OneOrMany(filters);
    return !names.empty() && names.back()->IsName("JPXDecode");
}

}  // namespace

InkImage::InkImage(SDF::Obj* image_xobject) : Image(image_xobject) {
    if (!IsValid() || !EndsWithJPX(image_xobject->FindObj("Filter")) || IsImageMask() || GetDecodeArray())
        return;
    SDF::Obj* const space = image_xobject->FindObj("ColorSpace");
    if (!space || ColorSpace(space).GetComponentNum() == e_inks)
        SDF::SurviveDamage([&] {
            const auto file = image_xobject->GetDecodedStream(/*stop_before_last=*/true);
            const auto coded = Filters::CodedGeometry::OfJPX(*file);
            m_has_inks = coded.colors == e_inks && (space || coded.has_inks);
        });
}

std::unique_ptr<Filters::Filter> InkImage::GetImageData() const {
    if (!m_has_inks)
        return Image::GetImageData();
    return std::make_unique<Filters::JPXDecode>(GetSDFObj()->GetDecodedStream(/*stop_before_last=*/true), e_inks,
                                                /*alpha=*/false, /*precision=*/8, /*stripe=*/true);
}

ColorSpace InkImage::GetImageColorSpace() const {
    if (!m_has_inks)
        return Image::GetImageColorSpace();
    SDF::Obj* const space = GetSDFObj()->FindObj("ColorSpace");
    return space ? ColorSpace(space) : ColorSpace::CreateDeviceCMYK();
}

}  // namespace vnx::PDF
