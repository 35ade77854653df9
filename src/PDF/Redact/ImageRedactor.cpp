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
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Image/InkImage.h"
#include "PDF/Image/SampleConverters.h"
#include "SDF/ObjSet.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Redact {

using Common::Matrix2D;
using SDF::Obj;

namespace {

/// Corners that lie on the border of a pixel don't touch the next one.
constexpr double e_rounding = 1e-6;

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

std::vector<Area> GetAreas(std::span<const CommonRect> rects, const Matrix2D& to_pixels) {
    std::vector<Area> areas;
    for (const CommonRect& r : rects)
        areas.push_back({to_pixels.Mult({r.x1, r.y1}), to_pixels.Mult({r.x2, r.y1}), to_pixels.Mult({r.x2, r.y2}),
                         to_pixels.Mult({r.x1, r.y2})});
    return areas;
}

/// Tells which pixels of an image the redactions touch.
class PixelMarks {
public:
    PixelMarks(int width, int height, const Matrix2D& to_page, const Areas& areas) : m_width(width), m_height(height) {
        const Matrix2D to_pixels = Matrix2D(width, 0, 0, height, 0, 0) * to_page.Inverse();
        m_removed = GetAreas(areas.removed, to_pixels);
        m_kept = GetAreas(areas.kept, to_pixels);
        m_removes_rest = areas.removes_rest;
    }

    /// Calls `paint` for the pixels from one to the one before another, as often as it takes.
    template <class PaintPixels>
    void ForEachIn(int row_from_top, PaintPixels paint) const {
        const int row = m_height - 1 - row_from_top;
        if (m_removes_rest) {
            std::vector<std::pair<int, int>> kept;
            for (const Area& area : m_kept)
                kept.push_back(GetInnerPixels(area, row, m_width));
            std::ranges::sort(kept);
            int next = 0;
            for (const auto& [first, end] : kept) {
                if (next < first)
                    paint(next, first);
                next = std::max(next, end);
            }
            if (next < m_width)
                paint(next, m_width);
        }
        for (const Area& area : m_removed)
            if (const auto [first, end] = GetTouchedPixels(area, row, m_width); first < end)
                paint(first, end);
    }

private:
    int m_width, m_height;
    std::vector<Area> m_removed, m_kept;
    bool m_removes_rest;
};

/// Reads the next row of pixels. Gives their number, which is less than the width where the data ends early.
using RowReader = std::function<size_t(uint8_t* row)>;

/// Which part of each pixel becomes a sample, and how.
struct SampleChoice {
    int first, count;
    bool is_inverted = false;
    bool is_bit = false;  ///< set from the middle of the range on
};

/// The samples of an image without what the redactions touch. It holds one row at a time: a scan may be larger than the
/// memory.
class RedactedRows : public Filters::BufFilter {
public:
    /// `fill` is the pixel in place of those that are removed, and `missing` that of those that the data lacks.
    RedactedRows(RowReader read_row, int width, int height, std::span<const uint8_t> fill,
                 std::span<const uint8_t> missing, SampleChoice choice, const PixelMarks& marks)
        : BufFilter(nullptr, choice.is_bit ? (size_t(width) + 7) / 8 : size_t(width) * choice.count, true),
          m_read_row(std::move(read_row)),
          m_width(width),
          m_height(height),
          m_fill(fill.begin(), fill.end()),
          m_missing(missing.begin(), missing.end()),
          m_choice(choice),
          m_marks(marks),
          m_row(size_t(width) * fill.size()) {}

    const char* GetName() const override { return "RedactedRows"; }

protected:
    size_t Process() override {
        if (m_next_row == m_height)
            return 0;
        const size_t count = m_has_ended ? 0 : m_read_row(m_row.data());
        m_has_ended = count < size_t(m_width);
        Paint(static_cast<int>(count), m_width, m_missing);
        m_marks.ForEachIn(m_next_row++, [this](int first, int end) { Paint(first, end, m_fill); });
        if (m_choice.is_bit)
            Pack();
        else
            Choose();
        return Buffer().size();
    }

private:
    void Paint(int first, int end, const std::vector<uint8_t>& pixel) {
        for (int x = first; x < end; ++x)
            std::ranges::copy(pixel, &m_row[x * pixel.size()]);
    }

    void Choose() const {
        const uint8_t* sample = m_row.data() + m_choice.first;
        for (auto out = Buffer().begin(); out != Buffer().end(); out += m_choice.count, sample += m_fill.size())
            std::copy_n(sample, m_choice.count, out);
    }

    void Pack() const {
        std::ranges::fill(Buffer(), 0);
        const uint8_t* sample = m_row.data() + m_choice.first;
        for (int x = 0; x < m_width; ++x, sample += m_fill.size())
            if ((*sample >= 127) != m_choice.is_inverted)
                Buffer()[x / 8] |= 0x80 >> x % 8;
    }

    const RowReader m_read_row;
    const int m_width, m_height;
    const std::vector<uint8_t> m_fill, m_missing;
    const SampleChoice m_choice;
    const PixelMarks& m_marks;
    std::vector<uint8_t> m_row;
    int m_next_row = 0;
    bool m_has_ended = false;
};

/// That of the samples, which pages may show in default colours of their own.
ColorSpace GetColorSpace(const ImageBase& image) {
    SDF::Obj* const object = image.GetImageXObject();
    return object ? InkImage(object).GetImageColorSpace() : image.GetImageColorSpace();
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

/// Keeps every sample.
const Obj* UseFlate(SDF::ObjSet& hints) {
    Obj* encoder = hints.CreateArray();
    encoder->PushBackName("Flate");
    return encoder;
}

/// Photographs stay JPEG files.
const Obj* ChooseEncoder(const ImageBase& image, SDF::ObjSet& hints) {
    const bool is_jpeg = image.GetImageXObject() && Image(image.GetImageXObject()).GetCompressionType() == e_comp_dct;
    return is_jpeg ? nullptr : UseFlate(hints);
}

RowReader ReadRowsOf(const ImageBase& image, PixelLayout layout, bool with_color_key = false) {
    ImageSamples samples = ImageSamples::Of(image);
    if (!with_color_key)
        samples.color_key = nullptr;
    const auto converter = std::make_shared<SampleConverter>(layout, std::move(samples), /*clear_masked=*/false);
    return [converter](uint8_t* row) { return converter->ReadRow(row); };
}

/// The opacity that JPEG 2000 data brings along, behind three colours; none where it doesn't count.
RowReader ReadCodedOpacity(const ImageBase& image) {
    const Obj* xobject = image.GetImageXObject();
    if (!xobject || xobject->FindInt("SMaskInData") == 0 ||
        Image(image.GetImageXObject()).GetCompressionType() != e_comp_jpx)
        return {};
    constexpr size_t e_channels = 4;
    const size_t width = image.GetImageWidth();
    Filters::JPXDecode decoder(xobject->GetDecodedStream(/*stop_before_last=*/true), 3, /*alpha=*/true);
    const auto pixels = std::make_shared<const std::vector<uint8_t>>(Filters::ReadAll(decoder));
    VNX_CHECK(pixels->size() == e_channels * width * image.GetImageHeight(), "Bad image size");
    return [pixels, width, next = size_t{0}](uint8_t* row) mutable {
        for (size_t x = 0; x < width; ++x)
            row[x] = (*pixels)[e_channels * next++ + e_channels - 1];
        return width;
    };
}

/// Makes new images out of the rows of old ones.
class ImageCutter {
public:
    ImageCutter(SDF::SDFDoc& doc, const Matrix2D& to_page, const Areas& areas)
        : m_doc(doc), m_to_page(to_page), m_areas(areas) {}

    struct Source {
        const ImageBase& image;  ///< for its size
        RowReader read_row;
        std::vector<uint8_t> fill, missing;  ///< pixels: see `RedactedRows`
    };

    Obj* MakeImage(Source source, SampleChoice choice, const ColorSpace& space, const Obj* encoder) const {
        return Make(std::move(source), choice, [&](Filters::FilterReader& rows, int width, int height) {
            return Image::Create(m_doc, rows, width, height, choice.is_bit ? 1 : 8, space, encoder);
        });
    }
    Obj* MakeStencil(Source source, SampleChoice choice) const {
        choice.is_bit = true;
        return Make(std::move(source), choice, [&](Filters::FilterReader& rows, int width, int height) {
            SDF::ObjSet hints;
            return Image::CreateImageMask(m_doc, rows, width, height, UseFlate(hints));
        });
    }
    Obj* MakeSoftMask(Source source, SampleChoice choice) const {
        return Make(std::move(source), choice, [&](Filters::FilterReader& rows, int width, int height) {
            SDF::ObjSet hints;
            return Image::CreateSoftMask(m_doc, rows, width, height, 8, UseFlate(hints));
        });
    }

private:
    template <class Create>
    Obj* Make(Source source, SampleChoice choice, Create create) const {
        const int width = source.image.GetImageWidth(), height = source.image.GetImageHeight();
        VNX_CHECK(width > 0 && height > 0, "Bad image size");
        const PixelMarks marks(width, height, m_to_page, m_areas);
        RedactedRows rows(std::move(source.read_row), width, height, source.fill, source.missing, choice, marks);
        Filters::FilterReader reader(rows);
        return create(reader, width, height).GetSDFObj();
    }

    SDF::SDFDoc& m_doc;
    const Matrix2D& m_to_page;
    const Areas& m_areas;
};

/// The masks paint nothing where something was removed.
void PutMasks(const ImageCutter& cutter, const ImageBase& image, Obj& redacted) {
    constexpr uint8_t e_dark = 0, e_light = 255;
    constexpr SampleChoice gray{0, 1};
    if (Obj* soft_mask = image.GetSoftMask(); soft_mask && soft_mask->IsStream()) {
        const Image old_mask(soft_mask);
        Obj* mask = redacted.Put(
            "SMask",
            cutter.MakeSoftMask({old_mask, ReadRowsOf(old_mask, PixelLayout::e_gray), {e_dark}, {e_light}}, gray));
        if (const Obj* matte = soft_mask->FindObj("Matte"))
            mask->Put("Matte", matte);
    } else if (RowReader read_row = ReadCodedOpacity(image)) {
        Obj* mask = redacted.Put("SMask", cutter.MakeSoftMask({image, read_row, {e_dark}, {e_light}}, gray));
        constexpr int e_premultiplied = 2;  // on black
        if (image.GetImageXObject()->FindInt("SMaskInData") == e_premultiplied)
            for (int i = 0; i < Image(&redacted).GetComponentNum(); ++i)
                mask->FindOrPutArray("Matte")->PushBackNumber(0);
    } else if (Obj* mask = image.GetMask(); mask && mask->IsStream()) {
        const Image old_mask(mask);
        redacted.Put("Mask", cutter.MakeStencil(
                                 {old_mask, ReadRowsOf(old_mask, PixelLayout::e_gray), {e_light}, {e_dark}}, gray));
    }
}

}  // namespace

Obj* RedactImage(SDF::SDFDoc& doc, const ImageBase& shown_image, const Matrix2D& to_page, const Areas& areas) {
    const InkImage inks(shown_image.GetImageXObject());
    const ImageBase& image = inks.HasInks() ? static_cast<const ImageBase&>(inks) : shown_image;
    const bool is_stencil = image.IsImageMask();
    const bool has_color_key = !is_stencil && !image.GetSoftMask() && image.GetMask() && image.GetMask()->IsArray();
    const ColorSpace own_space = GetColorSpace(image), space = ResolveIndexed(own_space);
    const bool has_palette = own_space.GetType() == ColorSpace::e_indexed;
    const bool is_bilevel = space.GetComponentNum() == 1 && image.GetBitsPerComponent() == 1 && !has_palette;

    // In its own colours, or in those of its palette.
    const int components = space.GetComponentNum();
    std::vector<uint8_t> fill = MakeWhite(space), missing = fill;
    if (has_color_key) {
        fill.push_back(0);  // hidden, so that the key doesn't tell what was there
        missing.push_back(255);
    }
    const auto open = [&] {
        return ImageCutter::Source{image, ReadRowsOf(image, PixelLayout::e_device_n, has_color_key), fill, missing};
    };
    const ImageCutter cutter(doc, to_page, areas);
    Obj* redacted = nullptr;
    if (is_stencil) {
        redacted = cutter.MakeStencil(open(), {0, 1});
    } else {
        SDF::ObjSet hints;
        redacted = cutter.MakeImage(open(), {.first = 0, .count = components, .is_bit = is_bilevel}, space,
                                    ChooseEncoder(image, hints));
        PutMasks(cutter, image, *redacted);
        if (has_color_key)  // a stencil hides where it is set
            redacted->Put("Mask", cutter.MakeStencil(open(), {.first = components, .count = 1, .is_inverted = true}));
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
