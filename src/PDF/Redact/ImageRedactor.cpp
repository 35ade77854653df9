#include "PDF/Redact/ImageRedactor.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "Common/Exception.h"
#include "Common/Fractions.h"
#include "Filters/FilterReader.h"
#include "Filters/JPXDecode.h"
#include "PDF/Color/SpaceQueries.h"
#include "PDF/Image/Image.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Image/SampleConverters.h"
#include "SDF/ObjSet.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Redact {

using Common::Matrix2D;
using SDF::Obj;

namespace {

/// Corners that lie on the border of a pixel don't touch the next one.
constexpr double e_rounding = 1e-6;

constexpr uint8_t e_dark[] = {0}, e_light[] = {255};  // in masks

struct Raster {
    Raster(int width, int height, int components)
        : width(width),
          height(height),
          components(components),
          samples(ImageGeometry(width, height, components, 8).GetDataSize()) {
        VNX_CHECK(width > 0 && height > 0, "Bad image size");
    }
    uint8_t* GetPixel(int x, int y) { return samples.data() + (size_t(y) * width + x) * components; }

    int width, height, components;
    std::vector<uint8_t> samples;
};

struct Span {
    double left, right;
};

void Extend(std::optional<Span>& span, double x) {
    span = span ? Span{std::min(span->left, x), std::max(span->right, x)} : Span{x, x};
}

/// An area in pixels, of which the first row is the lowest.
using Area = std::array<Point, 4>;

/// Where a horizontal line crosses the area.
std::optional<Span> GetCrossing(const Area& area, double y) {
    std::optional<Span> span;
    for (size_t i = 0; i < area.size(); ++i) {
        const Point &a = area[i], &b = area[(i + 1) % area.size()];
        if (std::min(a.y, b.y) > y || std::max(a.y, b.y) < y)
            continue;
        if (a.y == b.y) {
            Extend(span, a.x);
            Extend(span, b.x);
        } else {
            Extend(span, a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
        }
    }
    return span;
}

/// The pixels of a row that the area touches, as the first and the one behind the last.
std::pair<int, int> GetTouchedPixels(const Area& area, int row, int width) {
    const double bottom = row + e_rounding, top = row + 1 - e_rounding;
    std::optional<Span> touched;
    for (const double y : {bottom, top})
        if (const auto crossing = GetCrossing(area, y)) {
            Extend(touched, crossing->left);
            Extend(touched, crossing->right);
        }
    for (const Point& corner : area)
        if (corner.y > bottom && corner.y < top)
            Extend(touched, corner.x);
    if (!touched)
        return {0, 0};
    const double end = width;
    return {static_cast<int>(std::clamp(std::floor(touched->left + e_rounding), 0.0, end)),
            static_cast<int>(std::clamp(std::ceil(touched->right - e_rounding), 0.0, end))};
}

/// Those that lie wholly within it.
std::pair<int, int> GetInnerPixels(const Area& area, int row, int width) {
    const auto low = GetCrossing(area, row + e_rounding), high = GetCrossing(area, row + 1 - e_rounding);
    if (!low || !high)
        return {0, 0};
    const double end = width;
    const double first = std::ceil(std::max(low->left, high->left) - e_rounding);
    const double last = std::floor(std::min(low->right, high->right) + e_rounding);
    return {static_cast<int>(std::clamp(first, 0.0, end)), static_cast<int>(std::clamp(last, 0.0, end))};
}

std::vector<Area> GetAreas(const std::vector<Redactor::Redaction>& redactions, const Matrix2D& to_pixels) {
    std::vector<Area> areas;
    for (const auto& redaction : redactions) {
        const Rect& r = redaction.bbox;
        areas.push_back({to_pixels.Mult({r.x1, r.y1}), to_pixels.Mult({r.x2, r.y1}), to_pixels.Mult({r.x2, r.y2}),
                         to_pixels.Mult({r.x1, r.y2})});
    }
    return areas;
}

/// Gives each pixel that the redactions touch the colour `fill`.
void Paint(Raster& raster, const Matrix2D& to_page, const PageRedactions& redactions, std::span<const uint8_t> fill) {
    const Matrix2D to_pixels = Matrix2D(raster.width, 0, 0, raster.height, 0, 0) * to_page.Inverse();
    const std::vector<Area> removed = GetAreas(redactions.positive, to_pixels);
    const std::vector<Area> kept = GetAreas(redactions.negative, to_pixels);
    std::vector<char> is_removed(raster.width);
    const auto mark = [&](std::pair<int, int> pixels, char value) {
        for (int x = pixels.first; x < pixels.second; ++x)
            is_removed[x] = value;
    };
    for (int row = 0; row < raster.height; ++row) {
        std::ranges::fill(is_removed, !kept.empty());
        for (const Area& area : kept)
            mark(GetInnerPixels(area, row, raster.width), false);
        for (const Area& area : removed)
            mark(GetTouchedPixels(area, row, raster.width), true);
        for (int x = 0; x < raster.width; ++x)
            if (is_removed[x])
                std::ranges::copy(fill, raster.GetPixel(x, raster.height - 1 - row));
    }
}

/// Where the data ends early, the rest has the colour `missing`.
Raster Read(const ImageBase& image, PixelLayout layout, std::span<const uint8_t> missing, bool with_color_key = false) {
    ImageSamples samples = ImageSamples::Of(image);
    if (!with_color_key)
        samples.color_key = nullptr;
    SampleConverter converter(layout, std::move(samples), /*clear_masked=*/false);
    Raster raster(image.GetImageWidth(), image.GetImageHeight(), converter.GetPixelBytes());
    std::ranges::fill(raster.samples, 255);
    for (size_t i = 0; i < raster.samples.size(); i += raster.components)
        std::ranges::copy(missing, &raster.samples[i]);
    for (int y = 0; y < raster.height; ++y)
        if (converter.ReadRow(raster.GetPixel(0, y)) < static_cast<size_t>(raster.width))
            break;
    return raster;
}

/// One bit for each sample: set from the middle of the range on.
std::vector<uint8_t> Pack(const Raster& raster) {
    const size_t row_length = (size_t(raster.width) + 7) / 8;
    std::vector<uint8_t> bits(row_length * raster.height);
    for (int y = 0; y < raster.height; ++y)
        for (int x = 0; x < raster.width; ++x)
            if (raster.samples[size_t(y) * raster.width + x] >= 127)
                bits[y * row_length + x / 8] |= 0x80 >> x % 8;
    return bits;
}

/// Takes the last component off, and gives it back as a raster of its own.
Raster SplitOffAlpha(Raster& raster) {
    Raster alpha(raster.width, raster.height, 1), colors(raster.width, raster.height, raster.components - 1);
    const size_t pixel_count = alpha.samples.size();
    for (size_t i = 0; i < pixel_count; ++i) {
        const uint8_t* pixel = raster.samples.data() + i * raster.components;
        std::copy_n(pixel, colors.components, colors.samples.data() + i * colors.components);
        alpha.samples[i] = pixel[colors.components];
    }
    raster = std::move(colors);
    return alpha;
}

/// That of the samples, which pages may show in default colours of their own.
ColorSpace GetColorSpace(const ImageBase& image) {
    SDF::Obj* const object = image.GetImageXObject();
    return object ? Image(object).GetImageColorSpace() : image.GetImageColorSpace();
}

/// No ink, or all light.
std::vector<uint8_t> MakeWhite(const ColorSpace& space) {
    const int components = space.GetComponentNum();
    const bool is_ink = components == 4 || HasColorants(space);
    std::vector<uint8_t> white(components, is_ink ? 0 : 255);
    if (space.GetType() == ColorSpace::e_lab) {
        std::vector<double> low, range;
        space.InitComponentRanges(low, range);
        for (int i = 1; i < components; ++i)
            white[i] = ToByte(-low[i] / range[i]);
    }
    return white;
}

/// Photographs stay JPEG files; all else keeps every sample.
const Obj* ChooseEncoder(const ImageBase& image, SDF::ObjSet& hints) {
    const Obj* xobject = image.GetImageXObject();
    if (xobject && Image(image.GetImageXObject()).GetCompressionType() == e_comp_dct)
        return nullptr;
    Obj* encoder = hints.CreateArray();
    encoder->PushBackName("Flate");
    return encoder;
}

Obj* CreateStencil(SDF::SDFDoc& doc, const Raster& raster) {
    SDF::ObjSet hints;
    Obj* encoder = hints.CreateArray();
    encoder->PushBackName("Flate");
    return Image::CreateImageMask(doc, Pack(raster), raster.width, raster.height, encoder).GetSDFObj();
}

/// The opacity that JPEG 2000 data brings along; none where it doesn't count.
std::optional<Raster> ReadCodedOpacity(const ImageBase& image) {
    const Obj* xobject = image.GetImageXObject();
    if (!xobject || xobject->FindInt("SMaskInData") == 0 ||
        Image(image.GetImageXObject()).GetCompressionType() != e_comp_jpx)
        return {};
    constexpr int e_channels = 4;
    Filters::JPXDecode decoder(xobject->GetDecodedStream(/*stop_before_last=*/true), 3, /*alpha=*/true);
    const std::vector<uint8_t> pixels = Filters::ReadAll(decoder);
    Raster opacity(image.GetImageWidth(), image.GetImageHeight(), 1);
    VNX_CHECK(pixels.size() == opacity.samples.size() * e_channels, "Bad image size");
    for (size_t i = 0; i < opacity.samples.size(); ++i)
        opacity.samples[i] = pixels[i * e_channels + e_channels - 1];
    return opacity;
}

/// The masks paint nothing where something was removed.
void PutMasks(SDF::SDFDoc& doc, const ImageBase& image, const Matrix2D& to_page, const PageRedactions& redactions,
              Obj& redacted) {
    const auto put_soft_mask = [&](Raster raster) {
        SDF::ObjSet hints;
        Obj* encoder = hints.CreateArray();
        encoder->PushBackName("Flate");
        Paint(raster, to_page, redactions, e_dark);
        return redacted.Put(
            "SMask", Image::CreateSoftMask(doc, raster.samples, raster.width, raster.height, 8, encoder).GetSDFObj());
    };
    if (Obj* soft_mask = image.GetSoftMask(); soft_mask && soft_mask->IsStream()) {
        Obj* mask = put_soft_mask(Read(Image(soft_mask), PixelLayout::e_gray, e_light));
        if (const Obj* matte = soft_mask->FindObj("Matte"))
            mask->Put("Matte", matte);
    } else if (std::optional<Raster> opacity = ReadCodedOpacity(image)) {
        Obj* mask = put_soft_mask(std::move(*opacity));
        constexpr int e_premultiplied = 2;  // on black
        if (image.GetImageXObject()->FindInt("SMaskInData") == e_premultiplied)
            for (int i = 0; i < Image(&redacted).GetComponentNum(); ++i)
                mask->FindOrPutArray("Matte")->PushBackNumber(0);
    } else if (Obj* mask = image.GetMask(); mask && mask->IsStream()) {
        Raster raster = Read(Image(mask), PixelLayout::e_gray, e_dark);
        Paint(raster, to_page, redactions, e_light);
        redacted.Put("Mask", CreateStencil(doc, raster));
    }
}

}  // namespace

Obj* RedactImage(SDF::SDFDoc& doc, const ImageBase& image, const Matrix2D& to_page, const PageRedactions& redactions) {
    const bool is_stencil = image.IsImageMask();
    const bool has_color_key = !is_stencil && !image.GetSoftMask() && image.GetMask() && image.GetMask()->IsArray();
    const ColorSpace own_space = GetColorSpace(image), space = ResolveIndexed(own_space);
    const bool has_palette = own_space.GetType() == ColorSpace::e_indexed;
    const bool is_bilevel = space.GetComponentNum() == 1 && image.GetBitsPerComponent() == 1 && !has_palette;
    const std::vector<uint8_t> white = MakeWhite(space);

    // In its own colours, or in those of its palette.
    Raster raster = Read(image, PixelLayout::e_device_n, white, has_color_key);
    std::optional<Raster> alpha;
    if (has_color_key)
        alpha = SplitOffAlpha(raster);
    Paint(raster, to_page, redactions, white);

    Obj* redacted = nullptr;
    if (is_stencil) {
        redacted = CreateStencil(doc, raster);
    } else {
        SDF::ObjSet hints;
        const Obj* encoder = ChooseEncoder(image, hints);
        const std::vector<uint8_t> bits = is_bilevel ? Pack(raster) : std::vector<uint8_t>();
        redacted = Image::Create(doc, is_bilevel ? bits : raster.samples, raster.width, raster.height,
                                 is_bilevel ? 1 : 8, space, encoder)
                       .GetSDFObj();
        PutMasks(doc, image, to_page, redactions, *redacted);
        if (alpha) {  // a stencil hides where it is set
            for (uint8_t& value : alpha->samples)
                value = 255 - value;
            redacted->Put("Mask", CreateStencil(doc, *alpha));
        }
    }

    const Obj* old = image.GetImageXObject();
    if (!old)
        return redacted;
    for (const char* key : {"Intent", "Interpolate", "OC", "StructParent"})
        if (const Obj* value = old->FindObj(key))
            redacted->Put(key, value);
    const uint32_t number = old->GetObjNum();
    doc.Swap(number, redacted->GetObjNum());
    return doc.GetObj(number);
}

}  // namespace vnx::PDF::Redact
