#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Common/PackedSamples.h"
#include "Filters/FilterReader.h"
#include "Filters/JPEGSegments.h"
#include "Filters/JPXDecode.h"
#include "Filters/MemoryFilter.h"
#include "Filters/StdFile.h"
#include "Image/TIFFImage.h"
#include "Image/TIFFReader.h"
#include "PDF/Image/BitmapConversion.h"
#include "PDF/Image/Import/ImportedColorSpace.h"
#include "Platform/Bitmap.h"
#include "SDF/Damage.h"
#include "SDF/ObjSet.h"

namespace vnx::PDF {
namespace {

using Common::ReadSampleBits;
using Filters::Filter;
using Img::SampleLayout;
using SDF::Obj;
using SDF::SDFDoc;

struct Plane {
    std::vector<uint8_t> samples;
    SampleLayout layout;
};

/// `opacity(row, position)` is given the bit position of each pixel in its row.
template <class Opacity>
Plane MakeMask(const Plane& colors, size_t bits, Opacity opacity) {
    const SampleLayout& layout = colors.layout;
    const SampleLayout mask_layout{layout.width, layout.height, bits, 1};
    Plane mask{std::vector<uint8_t>(mask_layout.GetSize()), mask_layout};
    const size_t row_size = layout.GetRowSize(), mask_row_size = mask.layout.GetRowSize();
    for (size_t y = 0; y < layout.height; ++y)
        for (size_t x = 0; x < layout.width; ++x)
            Common::WriteSampleBits(&mask.samples[y * mask_row_size], x * bits, bits,
                                    opacity(&colors.samples[y * row_size], x * layout.spp * layout.bpc));
    return mask;
}

/// The transparency of an image as a plane of its own. An alpha sample leaves `colors` for it.
Plane TakeMask(Plane& colors, const Img::Image& image) {
    const size_t bits = colors.layout.bpc;
    if (image.m_color == Img::e_indexed)
        return MakeMask(colors, 8, [&](const uint8_t* row, size_t position) {
            const size_t alpha = 4 * ReadSampleBits(row, position, bits) + 3;
            return alpha < image.m_palette.size() ? image.m_palette[alpha] : 255;
        });
    if (!image.m_color_key.empty())
        return MakeMask(colors, 1, [&](const uint8_t* row, size_t position) {
            bool differs = false;
            for (size_t c = 0; c < image.m_color_key.size(); ++c)
                differs |= ReadSampleBits(row, position + c * bits, bits) != image.m_color_key[c];
            return differs;
        });

    const SampleLayout mask_layout{image.m_width, image.m_height, bits, 1};
    Plane mask{Img::SeparateES(colors.samples, colors.layout, 1), mask_layout};
    if (bits == 16)
        Img::NormalizeTo8Bits(mask.samples, mask.layout);
    return mask;
}

const Obj* CreateLosslessHints(SDF::ObjSet& objects) {
    Obj* const hints = objects.CreateArray();
    hints->PushBackName("Flate");
    hints->PushBackName("Level");
    hints->PushBackNumber(6);  // for photographs, 9 takes twelve times as long to save 5 percent
    return hints;
}

Image StoreSamples(SDFDoc& doc, Img::Image& decoded, const ColorSpace& color_space, const Obj* hints) {
    SDF::ObjSet objects;
    if (!hints)
        hints = CreateLosslessHints(objects);

    Plane colors{std::move(decoded.m_samples), decoded.GetLayout()};
    colors.samples.resize(std::max(colors.samples.size(), colors.layout.GetSize()));  // a damaged file has fewer
    const Plane mask = decoded.m_has_alpha ? TakeMask(colors, decoded) : Plane();
    if (decoded.m_color == Img::e_devicen && decoded.m_bpc == 16)
        Img::NormalizeTo8Bits(colors.samples, colors.layout);

    const int width = static_cast<int>(decoded.m_width), height = static_cast<int>(decoded.m_height);
    Image image =
        Image::Create(doc, colors.samples, width, height, static_cast<int>(colors.layout.bpc), color_space, hints);
    if (decoded.m_has_alpha)
        image.SetSoftMask(
            Image::CreateSoftMask(doc, mask.samples, width, height, static_cast<int>(mask.layout.bpc), hints));
    return image;
}

std::vector<uint8_t> DecodeToRGBA(const Img::Image& jpeg2000) {
    constexpr int e_own_colors = -1;
    Filters::JPXDecode pixels(jpeg2000.GetEncodedData(), e_own_colors, true);
    return Filters::ReadAll(pixels);
}

/// Readers take the opacity from a mask, and few from the file itself.
void AddMaskOfJPEG2000(SDFDoc& doc, const Img::Image& decoded, std::span<const uint8_t> rgba, Image& image) {
    const size_t alpha = 3;
    const auto mask = Img::PickSamples(rgba, {decoded.m_width, decoded.m_height, 8, 4}, {&alpha, 1});
    SDF::ObjSet objects;
    if (std::ranges::any_of(mask, [](uint8_t opacity) { return opacity != 0xFF; }))
        image.SetSoftMask(Image::CreateSoftMask(doc, mask, static_cast<int>(decoded.m_width),
                                                static_cast<int>(decoded.m_height), 8, CreateLosslessHints(objects)));
}

/// Some readers take an opacity channel for a colour, or apply it as well as the mask.
Image StoreColorsOfJPEG2000(SDFDoc& doc, const Img::Image& decoded, const ColorSpace& color_space) {
    const std::vector<uint8_t> rgba = DecodeToRGBA(decoded);
    constexpr size_t rgb[] = {0, 1, 2};
    const auto colors = Img::PickSamples(rgba, {decoded.m_width, decoded.m_height, 8, 4},
                                         std::span(rgb).first(color_space.GetComponentNum()));
    SDF::ObjSet objects;
    Image image = Image::Create(doc, colors, static_cast<int>(decoded.m_width), static_cast<int>(decoded.m_height), 8,
                                color_space, CreateLosslessHints(objects));
    AddMaskOfJPEG2000(doc, decoded, rgba, image);
    return image;
}

/// Decoders make up what is missing of an image, and say nothing. JPEG and JPEG 2000 end with the same marker.
bool IsCutShort(std::span<const uint8_t> file, Image::InputFilter format) {
    const size_t end = Common::AsText(file).rfind("\xFF\xD9");
    if (format != Image::e_jpeg || end == std::string_view::npos)
        return end == std::string_view::npos;
    const auto segments = Filters::JPEG::FindSegments(file);  // an Exif thumbnail has an end of its own
    return !segments.empty() && end < segments.back().end;
}

Image StoreFile(SDFDoc& doc, const Img::Image& decoded, const ColorSpace& color_space) {
    const auto format = decoded.GetType() == Img::e_jpeg  ? Image::e_jpeg
                        : decoded.GetType() == Img::e_png ? Image::e_flate
                                                          : Image::e_jp2;
    if (format == Image::e_jp2 && decoded.m_has_alpha &&
        (decoded.m_color == Img::e_gray || decoded.m_color == Img::e_rgb))
        return StoreColorsOfJPEG2000(doc, decoded, color_space);
    Image image = Image::Create(doc, decoded.m_file_data, static_cast<int>(decoded.m_width),
                                static_cast<int>(decoded.m_height), decoded.m_bpc, color_space, format);
    if (format != Image::e_flate && IsCutShort(decoded.m_file_data, format))
        SDF::NoteDamage(*image.GetSDFObj(), {"The JPEG file ends early, so part of the picture is missing"});
    if (format == Image::e_flate) {
        constexpr int any_png_predictor = 15;
        Obj* const parms = image.GetSDFObj()->PutDict("DecodeParms");
        parms->PutNumber("Predictor", any_png_predictor);
        parms->PutNumber("Colors", decoded.m_comps);
        parms->PutNumber("BitsPerComponent", decoded.m_bpc);
        parms->PutNumber("Columns", decoded.m_width);
    }
    if (format == Image::e_jp2 && decoded.m_has_alpha)
        AddMaskOfJPEG2000(doc, decoded, DecodeToRGBA(decoded), image);
    if (decoded.m_is_inverted) {
        Obj* const decode = image.GetSDFObj()->PutArray("Decode");
        for (int i = 0; i < 2 * decoded.m_comps; ++i)
            decode->PushBackNumber(1 - i % 2);
    }
    return image;
}

Image CreateImageFromDecodedImage(SDFDoc& doc, Img::Image&& decoded, const Obj* hints) {
    const ColorSpace color_space = CreateColorSpaceForImage(doc, decoded);
    const bool stays_encoded = !decoded.m_file_data.empty() && (decoded.GetType() != Img::e_png || !hints);
    const Image image =
        stays_encoded ? StoreFile(doc, decoded, color_space) : StoreSamples(doc, decoded, color_space, hints);
    if (decoded.m_is_damaged)
        SDF::NoteDamage(*image.GetSDFObj(), {"Part of the picture can't be decoded"});
    if (decoded.m_lacks_inks)
        SDF::NoteDamage(*image.GetSDFObj(), {"The picture's further channels, such as spot colours, are left out"});
    image.GetSDFObj()->PutNumber("HRes", decoded.m_xres);
    image.GetSDFObj()->PutNumber("VRes", decoded.m_yres);
    if (decoded.m_orientation != 1)
        image.GetSDFObj()->PutNumber("Orientation", decoded.m_orientation);
    return image;
}

/// A photograph that lost something already: kept exactly, it would take ten times the room.
bool IsLossyWebP(std::span<const uint8_t> file) {
    const std::string_view head = Common::AsText(file.first(std::min<size_t>(file.size(), 4096)));
    return head.starts_with("RIFF") && head.find("VP8 ") != head.npos;
}

Image CreateThroughBitmap(SDFDoc& doc, std::span<const uint8_t> file, const Obj* hints) {
    try {
        const auto bitmap = Platform::Bitmap::Decode(file);
        VNX_CHECK(bitmap, "Failed to create bitmap object from stream");
        SDF::ObjSet objects;
        if (!hints && !IsLossyWebP(file))
            hints = CreateLosslessHints(objects);
        const Image image = image_conv::Bitmap2PDF(doc, *bitmap, hints);
        image.GetSDFObj()->PutNumber("HRes", bitmap->GetHorizontalResolution());
        image.GetSDFObj()->PutNumber("VRes", bitmap->GetVerticalResolution());
        return image;
    } catch (const std::exception& error) {
        VNX_THROW(std::string("An error occurred while embedding the image file.\nDetailed error:\n\t") + error.what());
    }
}

Image CreateFromFile(SDFDoc& doc, std::span<const uint8_t> file, const Obj* hints, Filter* profile) {
    VNX_CHECK(!file.empty(), "Corrupt Image: Input file is 0 bytes.");
    Filters::MemoryFilter input(file);
    return Common::TranslateExceptions([&] {
        const std::unique_ptr<Img::Image> decoded = Img::Image::Create(input, profile);
        return decoded ? CreateImageFromDecodedImage(doc, std::move(*decoded), hints)
                       : CreateThroughBitmap(doc, file, hints);
    });
}

}  // namespace

Image Image::Create(SDFDoc& doc, const UString& filename, const Obj* encoder_hints) {
    return Create(doc, std::make_unique<Filters::StdFile>(filename), encoder_hints);
}

Image Image::Create(SDFDoc& doc, std::span<const uint8_t> file, const Obj* encoder_hints) {
    return CreateFromFile(doc, file, encoder_hints, nullptr);
}

Image Image::Create(SDFDoc& doc, std::unique_ptr<Filter> file, const Obj* encoder_hints) {
    return Create(doc, std::move(file), encoder_hints, nullptr);
}

Image Image::Create(SDFDoc& doc, std::unique_ptr<Filter> file, const Obj* encoder_hints,
                    std::unique_ptr<Filter> icc_profile) {
    VNX_CHECK(file, "Bad params");
    return CreateFromFile(doc, Filters::ReadAll(*file), encoder_hints, icc_profile.get());
}

Image Image::Create(SDFDoc& doc, const Platform::Bitmap& bitmap, const Obj* encoder_hints) {
    return image_conv::Bitmap2PDF(doc, bitmap, encoder_hints);
}

std::vector<Image> Image::CreateImagesFromMultipageTIFF(SDFDoc& doc, const UString& filename) {
    constexpr size_t header_size = 8;
    Filters::StdFile file(filename);
    VNX_CHECK(file.Size() > header_size, "filter does not contain enough image data");
    if (!Img::TIFFReader::HasSignature({file.Begin(), header_size}))
        return {};

    return Common::TranslateExceptions([&] {
        std::vector<Image> images;
        Img::TIFFReader reader(file);
        do {
            images.push_back(CreateImageFromDecodedImage(doc, Img::TIFFImage(reader), nullptr));
        } while (reader.NextPage());
        return images;
    });
}

}  // namespace vnx::PDF
