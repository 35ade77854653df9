#pragma once

#include "Filters/FilterReader.h"
#include "Filters/JPEGErrors.h"

namespace vnx::Filters {

/// libjpeg, reading straight from a reader's window. Its failures are thrown with its own message.
class JPEGDecompressor : private jpeg_source_mgr {
public:
    enum ShortData {
        e_complete_image,  ///< what is missing of the image is made up
        e_fail
    };

    JPEGDecompressor(FilterReader& source, ShortData short_data);
    JPEGDecompressor(const JPEGDecompressor&) = delete;
    JPEGDecompressor& operator=(const JPEGDecompressor&) = delete;
    ~JPEGDecompressor();

    /// What is known of the image. The colour spaces may be changed before Start.
    jpeg_decompress_struct& Info() { return m_info; }

    /// `fallback_height`, if above 0, takes the place of an impossible one.
    void ReadHeader(int fallback_height = 0);
    void Start();
    void ReadRow(uint8_t* row);
    /// After the last row: leaves the source behind the end of the image, if that can be found.
    void Finish();
    /// Whether pixels were made up, since the data is damaged.
    bool IsDamaged() const { return m_errors.is_damaged; }

private:
    static JPEGDecompressor& Of(j_decompress_ptr info) { return *static_cast<JPEGDecompressor*>(info->src); }
    static boolean Refill(j_decompress_ptr info);
    static void Skip(j_decompress_ptr info, long count);
    static void LimitScans(j_common_ptr info);

    template <class Calls>
    void Call(Calls&& calls);
    void TakeWindow();
    void MendHeight(int height);

    FilterReader& m_source;
    ShortData m_short_data;
    size_t m_handed = 0;  // the size of the source's window that the library holds
    std::vector<uint8_t> m_mended_start;
    JPEGErrors m_errors;
    jpeg_progress_mgr m_progress{};
    jpeg_decompress_struct m_info{};
};

}  // namespace vnx::Filters
