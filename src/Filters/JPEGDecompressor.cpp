#include "Filters/JPEGDecompressor.h"

#include <jerror.h>

#include <algorithm>

#include "Common/ByteOrder.h"
#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "Filters/JPEGSegments.h"

namespace vnx::Filters {

template <class Calls>
void JPEGDecompressor::Call(Calls&& calls) {
    if (!m_errors.guard.Run(calls))
        VNX_THROW(m_errors.message);
}

JPEGDecompressor::JPEGDecompressor(FilterReader& source, ShortData short_data)
    : jpeg_source_mgr{}, m_source(source), m_short_data(short_data) {
    init_source = term_source = [](j_decompress_ptr) {};
    fill_input_buffer = Refill;
    skip_input_data = Skip;
    resync_to_restart = jpeg_resync_to_restart;
    m_progress.progress_monitor = LimitScans;

    m_info.err = &m_errors;
    Call([this] { jpeg_create_decompress(&m_info); });
    m_info.src = this;
    m_info.progress = &m_progress;
    m_info.mem->max_memory_to_use = Common::SaturateCast<long>(Common::Limits::max_stream_bytes.load());
}

JPEGDecompressor::~JPEGDecompressor() { jpeg_destroy_decompress(&m_info); }

void JPEGDecompressor::TakeWindow() {
    static constexpr uint8_t end_of_image[] = {0xFF, JPEG_EOI};
    m_source.Advance(std::exchange(m_handed, 0));
    std::span<const uint8_t> window = m_source.Window();
    m_handed = window.size();
    if (window.empty()) {
        VNX_CHECK(m_short_data == e_complete_image, "Premature end of input file");
        window = end_of_image;
    }
    next_input_byte = window.data();
    bytes_in_buffer = window.size();
}

boolean JPEGDecompressor::Refill(j_decompress_ptr info) {
    Of(info).m_errors.guard.InCallback([info] { Of(info).TakeWindow(); });
    return TRUE;
}

void JPEGDecompressor::Skip(j_decompress_ptr info, long count) {
    jpeg_source_mgr& source = *info->src;
    size_t rest = std::max(count, 0L);
    while (rest > source.bytes_in_buffer) {
        rest -= source.bytes_in_buffer;
        Refill(info);
    }
    source.next_input_byte += rest;
    source.bytes_in_buffer -= rest;
}

void JPEGDecompressor::LimitScans(j_common_ptr info) {
    if (reinterpret_cast<j_decompress_ptr>(info)->input_scan_number > Common::Limits::e_max_jpeg_scans)
        ERREXIT1(info, JERR_BAD_SCAN_SCRIPT, Common::Limits::e_max_jpeg_scans);
}

/// Scanners write the header before they know how long the sheet is, and put 0 or 65535 there.
void JPEGDecompressor::MendHeight(int height) {
    const std::span<const uint8_t> window = m_source.Window();
    for (const JPEG::Segment& segment : JPEG::FindSegments(window)) {
        if (segment.marker < JPEG::e_baseline_frame || segment.marker > JPEG::e_progressive_frame ||
            segment.end < segment.data + 3)
            continue;
        const size_t field = segment.data + 1, stated = Common::ReadBigEndian(window, field, 2);
        if (stated > 0 && stated <= JPEG_MAX_DIMENSION)
            return;
        m_mended_start.assign(window.begin(), window.begin() + field + 2);
        Common::StoreBigEndian(&m_mended_start[field], height, 2);
        next_input_byte = m_mended_start.data();
        bytes_in_buffer = m_handed = m_mended_start.size();
        return;
    }
}

void JPEGDecompressor::ReadHeader(int fallback_height) {
    while (m_source.Peek() >= 0 && m_source.Peek() != 0xFF)
        m_source.Get();  // some writers leave a line end before the data
    if (fallback_height > 0 && fallback_height <= JPEG_MAX_DIMENSION)
        MendHeight(fallback_height);
    Call([this] { jpeg_read_header(&m_info, TRUE); });
}

void JPEGDecompressor::Start() {
    Call([this] { jpeg_start_decompress(&m_info); });
}

void JPEGDecompressor::ReadRow(uint8_t* row) {
    Call([&] { jpeg_read_scanlines(&m_info, &row, 1); });
}

void JPEGDecompressor::Finish() {
    // The image is complete, whatever the library thinks of what follows it.
    static_cast<void>(m_errors.guard.Run([this] { jpeg_finish_decompress(&m_info); }));
    m_source.Advance(m_handed - std::min(m_handed, bytes_in_buffer));
    m_handed = 0;
}

}  // namespace vnx::Filters
