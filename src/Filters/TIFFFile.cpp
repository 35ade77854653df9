/*
 * Lets libtiff work on a Filter through callbacks, with absolute offsets counted from m_start,
 * where the filter stood at construction. Exceptions must not pass through the C library, so
 * InCallback keeps them in m_thrown and reports failure, and the user of the handle calls
 * CheckFilter to have them thrown again. When the filter is an output, reads go to ReadBack.
 */
#include "Filters/TIFFFile.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "Common/Owned.h"
#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"
#include "Filters/MemoryFilter.h"
#include "Filters/StdFile.h"
#include "Platform/File.h"

namespace vnx::Filters {

template <class Work>
int64_t TIFFFile::InCallback(thandle_t handle, Work work) {
    TIFFFile& self = *static_cast<TIFFFile*>(handle);
    try {
        return work(self);
    } catch (...) {
        // A later exception replaces an earlier one. As an offset, -1 becomes the largest value,
        // which can't equal the place asked for.
        self.m_thrown = std::current_exception();
        return -1;
    }
}

TIFFFile::TIFFFile(Filter& filter, Format format) : m_filter(filter), m_start(filter.Tell()) {
    // The callbacks capture nothing, so they convert to the plain function pointers that the
    // library takes; the object comes back as the handle.
    const auto read = [](thandle_t handle, void* data, tmsize_t size) {
        return InCallback(handle, [&](TIFFFile& self) {
            return self.Read({static_cast<uint8_t*>(data), size_t(size)});
        });
    };
    const auto write = [](thandle_t handle, void* data, tmsize_t size) {
        return InCallback(handle, [&](TIFFFile& self) {
            FilterWriter writer(self.m_filter);
            writer.WriteBuffer(data, size);
            // Leaves nothing in the writer, so that the next seek or Tell finds the filter behind
            // these bytes.
            writer.CleanUp();
            return size;
        });
    };
    const auto seek = [](thandle_t handle, toff_t offset, int whence) -> toff_t {
        return InCallback(handle, [&](TIFFFile& self) -> int64_t {
            Filter& file = self.m_filter;
            // Only absolute offsets are shifted. With a start of 100, offset 8 goes to byte 108,
            // and the result is turned back into 8.
            if (whence != SEEK_SET) {
                file.Seek(offset, whence == SEEK_CUR ? Filter::e_cur : Filter::e_end);
            } else if (!file.IsInputFilter() || offset <= GetFileSize(file) - self.m_start) {
                file.Seek(self.m_start + offset);
            } else {
                self.m_is_cut_short = true;
                return -1;
            }
            return file.Tell() - self.m_start;
        });
    };
    const auto size = [](thandle_t handle) -> toff_t {
        return InCallback(handle, [](TIFFFile& self) { return GetFileSize(self.m_filter) - self.m_start; });
    };
    // The filter belongs to the caller and stays open.
    const auto close = [](thandle_t) { return 0; };
    const auto keep_complaint = [](TIFF*, void* self, const char*, const char*, va_list) {
        static_cast<TIFFFile*>(self)->m_has_complaint = true;
        // Nonzero means handled, which keeps the process-wide handlers from being called.
        return 1;
    };

    const Common::Owned<TIFFOpenOptions, TIFFOpenOptionsFree> options(TIFFOpenOptionsAlloc());
    if (!options)
        return;
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), keep_complaint, this);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), keep_complaint, this);
    // Sizes in a damaged file could otherwise ask for any amount of memory.
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(),
                                        Common::SaturateCast<tmsize_t>(Common::Limits::max_stream_bytes.load()));
    const char* const mode = filter.IsInputFilter() ? "r" : format == e_big ? "w8" : "w";
    mp_tiff =
        TIFFClientOpenExt("inmemory.tif", mode, this, read, write, seek, close, size, nullptr, nullptr, options.get());
}

TIFFFile::~TIFFFile() {
    // May still write through the callbacks, so the filter has to outlive this object.
    if (mp_tiff)
        TIFFClose(mp_tiff);
}

void TIFFFile::CheckFilter() const {
    if (m_thrown)
        std::rethrow_exception(m_thrown);
}

size_t TIFFFile::Read(std::span<uint8_t> buffer) {
    if (!m_filter.IsInputFilter())
        return ReadBack(buffer);
    FilterReader reader(m_filter);
    const size_t count = reader.Read(buffer);
    // Leaves the filter just behind the bytes read, where the library expects it.
    reader.CleanUp();
    m_is_cut_short |= count < buffer.size();
    return count;
}

size_t TIFFFile::ReadBack(std::span<uint8_t> buffer) {
    const size_t position = m_filter.Tell();
    size_t count = 0;
    if (auto* const file = dynamic_cast<StdFile*>(&m_filter)) {
        // The bytes wanted may still wait in the output buffer, where reading the file would miss
        // them.
        file->Flush();
        count = file->GetFile()->ReadAt(position, buffer);
    } else if (const auto* const memory = dynamic_cast<MemoryFilter*>(&m_filter)) {
        const std::span<const uint8_t> data = memory->GetData();
        // At position 90 of 100 bytes, a request for 20 gets 10; beyond the end it gets 0.
        count = std::min(buffer.size(), data.size() - std::min(position, data.size()));
        std::copy_n(data.data() + position, count, buffer.data());
    }
    // Neither way of reading moves the filter. One of another kind gives 0 bytes and stays where
    // it is.
    m_filter.Seek(count, Filter::e_cur);
    return count;
}

}  // namespace vnx::Filters
