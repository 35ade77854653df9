/*
 * Decodes JPEG data a row for each Process call. The first call runs Initialize, which reads the
 * header if need be, settles the colour space, starts the decompressor and allocates one row; the
 * call that reads the last row frees the decompressor. Reduce and HasFileColors read the header
 * themselves and leave the decompressor for Initialize to go on with, so they belong before the
 * first Process.
 */
#include "Filters/DCTDecode.h"

#include <algorithm>
#include <utility>

#include "Filters/JPEGDecompressor.h"
#include "Filters/RowSize.h"

namespace vnx::Filters {
namespace {

/// An Adobe marker in the data holds over the stream's dictionary, and over a JFIF marker.
void ChooseColorSpace(jpeg_decompress_struct& info, int color_transform) {
    if (info.saw_Adobe_marker)
        color_transform = info.Adobe_transform;
    // With neither a marker nor an entry, the library's own choice stands.
    if (color_transform < 0)
        return;
    if (info.num_components == 3)
        info.jpeg_color_space = color_transform ? JCS_YCbCr : JCS_RGB;
    else if (info.num_components == 4)
        info.jpeg_color_space = color_transform ? JCS_YCCK : JCS_CMYK;
}

}  // namespace

DCTDecode::DCTDecode(std::unique_ptr<Filter> source, int color_transform, int height)
    : ReadingFilter(std::move(source), 0), m_color_transform(color_transform), m_height(height) {}

DCTDecode::~DCTDecode() = default;

void DCTDecode::ReadHeader() {
    // Becomes the member only once the header is read, so that after a throw Initialize can't
    // mistake it for one that is ready.
    auto decompressor = std::make_unique<JPEGDecompressor>(m_source, JPEGDecompressor::e_complete_image);
    decompressor->ReadHeader(m_height);
    mp_decompressor = std::move(decompressor);
}

int DCTDecode::Reduce(int width, int height, int levels) {
    constexpr int e_max_levels = 3;  // one pixel for each block
    ReadHeader();
    jpeg_decompress_struct& info = mp_decompressor->Info();
    // The width must match exactly, while the data may have more rows than stated. The 0 tells the
    // caller that the picture keeps its full size.
    if (std::cmp_not_equal(info.image_width, width) || std::cmp_less(info.image_height, height))
        return 0;
    levels = std::min(levels, e_max_levels);
    // Two levels give a denominator of 4, so a width of 1000 becomes 250; five levels are cut to
    // three, a denominator of 8.
    info.scale_denom = 1 << levels;
    return levels;
}

bool DCTDecode::HasFileColors() {
    ReadHeader();
    jpeg_decompress_struct& info = mp_decompressor->Info();
    const J_COLOR_SPACE of_file = info.jpeg_color_space;
    ChooseColorSpace(info, m_color_transform);
    return info.jpeg_color_space == of_file;
}

void DCTDecode::Initialize() {
    if (!mp_decompressor)
        ReadHeader();
    jpeg_decompress_struct& info = mp_decompressor->Info();
    ChooseColorSpace(info, m_color_transform);
    mp_decompressor->Start();
    // Only after Start are the output sizes final, with any reduction included.
    AllocateBuffer(RowSize(info.output_width, info.output_components, 8));
}

size_t DCTDecode::Process() {
    if (m_is_finished)
        return 0;
    m_is_finished = true;  // stays so if the library fails: it can't go on from there
    if (!std::exchange(m_is_started, true))
        Initialize();

    mp_decompressor->ReadRow(Buffer().data());
    const jpeg_decompress_struct& info = mp_decompressor->Info();
    m_is_finished = info.output_scanline >= info.output_height;
    if (mp_decompressor->IsDamaged() && !std::exchange(m_has_reported_damage, true))
        ReportDamage();  // at once, since rows that pad the image may never be read
    if (m_is_finished) {
        mp_decompressor->Finish();
        mp_decompressor.reset();
        m_source.CleanUp();
    }
    // The row lies in the filter's own buffer, so the last one outlives the decompressor.
    return Buffer().size();
}

}  // namespace vnx::Filters
