#include "PDF/Image/Levels/ImagePipeline.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "Common/Damage.h"
#include "Filters/FlateDecode.h"
#include "Filters/MemoryFilter.h"
#include "Filters/ReducibleImage.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Image/Levels/LevelBuilders.h"
#include "PDF/Utility/Threads.h"

namespace vnx::PDF {
namespace {

/// A slice stays in the processor's cache from the decoder to the level.
constexpr size_t e_slice_bytes = 256 << 10;
/// Below this, waking a thread takes longer than the work.
constexpr size_t e_least_parallel_bytes = 2 << 20;
/// More samples than this are not inflated at once: they would be most of the memory that drawing a page takes.
constexpr uint64_t e_most_inflated_bytes = 2 << 20;

void InflateInPieces(Filters::Filter& data) {
    for (Filters::Filter* filter = &data; filter; filter = filter->GetAttachedFilter())
        if (auto* flate = dynamic_cast<Filters::FlateDecode*>(filter))
            return flate->DecodeInPieces();
}

ImageSlice HalveInPlace(ImageSlice slice, int times) {
    for (; times > 0; --times)
        slice = HalveRows(slice, slice.data, SizeAtLevel(slice.width, 1) * static_cast<size_t>(slice.channels));
    return slice;
}

}  // namespace

ImagePipeline::ImagePipeline(CachedImage& target, const ImageBase& image)
    : m_target(target), m_samples(ImageSamples::Of(image)), m_reader(*m_samples.data) {
    if (!target.HasAlpha())
        m_samples.color_key = nullptr;
    if (target.GetFormat().is_mask) {  // its ramp does the rest
        m_samples.decode = nullptr;
        m_samples.is_image_mask = false;
        if (m_samples.components == 1)
            m_samples.color_space = ColorSpace::CreateDeviceGray();
    }
    m_can_average_samples = m_samples.bits_per_component == 8 && !target.HasAlpha() &&
                            m_samples.color_space.GetType() != ColorSpace::e_indexed;

    const int level = target.GetMipLevels().first;
    auto* decoder = dynamic_cast<Filters::ReducibleImage*>(m_samples.data.get());
    if (decoder && m_can_average_samples && level > 0)
        m_decoder_level = decoder->Reduce(target.GetWidth(), target.GetHeight(), level);
    m_width = SizeAtLevel(target.GetWidth(), m_decoder_level);
    m_row_bytes = ImageGeometry(m_width, 1, m_samples.components, m_samples.bits_per_component).GetRowBytes();
    if (uint64_t{m_row_bytes} * target.GetHeight() > e_most_inflated_bytes)
        InflateInPieces(*m_samples.data);
    m_scratch_stride = target.m_storage == CachedImage::e_bits ? m_row_bytes * 8 >> std::min(level, e_max_bit_level)
                       : target.m_storage == CachedImage::e_bytes
                           ? 0
                           : static_cast<size_t>(m_width) * target.GetLayoutChannels();

    const size_t square_rows = size_t{1} << (level - m_decoder_level);
    const size_t squares = std::max<size_t>(1, e_slice_bytes / std::max(m_row_bytes, m_scratch_stride) / square_rows);
    const int rows = SizeAtLevel(target.m_end_row - target.m_first_row, m_decoder_level);
    m_slice_rows = static_cast<int>(std::min<size_t>(squares * square_rows, rows));

    // Only converting is worth sharing: halving takes a fraction of the time that the decoder does.
    m_is_heavy = target.m_storage == CachedImage::e_converted &&
                 target.GetMipLevelSize(m_can_average_samples ? level : 0) >= e_least_parallel_bytes;
}

bool ImagePipeline::Run(int threads, const Common::CancelFlag* cancel) {
    mp_cancel = cancel;
    m_first_row = m_target.m_first_row >> m_decoder_level;
    m_end_row = SizeAtLevel(m_target.m_end_row, m_decoder_level);
    RunOnThreads(m_is_heavy ? threads : 1, [this] { Work(); });
    if (!m_has_ended && m_next_row < m_end_row)
        return false;

    m_target.m_valid_end_row = static_cast<int>(
        std::clamp<int64_t>(int64_t{m_next_row} << m_decoder_level, m_target.m_first_row, m_target.m_end_row));
    const MipLevelRange levels = m_target.GetMipLevels();
    for (int level = levels.first + 1; level <= levels.last; ++level) {
        const ImageSlice coarser = m_target.GetSlice(level);
        HalveRows(m_target.GetSlice(level - 1), coarser.data, coarser.stride);
    }
    return true;
}

void ImagePipeline::Work() {
    const auto buffer = std::make_unique_for_overwrite<uint8_t[]>((m_row_bytes + m_scratch_stride) * m_slice_rows);
    int first_row = 0;
    while (const int rows = ReadSlice(buffer.get(), first_row))
        BuildSlice({buffer.get(), m_row_bytes, m_width, rows, m_samples.components}, first_row,
                   buffer.get() + m_row_bytes * m_slice_rows);
}

int ImagePipeline::ReadSlice(uint8_t* buffer, int& first_row) {
    const std::lock_guard lock(m_input_mutex);
    while (m_next_row < m_first_row)
        if (IsCancelled() || !ReadRow(buffer))
            return 0;
    if (IsCancelled())  // only here: a slice that ends early would not lie on the squares of the levels
        return 0;
    first_row = m_next_row;
    int rows = 0;
    while (rows < m_slice_rows && ReadRow(buffer + rows * m_row_bytes))
        ++rows;
    return rows;
}

bool ImagePipeline::ReadRow(uint8_t* row) {
    if (m_has_ended || m_next_row == m_end_row)
        return false;
    size_t size = 0;
    m_has_ended = true;  // also for the other threads, should this throw
    Common::SurviveDamage([&] { size = m_reader.Read(row, m_row_bytes); },
                          [&](const Common::Exception& error) { m_target.m_error_message = error.GetMessage(); });
    m_has_ended = size < m_row_bytes;
    if (m_has_ended && m_target.m_error_message.empty())
        m_target.m_error_message = "The image's data ends early";
    if (size == 0)
        return false;
    std::fill(row + size, row + m_row_bytes, 0xFF);
    ++m_next_row;
    return true;
}

void ImagePipeline::BuildSlice(ImageSlice pixels, int first_row, uint8_t* scratch) const {
    const int level = m_target.GetMipLevels().first;
    int halvings = level - m_decoder_level;
    const ImageSlice target = m_target.GetSlice(level);
    const int target_row = (first_row - m_first_row) >> halvings;

    if (m_target.m_storage == CachedImage::e_bits) {
        const int bit_level = std::min(halvings, e_max_bit_level);
        pixels = ReduceBits(pixels, bit_level, scratch, m_scratch_stride);
        halvings -= bit_level;
    } else if (m_target.m_storage == CachedImage::e_converted) {
        if (m_can_average_samples)  // converting costs more than halving
            pixels = HalveInPlace(pixels, std::exchange(halvings, 0));
        pixels = Convert(pixels, scratch);
    }
    pixels = HalveInPlace(pixels, halvings);
    for (int y = 0; y < pixels.rows; ++y)
        std::memcpy(target.Row(target_row + y), pixels.Row(y), pixels.GetRowBytes());
}

ImageSlice ImagePipeline::Convert(const ImageSlice& samples, uint8_t* target) const {
    SampleConverter converter(m_target.GetLayout(), {.width = samples.width,
                                                     .height = samples.rows,
                                                     .bits_per_component = m_samples.bits_per_component,
                                                     .components = m_samples.components,
                                                     .color_space = m_samples.color_space,
                                                     .decode = m_samples.decode,
                                                     .data = std::make_unique<Filters::ExtBufInputFilter>(
                                                         samples.data, samples.stride * samples.rows),
                                                     .color_key = m_samples.color_key});
    VNX_CHECK(converter.GetPixelBytes() == m_target.GetLayoutChannels(), "Bad cs");
    const ImageSlice pixels{target, m_scratch_stride, samples.width, samples.rows, m_target.GetLayoutChannels()};
    for (int y = 0; y < pixels.rows; ++y)
        converter.ReadRow(pixels.Row(y));
    return pixels;
}

}  // namespace vnx::PDF
