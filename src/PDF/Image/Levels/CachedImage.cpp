#include "PDF/Image/Levels/CachedImage.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "Common/Exception.h"
#include "Common/PackedSamples.h"
#include "Common/PlaneGeometry.h"
#include "PDF/Color/SpaceQueries.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Image/Levels/ImagePipeline.h"
#include "PDF/Image/Palette.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

constexpr int e_ramp_size = 256;

/// Even steps from the first of two pixels to the second.
std::vector<uint8_t> MakeRamp(std::span<const uint8_t> ends) {
    const std::span zero = ends.first(ends.size() / 2), one = ends.last(ends.size() / 2);
    std::vector<uint8_t> ramp(e_ramp_size * zero.size());
    for (size_t channel = 0; channel < zero.size(); ++channel)
        for (int i = 0; i < e_ramp_size; ++i)
            ramp[i * zero.size() + channel] =
                static_cast<uint8_t>((zero[channel] * (255 - i) + one[channel] * i + 127) / 255);
    return ramp;
}

}  // namespace

CachedImage::CachedImage(const ImageBase& image, const CachedImageFormat& format) : m_format(format) {
    const int bits = image.GetBitsPerComponent();
    VNX_CHECK(Common::IsSampleDepth(bits), "Disallowed bit depth");
    const int components = image.GetComponentNum();
    const ImageGeometry geometry(image.GetImageWidth(), image.GetImageHeight(), components, bits);
    m_width = geometry.GetWidth();
    m_end_row = m_height = geometry.GetHeight();
    if (components == 1 && (bits == 1 || bits == 8))
        m_storage = bits == 1 ? e_bits : e_bytes;
    if (format.is_mask || image.IsImageMask())
        DescribeMask(image);
    else
        DescribeColors(image);
}

CachedImage::CachedImage() = default;
CachedImage::~CachedImage() = default;

std::shared_ptr<CachedImage> CachedImage::CreatePlaceholder() {
    std::shared_ptr<CachedImage> image(new CachedImage);
    image->AllocateBuffer();
    *image->mp_buffer = 0;
    image->m_valid_end_row = 1;
    image->m_is_complete = true;
    return image;
}

void CachedImage::DescribeMask(const ImageBase& image) {
    m_format.is_mask = true;
    std::vector<uint8_t> ends = MakeGrayLevels(1, image.GetDecodeArray());
    if (image.IsImageMask())  // a stencil paints its zeros
        for (uint8_t& end : ends)
            end = 255 - end;
    if (ends[0] != 0 || ends[1] != 255)
        m_ramp = MakeRamp(ends);
}

void CachedImage::DescribeColors(const ImageBase& image) {
    const ColorSpace space = image.GetImageColorSpace();
    const bool is_indexed = space.GetType() == ColorSpace::e_indexed;
    const ColorSpace base = ResolveIndexed(space);
    m_paints_nothing = IsNoColor(space);

    const SDF::Obj* key = image.GetSoftMask() ? nullptr : image.GetMask();
    m_has_alpha = key && key->IsArray() && key->Size() >= 2 * static_cast<size_t>(space.GetComponentNum());
    if (m_format.keep_spots) {
        m_layout = PixelLayout::e_device_n;
        m_layout_channels = base.GetComponentNum() + m_has_alpha;
    } else if (base.GetType() == ColorSpace::e_device_gray && !m_has_alpha) {
        m_layout = PixelLayout::e_gray;
    } else if (m_format.base_channels == 4) {
        m_layout = m_has_alpha ? PixelLayout::e_cmyka : PixelLayout::e_cmyk;
        m_layout_channels = 4 + m_has_alpha;
    } else {
        m_layout = m_has_alpha ? PixelLayout::e_bgra : PixelLayout::e_bgr;
        m_layout_channels = 3 + m_has_alpha;
    }

    // Between two indices or two keyed values lies nothing that could be averaged; between two colours there does.
    if (m_storage == e_bytes && (is_indexed || m_has_alpha))
        m_storage = e_converted;
    const bool is_plain_gray = m_layout == PixelLayout::e_gray && !is_indexed && !image.GetDecodeArray();
    if (m_storage != e_converted && !is_plain_gray)
        MakeColorRamp(image, space);
}

void CachedImage::MakeColorRamp(const ImageBase& image, const ColorSpace& space) {
    m_ramp = ConvertEverySample(m_layout, space, m_storage == e_bits ? 1 : 8, image.GetDecodeArray(),
                                m_has_alpha ? image.GetMask() : nullptr);
    if (m_storage == e_bits)
        m_ramp = MakeRamp(m_ramp);
}

MipLevelRange CachedImage::ComputeMipLevels() const {
    constexpr double e_coarsest_size = 1024, e_most_kept = 100 << 20;
    constexpr int e_least_side = 25;
    const double size = static_cast<double>(GetStride(0)) * m_height;
    if (size < e_coarsest_size)
        return {};
    const int first = static_cast<int>(std::max(0.0, std::ceil(std::log2(size / e_most_kept) / 2)));
    if (std::min(m_width, m_height) <= e_least_side)
        return {first, first};
    return {first, std::max(first, static_cast<int>(std::log2(size / e_coarsest_size) / 2))};
}

void CachedImage::SetMipLevels(MipLevelRange levels, int first_row, int end_row) {
    m_levels = levels;
    mp_paused.reset();
    SetRows(first_row, end_row);
    m_valid_end_row = m_first_row;
    m_is_complete = false;
    mp_buffer = nullptr;
    m_own_buffer.Free();
}

/// Widens them to whole pixels of the coarsest level.
void CachedImage::SetRows(int first_row, int end_row) {
    const int level = m_levels.last;
    m_first_row = std::clamp(first_row, 0, m_height) >> level << level;
    const int64_t whole_squares = int64_t{SizeAtLevel(std::max(end_row, m_first_row), level)} << level;
    m_end_row = static_cast<int>(std::min<int64_t>(whole_squares, m_height));
}

size_t CachedImage::GetStride(int level) const {
    return (static_cast<size_t>(SizeAtLevel(m_width, level)) * GetChannels() + 15) / 16 * 16;
}

uint64_t CachedImage::GetMipLevelSize(int level) const {
    return GetStride(level) * SizeAtLevel(m_end_row - m_first_row, level);
}

uint64_t CachedImage::GetMipLevelOffset(int level) const {
    uint64_t offset = 0;
    for (int finer = m_levels.first; finer < level; ++finer)
        offset += GetMipLevelSize(finer);
    return offset;
}

void CachedImage::AllocateBuffer() {
    m_own_buffer.Allocate(GetBufferSize());
    mp_buffer = m_own_buffer.GetData();
}

void CachedImage::Decode(const ImageBase& image, int threads, const Common::CancelFlag* cancel) {
    if (!mp_buffer)
        AllocateBuffer();
    m_is_complete = m_width == 0 || m_first_row == m_end_row;
    if (m_is_complete)
        return;
    auto pipeline = std::exchange(mp_paused, nullptr);
    if (!pipeline) {
        m_error_message.clear();
        pipeline = std::make_unique<ImagePipeline>(*this, image);
    }
    m_is_complete = pipeline->Run(threads, cancel);
    if (!m_is_complete && m_keeps_progress)
        mp_paused = std::move(pipeline);
}

void CachedImage::DecodeBand(ImagePipeline& pipeline, int first_row, int end_row, int threads,
                             const Common::CancelFlag* cancel) {
    const int level = m_levels.first, old_first_row = m_first_row;
    const ImageSlice old = mp_buffer ? GetSlice(level) : ImageSlice{};
    SetRows(std::max(first_row, m_first_row), mp_buffer ? std::max(end_row, m_end_row) : end_row);

    Common::AlignedBuffer outgrown;
    if (GetBufferSize() > m_own_buffer.GetSize()) {
        outgrown = std::move(m_own_buffer);
        AllocateBuffer();
    }
    // The decoder can't go back for the rows that both bands share.
    if (const int dropped = (m_first_row - old_first_row) >> level; dropped < old.rows)
        std::memmove(mp_buffer, old.Row(dropped), (old.rows - dropped) * old.stride);
    outgrown.Free();
    m_is_complete = pipeline.Run(threads, cancel);
}

double CachedImage::GetValidFraction() const {
    if (m_valid_end_row == m_first_row)
        return 0;
    return m_valid_end_row == m_end_row ? 1 : static_cast<double>(m_valid_end_row) / m_height;
}

ImageSlice CachedImage::GetSlice(int level) const {
    return {mp_buffer + GetMipLevelOffset(level), GetStride(level), SizeAtLevel(m_width, level),
            SizeAtLevel(m_valid_end_row - m_first_row, level), GetChannels()};
}

Common::Matrix2D CachedImage::GetSliceMatrix(int level, const Common::Matrix2D& image_mtx) const {
    const double side = std::ldexp(1, level);
    return GetImagePixelMatrix(m_width, m_height, image_mtx) * Common::Matrix2D(side, 0, 0, side, 0, m_first_row);
}

double CachedImage::ComputeScale(const Common::Matrix2D& image_mtx) const {
    return std::max(XScale(image_mtx) / m_width, YScale(image_mtx) / m_height);
}

Common::Matrix2D GetImagePixelMatrix(int width, int height, const Common::Matrix2D& m) {
    return {m.m_a / width, m.m_b / width, -m.m_c / height, -m.m_d / height, m.m_c + m.m_h, m.m_d + m.m_v};
}

}  // namespace vnx::PDF
