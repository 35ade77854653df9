/*
 * Lets the JPEG 2000 library read and write a MemoryFilter through C callbacks. OpenStream
 * registers them with the filter as user data, and each callback goes through OnFilter, which
 * turns that pointer back into the filter and exceptions into the library's failure value.
 */
#include "Filters/OpenJPEG.h"

#include "Common/Exception.h"
#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"

namespace vnx::Filters::OpenJPEG {
namespace {

/// The library takes -1 for a failure.
template <class Work>
int64_t OnFilter(void* filter, Work work) {
    // The callers are C functions, which an exception must not pass through.
    try {
        return work(*static_cast<MemoryFilter*>(filter));
    } catch (const std::exception&) {
        return -1;
    }
}

OPJ_SIZE_T Read(void* buffer, OPJ_SIZE_T size, void* user) {
    return OnFilter(user, [&](Filter& filter) {
        FilterReader reader(filter);
        const int64_t count = reader.Read(buffer, size);
        reader.CleanUp();
        // The end of the data is reported as -1 too, since the library doesn't take 0 for it.
        return count > 0 ? count : -1;
    });
}

OPJ_SIZE_T Write(void* buffer, OPJ_SIZE_T size, void* user) {
    return OnFilter(user, [&](Filter& filter) {
        FilterWriter writer(filter);
        writer.WriteBuffer(buffer, size);
        writer.CleanUp();
        return size;
    });
}

int64_t Move(void* user, int64_t offset, Filter::ReferencePos origin) {
    return OnFilter(user, [&](Filter& filter) {
        filter.Seek(offset, origin);
        return offset;
    });
}

}  // namespace

Stream OpenStream(MemoryFilter& data) {
    constexpr size_t buffer_size = 16 * 1024;  // larger reads go past it
    Stream stream(opj_stream_create(buffer_size, data.IsInputFilter()));
    if (!stream)
        throw std::bad_alloc();
    // Without a function to free it, the filter stays the caller's when the stream is destroyed.
    opj_stream_set_user_data(stream.get(), &data, nullptr);
    opj_stream_set_user_data_length(stream.get(), data.GetData().size());
    opj_stream_set_read_function(stream.get(), Read);
    opj_stream_set_write_function(stream.get(), Write);
    opj_stream_set_skip_function(stream.get(),
                                 [](OPJ_OFF_T count, void* user) { return Move(user, count, Filter::e_cur); });
    // Seeking reports success as a boolean. An offset of 0 is a success, hence the comparison with
    // 0.
    opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T offset, void* user) -> OPJ_BOOL {
        return Move(user, offset, Filter::e_begin) >= 0;
    });
    return stream;
}

}  // namespace vnx::Filters::OpenJPEG
