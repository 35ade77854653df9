// What an element answers as an image: from its inline image, or from its XObject.

#include "Common/Exception.h"
#include "Filters/MemoryFilter.h"
#include "PDF/Content/DefaultColorSpaces.h"
#include "PDF/Content/InlineImage.h"
#include "PDF/Element.h"
#include "PDF/Image/BitmapConversion.h"
#include "Platform/Bitmap.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

/// May outlive the element.
class InlineSamples final : public Filters::ExtBufInputFilter {
public:
    // The base is initialised before the member, so it reads the samples while `image` still holds
    // them; only then is the pointer moved.
    explicit InlineSamples(std::shared_ptr<const InlineImage> image)
        : ExtBufInputFilter(image->samples), mp_image(std::move(image)) {}

private:
    // Keeps the samples alive for as long as the filter reads them.
    std::shared_ptr<const InlineImage> mp_image;
};

}  // namespace

std::unique_ptr<Platform::Bitmap> Element::GetBitmap() const {
    return AsInline() ? IMPL_VNX_ImageGetBitmap(*this) : IMPL_VNX_ImageGetBitmap(Image(GetXObject()));
}

// The element lets go of its inline image when the next round begins, so the filter takes a share
// in it rather than a reference to the element.
std::unique_ptr<Filters::Filter> Element::GetImageData() const {
    return AsInline() ? std::make_unique<InlineSamples>(mp_inline_image) : Image(GetXObject()).GetImageData();
}

int64_t Element::GetImageDataSize() const {
    return AsInline() ? std::ssize(AsInline()->samples) : Image(GetXObject()).GetImageDataSize();
}

ColorSpace Element::GetImageColorSpace() const {
    ColorSpace space = AsInline() ? ColorSpace(AsInline()->color_space) : Image(GetXObject()).GetImageColorSpace();
    if (space.IsNull()) {
        // Only an image of one bit per component may lack a colour space, as stencils do. It
        // counts as gray; one with 8 bits fails the check.
        VNX_CHECK(GetBitsPerComponent() == 1, "Bad cs");
        space = ColorSpace::CreateDeviceGray();
    }
    // Mapping comes last, so that the gray filled in above gives way to a default space too.
    return mp_default_spaces ? mp_default_spaces->Map(space) : space;
}

int Element::GetImageWidth() const { return AsInline() ? AsInline()->width : Image(GetXObject()).GetImageWidth(); }

int Element::GetImageHeight() const { return AsInline() ? AsInline()->height : Image(GetXObject()).GetImageHeight(); }

SDF::Obj* Element::GetDecodeArray() const {
    // The inline image keeps ownership, so this pointer is good only as long as that image lives.
    return AsInline() ? AsInline()->decode.get() : Image(GetXObject()).GetDecodeArray();
}

int Element::GetBitsPerComponent() const {
    return AsInline() ? AsInline()->bits_per_component : Image(GetXObject()).GetBitsPerComponent();
}

int Element::GetComponentNum() const {
    return AsInline() ? AsInline()->components : Image(GetXObject()).GetComponentNum();
}

bool Element::IsImageMask() const { return AsInline() ? AsInline()->is_mask : Image(GetXObject()).IsImageMask(); }

bool Element::IsImageInterpolate() const {
    return AsInline() ? AsInline()->interpolate : Image(GetXObject()).IsImageInterpolate();
}

// Without an XObject there is no dictionary to look in, so the answer is null, here and for the
// soft mask.
SDF::Obj* Element::GetMask() const { return GetXObject() ? Image(GetXObject()).GetMask() : nullptr; }

SDF::Obj* Element::GetSoftMask() const { return GetXObject() ? Image(GetXObject()).GetSoftMask() : nullptr; }

RenderingIntent Element::GetImageRenderingIntent() const {
    // The image's own intent goes before that of the graphics state, which steps in when there is
    // none.
    if (AsInline())
        return AsInline()->intent.value_or(mp_state->GetRenderingIntent());
    const std::string_view name = GetXObject() ? GetXObject()->FindName("Intent") : "";
    // An empty name counts as no intent.
    return name.empty() ? mp_state->GetRenderingIntent() : GState::GetRenderingIntentType(name);
}

}  // namespace vnx::PDF
