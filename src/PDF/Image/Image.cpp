#include "PDF/Image/Image.h"

#include <algorithm>

#include "Common/Exception.h"
#include "Filters/JPXDecode.h"
#include "PDF/GState.h"
#include "PDF/Image/ImageGeometry.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF {

namespace {

/// In the order of ImageCompression.
constexpr std::string_view e_filter_names[] = {"JBIG2Decode", "CCITTFaxDecode", "DCTDecode",      "JPXDecode",
                                               "FlateDecode", "LZWDecode",      "RunLengthDecode"};

/// Some producers use the keys of inline images in image XObjects too.
const char* ChooseKey(const SDF::Obj& image, const char* key, const char* abbreviation) {
    return image.FindObj(key) || !image.FindObj(abbreviation) ? key : abbreviation;
}

/// What the data of a JPEG 2000 image says of its colours, kept by the document so that it is read only once.
class JPXHeader final : public SDF::SharedResource {
public:
    explicit JPXHeader(SDF::Obj& image) : m_image(image) {
        int width = 0, height = 0, bits_per_component = 0;
        Filters::JPXDecode::ReadImageParams(*image.GetDecodedStream(true), width, height, m_components,
                                            bits_per_component);
    }

    static ColorSpace GetColorSpace(SDF::Obj& image) {
        const auto header =
            SDF::ResourceHandle::FindOrBuild<JPXHeader>(image, [&] { return std::make_unique<JPXHeader>(image); });
        return header.Get<JPXHeader>()->m_components == 1 ? ColorSpace::CreateDeviceGray()
                                                          : ColorSpace::CreateDeviceRGB();
    }

    SDF::Obj* GetSDFObj() const override { return &m_image; }

private:
    SDF::Obj& m_image;
    int m_components = 0;
};

}  // namespace

ImageCompression GetCompressionTypeFromName(std::string_view filter_name) {
    return static_cast<ImageCompression>(std::ranges::find(e_filter_names, filter_name) - e_filter_names);
}

SDF::JPXImageInfo DescribeJPXImage(const SDF::Obj& stream) {
    const Image image(const_cast<SDF::Obj*>(&stream));
    const ColorSpace space = image.GetImageColorSpace();
    // Every sample gets a byte. Indices must keep their value in it; all else is scaled to fill it.
    const int bits = space.GetType() == ColorSpace::e_indexed ? stream.FindInt("BitsPerComponent", 8) : 8;
    return {space.GetComponentNum(), std::clamp(bits, 1, 8), image.GetDecodeArray() != nullptr};
}

SDF::Obj& Image::Stream() const {
    VNX_CHECK(mp_obj, "Operation on invalid object");
    return *mp_obj;
}

bool Image::IsValid() const { return mp_obj && mp_obj->IsStream() && mp_obj->FindName("Subtype") == "Image"; }

std::unique_ptr<Filters::Filter> Image::GetImageData() const { return Stream().GetDecodedStream(); }

int64_t Image::GetImageDataSize() const {
    return ImageGeometry(GetImageWidth(), GetImageHeight(), GetComponentNum(), GetBitsPerComponent()).GetDataSize();
}

ColorSpace Image::GetImageColorSpace() const {
    if (IsImageMask())
        return ColorSpace::CreateDeviceGray();

    if (SDF::Obj* entry = Stream().FindObj(ChooseKey(Stream(), "ColorSpace", "CS"))) {
        const ColorSpace space(entry);
        const bool is_converted_by_decoder =
            space.GetComponentNum() != 3 && IsJPX() &&
            Filters::JPXDecode::DeliversRGB(space.GetComponentNum(), GetDecodeArray() != nullptr);
        return is_converted_by_decoder ? ColorSpace::CreateDeviceRGB() : space;
    }
    if (IsJPX())
        return JPXHeader::GetColorSpace(Stream());
    VNX_CHECK(GetBitsPerComponent() == 1, "Bad cs");
    return ColorSpace::CreateDeviceGray();
}

int Image::GetImageWidth() const { return Stream().GetValue(ChooseKey(Stream(), "Width", "W"))->GetInt(); }

int Image::GetImageHeight() const { return Stream().GetValue(ChooseKey(Stream(), "Height", "H"))->GetInt(); }

SDF::Obj* Image::GetDecodeArray() const {
    SDF::Obj* decode = Stream().FindObj("Decode");
    const bool is_ignored = decode && IsJPX() && !IsImageMask() && !Stream().FindObj("ColorSpace");
    return is_ignored ? nullptr : decode;
}

int Image::GetBitsPerComponent() const {
    if (IsImageMask())
        return 1;
    const ImageCompression compression = GetCompressionType();
    const bool decodes_to_bytes = compression == e_comp_jpx || compression == e_comp_dct;
    return decodes_to_bytes ? 8 : Stream().FindInt(ChooseKey(Stream(), "BitsPerComponent", "BPC"), 1);
}

int Image::GetComponentNum() const { return GetImageColorSpace().GetComponentNum(); }

bool Image::IsImageMask() const { return Stream().FindBool("ImageMask"); }

bool Image::IsImageInterpolate() const { return Stream().FindBool("Interpolate"); }

SDF::Obj* Image::GetMask() const { return Stream().FindObj("Mask"); }

SDF::Obj* Image::GetSoftMask() const { return Stream().FindObj("SMask"); }

RenderingIntent Image::GetImageRenderingIntent() const {
    return GState::GetRenderingIntentType(Stream().FindName("Intent", "RelativeColorimetric"));
}

double Image::GetHRes() const { return Stream().GetValue("HRes")->GetNumber(); }

double Image::GetVRes() const { return Stream().GetValue("VRes")->GetNumber(); }

ImageCompression Image::GetCompressionType() const {
    SDF::Obj* const filter = Stream().FindObj("Filter");
    if (!filter)
        return e_comp_other;

    ImageCompression result = e_comp_other;
    for (const SDF::Obj* name : filter->IsArray() ? filter->Elements() : std::span(&filter, 1)) {
        const ImageCompression kind = name->IsName() ? GetCompressionTypeFromName(name->GetNameView()) : e_comp_other;
        if (kind <= e_comp_jpx)
            return kind;
        if (kind != e_comp_other)
            result = kind;
    }
    return result;
}

void Image::SetMask(const Image& image_mask) {
    VNX_CHECK(!IsImageMask() && image_mask.IsImageMask(), "Bad params");
    Stream().Put("Mask", image_mask.Stream());
}

void Image::SetMask(SDF::Obj* color_key) {
    VNX_CHECK(!IsImageMask() && color_key && color_key->IsArray(), "Bad params");
    Stream().Put("Mask", color_key);
}

void Image::SetSoftMask(const Image& soft_mask) {
    VNX_CHECK(!IsImageMask(), "Bad params");
    Stream().Put("SMask", soft_mask.Stream());
}

}  // namespace vnx::PDF
