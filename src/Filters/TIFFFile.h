#pragma once

#include <tiffio.h>

#include <cstdint>
#include <exception>
#include <utility>

#include "Filters/Filter.h"

namespace vnx::Filters {

/// A libtiff handle that reads or writes a seekable filter, from where that stands. The library stays silent, and
/// its process-wide handlers are left to the host.
class TIFFFile {
public:
    /// The classic format, which every program reads, has room for 4 GB; BigTIFF for anything.
    enum Format { e_classic, e_big };
    /// Tests lower it.
    static inline uint64_t max_classic_size = UINT32_MAX;

    /// The format is that of a new file. Get() is null when the file can't be opened. Several pages can be written to a
    /// StdFile or a MemoryFilter only, because the library reads the earlier ones back.
    explicit TIFFFile(Filter& filter, Format format = e_classic);
    TIFFFile(const TIFFFile&) = delete;
    TIFFFile& operator=(const TIFFFile&) = delete;
    ~TIFFFile();

    TIFF* Get() const { return mp_tiff; }

    /// Whether the library has asked for data beyond the end of an input.
    bool IsCutShort() const { return m_is_cut_short; }
    /// Whether the library has had an error or a warning to tell since the last call.
    bool TakeComplaint() { return std::exchange(m_has_complaint, false); }
    /// Throws what the filter threw while the library was using it.
    void CheckFilter() const;

private:
    template <class Work>
    static int64_t InCallback(thandle_t handle, Work work);
    size_t Read(std::span<uint8_t> buffer);
    size_t ReadBack(std::span<uint8_t> buffer);

    Filter& m_filter;
    const int64_t m_start;
    std::exception_ptr m_thrown;
    bool m_is_cut_short = false, m_has_complaint = false;
    TIFF* mp_tiff = nullptr;
};

}  // namespace vnx::Filters
