#include "PDF/Optimize/ImageReduction.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <future>

#include "Common/ImageResample.h"
#include "Common/Numeric.h"
#include "Common/PackedSamples.h"
#include "Filters/FilterReader.h"
#include "Filters/ReducibleImage.h"
#include "Filters/RowSize.h"
#include "PDF/Image/InkImage.h"
#include "PDF/Image/SampleConverters.h"
#include "PDF/Utility/Threads.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/ObjSet.h"
#include "SDF/Save/JBIG2Queue.h"

namespace vnx::PDF::Optimize {
namespace {

using SDF::Obj;

/// What is to become of an image.
struct Plan {
    bool is_mono = false;       ///< one bit per pixel
    bool becomes_gray = false;  ///< from one bit to eight, so that small lettering stays legible
    double scale = 1;
    bool is_scaled = false;
    bool is_recoded = false;
    bool is_kept_anyway = false;  ///< even when it grows
    const Obj* hints = nullptr;

    SDF::ObjSet objects;  ///< holds the hints
};

bool IsGraySpace(const ColorSpace& space) {
    return space.GetType() == ColorSpace::e_device_gray || space.GetType() == ColorSpace::e_cal_gray;
}

bool IsGray(const ColorSpace& space) {
    return IsGraySpace(space) || (space.GetType() == ColorSpace::e_indexed && IsGraySpace(space.GetBaseColorSpace()));
}

const Obj* MakeHints(SDF::ObjSet& objects, std::string_view method, int quality = -1) {
    if (method == "RAW")
        return objects.CreateName(method);
    Obj* const hints = objects.CreateArray();
    hints->PushBackName(method);
    if (quality >= 0) {
        hints->PushBackName("Quality");
        hints->PushBackNumber(quality);
    }
    return hints;
}

/// Returns whether the method differs from that of the old image.
bool ChooseMonoMethod(Plan& plan, const MonoImageSettings& settings, ImageCompression old) {
    static constexpr const char* methods[] = {"JBIG2", "Flate", "RAW"};
    plan.hints = MakeHints(plan.objects, methods[settings.m_compression_mode]);
    const bool is_same = (settings.m_compression_mode == MonoImageSettings::e_jbig2 && old == e_comp_jbig2) ||
                         (settings.m_compression_mode == MonoImageSettings::e_flate && old == e_comp_flate);
    return !is_same;
}

bool ChooseMethod(Plan& plan, const ImageSettings& settings, ImageCompression old, bool is_forced) {
    const ImageSettings::CompressionMode current = old == e_comp_dct   ? ImageSettings::e_jpeg
                                                   : old == e_comp_jpx ? ImageSettings::e_jpeg2000
                                                   : old == e_comp_flate || plan.becomes_gray ? ImageSettings::e_flate
                                                                                              : ImageSettings::e_none;
    const auto mode = settings.m_compression_mode == ImageSettings::e_retain ? current : settings.m_compression_mode;
    switch (mode) {
        case ImageSettings::e_jpeg:
            plan.hints = MakeHints(plan.objects, "JPEG", std::clamp(settings.m_quality, 0, 10) * 10);
            break;
        case ImageSettings::e_jpeg2000:
            plan.hints = MakeHints(plan.objects, "JP2");
            break;
        case ImageSettings::e_none:
            plan.hints = MakeHints(plan.objects, "RAW");
            break;
        default:
            plan.hints = MakeHints(plan.objects, "Flate");
    }
    return mode != current || (mode == ImageSettings::e_jpeg && is_forced);
}

/// What settings for one bit and for more have in common.
template <class Settings>
double PlanSize(Plan& plan, const Settings& settings, double pixels, double dpi) {
    const auto max_pixels = static_cast<double>(settings.m_max_pixels);
    const double max_dpi = std::sqrt(max_pixels / pixels) * dpi;
    const double target = std::min(settings.m_resample_dpi, max_dpi);
    plan.is_scaled = settings.m_downsample_mode == ImageSettings::e_default && target > 0 && target < dpi &&
                     dpi > std::min(settings.m_max_dpi, max_dpi);
    plan.scale = target / dpi;
    plan.is_kept_anyway = pixels > max_pixels || settings.m_force_changes;
    return max_dpi;
}

void MakePlan(Plan& plan, const Image& image, double size, const OptimizerSettings& settings) {
    const double width = image.GetImageWidth(), height = image.GetImageHeight();
    const double dpi = (width + height) / 2 / size * 72;
    const ColorSpace space = image.GetImageColorSpace();
    plan.is_mono = image.GetBitsPerComponent() == 1 && image.GetComponentNum() == 1;

    const ImageSettings& color_settings =
        !plan.is_mono && IsGray(space) ? settings.m_grayscale_image_settings : settings.m_color_image_settings;
    const ImageCompression old = image.GetCompressionType();
    bool is_forced = false;
    if (plan.is_mono) {
        const MonoImageSettings& mono = settings.m_mono_image_settings;
        const double max_dpi = PlanSize(plan, mono, width * height, dpi);
        const ColorSpace::Type type = space.GetType();
        plan.becomes_gray = plan.is_scaled && !image.IsImageMask() && type != ColorSpace::e_separation &&
                            type != ColorSpace::e_device_n && type != ColorSpace::e_indexed &&
                            max_dpi < 0.9 * std::min(dpi, mono.m_resample_dpi);
        is_forced = mono.m_force_recompression;
    } else {
        PlanSize(plan, color_settings, width * height, dpi);
        is_forced =
            color_settings.m_force_recompression && color_settings.m_compression_mode != ImageSettings::e_retain;
    }
    const bool has_new_method = plan.is_mono && !plan.becomes_gray
                                    ? ChooseMonoMethod(plan, settings.m_mono_image_settings, old)
                                    : ChooseMethod(plan, color_settings, old, is_forced);
    plan.is_recoded = is_forced && has_new_method;
}

/// Some images can't be understood without what would get lost or no longer fit.
bool MayChange(const Image& image) {
    const Obj& dict = *image.GetSDFObj();
    const Obj* const soft_mask = dict.FindStream("SMask");
    const bool is_premultiplied = dict.FindObj("Matte") || (soft_mask && soft_mask->FindObj("Matte"));
    return image.GetImageWidth() > 0 && image.GetImageHeight() > 0 && dict.FindInt("SMaskInData") == 0 &&
           !is_premultiplied && !dict.FindArray("Mask") && !dict.FindObj("F");
}

struct Raster {
    std::vector<uint8_t> data;
    uint32_t width, height, components, bpc;
    ColorSpace color_space;
    bool is_converted = false;

    size_t GetRowSize() const { return Common::PackedSize(Common::CheckedProduct(width, components), bpc); }
};

/// Lets the codec deliver a smaller picture, where it can: that saves most of the time and memory.
void ReduceWhileDecoding(Filters::Filter& data, Raster& raster, Plan& plan) {
    constexpr double e_slack = 0.08;  // up to a twentieth less than asked for is worth it
    auto* const codec = dynamic_cast<Filters::ReducibleImage*>(&data);
    const int levels = plan.is_scaled && plan.scale > 0 ? static_cast<int>(e_slack - std::log2(plan.scale)) : 0;
    if (!codec || levels < 1)
        return;
    const int done = codec->Reduce(static_cast<int>(raster.width), static_cast<int>(raster.height), levels);
    for (int i = 0; i < done; ++i) {
        raster.width = (raster.width + 1) / 2;
        raster.height = (raster.height + 1) / 2;
        plan.scale *= 2;
    }
}

/// The samples, or for palettes their colours: between two indices there is nothing.
Raster ReadRaster(const Image& image, Plan& plan) {
    Raster raster{{},
                  static_cast<uint32_t>(image.GetImageWidth()),
                  static_cast<uint32_t>(image.GetImageHeight()),
                  static_cast<uint32_t>(image.GetComponentNum()),
                  static_cast<uint32_t>(image.GetBitsPerComponent()),
                  image.GetImageColorSpace()};
    const bool has_palette = raster.color_space.GetType() == ColorSpace::e_indexed && raster.bpc > 1;
    raster.is_converted = plan.is_scaled && (has_palette || plan.becomes_gray);
    if (!raster.is_converted) {
        const std::unique_ptr<Filters::Filter> data = image.GetImageData();
        ReduceWhileDecoding(*data, raster, plan);
        Filters::ImageSize(raster.GetRowSize(), raster.height);  // too large a picture is refused before it is read
        raster.data = Filters::ReadAll(*data);
        return raster;
    }
    if (has_palette)
        raster.color_space = raster.color_space.GetBaseColorSpace();
    raster.components = raster.color_space.GetComponentNum();
    raster.bpc = 8;
    Image2DeviceN pixels(image);
    raster.data = Filters::ReadAll(pixels);
    return raster;
}

/// The samples of the soft mask, if it has one for each pixel.
std::vector<uint8_t> ReadMask(const Image& image, const Raster& colors) {
    const Image mask(image.GetSDFObj()->FindStream("SMask"));
    if (colors.bpc != 8 || !mask.IsValid() || mask.GetBitsPerComponent() != 8 || mask.GetDecodeArray() ||
        mask.GetImageWidth() != static_cast<int>(colors.width) ||
        mask.GetImageHeight() != static_cast<int>(colors.height))
        return {};
    std::vector<uint8_t> samples = Filters::ReadAll(*mask.GetImageData());
    return samples.size() == size_t{colors.width} * colors.height ? samples : std::vector<uint8_t>();
}

/// Where the mask hides everything, most pictures are black. That must not mix with the colours beside it, or they get
/// a dark rim. So these spread as far as scaled pixels mix.
void SpreadVisibleColors(Raster& colors, const std::vector<uint8_t>& mask, double scale) {
    const auto reach = static_cast<uint8_t>(std::min(255.0, 2 / scale + 2));
    std::vector<uint8_t> distances(mask.size());  // from what can be seen
    std::ranges::transform(mask, distances.begin(), [&](uint8_t opacity) { return opacity == 0 ? reach : 0; });
    const auto spread = [&, size = colors.components](size_t from, size_t to) {
        if (distances[from] + 1 < distances[to]) {
            distances[to] = distances[from] + 1;
            std::copy_n(&colors.data[from * size], size, &colors.data[to * size]);
        }
    };
    const size_t width = colors.width, count = mask.size();
    for (size_t row = 0; row < count; row += width)
        for (size_t i = row; i < row + width; ++i) {
            if (i > row)
                spread(i - 1, i);
            if (row > 0)
                spread(i - width, i);
        }
    for (size_t end = count; end > 0; end -= width)
        for (size_t i = end; i-- > end - width;) {
            if (i + 1 < end)
                spread(i + 1, i);
            if (end < count)
                spread(i + width, i);
        }
}

void CopyOtherEntries(const Obj& from, Obj& to, bool with_decode) {
    static constexpr std::string_view own[] = {"Type",        "Subtype",   "Width",  "Height",      "BitsPerComponent",
                                               "ColorSpace",  "ImageMask", "Length", "Filter",      "DecodeParms",
                                               "SMaskInData", "FFilter",   "DL",     "FDecodeParms"};
    for (const auto [key, value] : from.Entries())
        if (std::ranges::find(own, key->GetNameView()) == std::end(own) && (with_decode || !key->IsName("Decode")))
            to.Put(key->GetNameView(), value);
}

void Exchange(Obj& image, Obj& result, bool is_kept_anyway) {
    SDF::DocImpl& doc = image.GetDoc()->GetImpl();
    SDF::JBIG2Queue& queue = SDF::JBIG2Queue::Of(doc);
    const auto queued = std::ranges::find(queue.images, &result);
    const bool is_queued = queued != queue.images.end();
    if (!is_queued && !is_kept_anyway && result.GetRawStreamLength() >= image.GetRawStreamLength())
        return doc.FreeObj(&result);

    doc.Swap(image.GetObjNum(), result.GetObjNum());
    if (is_queued)
        *queued = &image;
    // Only the save knows how small JBIG2 data gets, so that the old image waits for it.
    if (is_queued && !is_kept_anyway)
        queue.alternatives[&image] = &result;
    else
        doc.FreeObj(&result);
}

/// What an image becomes, in a document of its own: so several threads can work on images of one document, which only
/// changes when they are done.
struct Reduction {
    SDF::SDFDoc doc;
    Image result;
    ColorSpace color_space;  ///< of the image's document
    bool is_converted = false;
    bool is_kept_anyway = false;
};

/// Null when the image stays as it is.
std::unique_ptr<Reduction> Reduce(Obj& stream, double size, const OptimizerSettings& settings) {
    const InkImage image(&stream);
    if (!image.IsValid() || !(size > 0) || !std::isfinite(size) || !MayChange(image))
        return nullptr;
    Plan plan;
    MakePlan(plan, image, size, settings);
    if (!plan.is_scaled && !plan.is_recoded)
        return nullptr;

    Raster raster = ReadRaster(image, plan);
    if (raster.data.size() < Common::CheckedProduct(raster.GetRowSize(), raster.height))
        return nullptr;  // half an image: the file may still hold more of it than we can read
    if (plan.is_scaled && plan.scale < 0.999) {
        SpreadVisibleColors(raster, ReadMask(image, raster), plan.scale);
        std::vector<uint8_t> scaled;
        Common::ImageResample(raster.data.data(), raster.width, raster.height, raster.GetRowSize(), raster.components,
                              raster.bpc, plan.scale, scaled);
        raster.data = std::move(scaled);
    }

    auto reduction = std::make_unique<Reduction>();
    const auto width = static_cast<int>(raster.width), height = static_cast<int>(raster.height);
    reduction->is_converted = raster.is_converted;
    reduction->is_kept_anyway = plan.is_kept_anyway;
    if (image.IsImageMask()) {
        reduction->result = Image::CreateImageMask(reduction->doc, raster.data, width, height, plan.hints);
    } else {
        reduction->result = Image::Create(reduction->doc, raster.data, width, height, static_cast<int>(raster.bpc),
                                          raster.color_space, plan.hints);
        reduction->result.GetSDFObj()->Erase("ColorSpace");  // a copy of the one below
        reduction->color_space = raster.color_space;
    }
    return reduction;
}

void Store(Obj& stream, Reduction& reduction) {
    SDF::SDFDoc& doc = *stream.GetDoc();
    Obj& result = *doc.ImportObj(reduction.result.GetSDFObj(), true);
    if (const SDF::JBIG2Queue& own = SDF::JBIG2Queue::Of(reduction.doc.GetImpl()); !own.images.empty()) {
        SDF::JBIG2Queue& queue = SDF::JBIG2Queue::Of(doc.GetImpl());
        queue.images.push_back(&result);
        queue.threshold = own.threshold;
        queue.batch_size = own.batch_size;
    }
    if (const Obj* const space = SDF::Identity(reduction.color_space.GetSDFObj()))
        result.Put("ColorSpace", space);
    CopyOtherEntries(stream, result, !reduction.is_converted);
    Exchange(stream, result, reduction.is_kept_anyway);
}

/// Several of these at once would take too much memory.
bool IsHuge(const Obj& image) {
    constexpr double e_most_pixels = 50e6;
    return image.IsStream() && image.FindNumber("Width", 0) * image.FindNumber("Height", 0) > e_most_pixels;
}

}  // namespace

void ReduceImages(std::vector<ImageToReduce> all, const OptimizerSettings& settings) {
    constexpr size_t e_batch_size = 32;  // each holds a temporary file open
    // Colours go by the mask as it was.
    std::ranges::stable_partition(all, [](const ImageToReduce& shown) { return shown.image->FindObj("SMask"); });
    for (std::span images = all; !images.empty(); images = images.subspan(std::min(e_batch_size, images.size()))) {
        const auto batch = images.first(std::min(e_batch_size, images.size()));
        std::vector<std::future<std::unique_ptr<Reduction>>> reductions(batch.size());
        std::atomic<size_t> next = 0;
        const auto reduce = [&](size_t i) {
            std::packaged_task task([&] { return Reduce(*batch[i].image, batch[i].size, settings); });
            reductions[i] = task.get_future();
            task();
        };
        RunOnThreads(static_cast<int>(std::min<size_t>(PlanThreads(0), batch.size())), [&] {
            for (size_t i; (i = next++) < batch.size();)
                if (!IsHuge(*batch[i].image))
                    reduce(i);
        });
        for (size_t i = 0; i < batch.size(); ++i)
            SDF::SurviveDamage(*batch[i].image, [&] {
                if (!reductions[i].valid())
                    reduce(i);
                if (const std::unique_ptr<Reduction> reduction = reductions[i].get())  // throws what stopped the work
                    Store(*batch[i].image, *reduction);
            });
    }
}

}  // namespace vnx::PDF::Optimize
