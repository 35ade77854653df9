#include "Filters/JBIG2Decode.h"

#include <malloc.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "Filters/RowSize.h"

// Last, because it defines "inline" as nothing.
#include <jbig2.h>
#undef inline

namespace vnx::Filters {
namespace {

/// The sizes of pages, regions and symbol tables all come from the data.
struct LimitedAllocator : Jbig2Allocator {
    LimitedAllocator()
        : Jbig2Allocator{[](Jbig2Allocator* self, size_t size) { return Resize(self, nullptr, size); }, Free, Resize} {}

    static void* Resize(Jbig2Allocator* allocator, void* block, size_t size) {
        auto& self = *static_cast<LimitedAllocator*>(allocator);
        const size_t others = self.used - malloc_usable_size(block);
        if (size > self.limit || others + size > self.limit)
            return nullptr;
        void* const resized = block ? std::realloc(block, std::max<size_t>(size, 1)) : std::calloc(size, 1);
        if (resized)
            self.used = others + malloc_usable_size(resized);
        return resized;
    }

    static void Free(Jbig2Allocator* allocator, void* block) {
        static_cast<LimitedAllocator*>(allocator)->used -= malloc_usable_size(block);
        std::free(block);
    }

    const uint64_t limit = Common::Limits::max_stream_bytes;
    size_t used = 0;
};

using Context = std::unique_ptr<Jbig2Ctx, decltype(&jbig2_ctx_free)>;

/// As far as the segments are sound.
Context Decode(Jbig2Allocator& allocator, Jbig2Ctx* globals, std::span<const uint8_t> segments) {
    const auto ignore_message = [](void*, const char*, Jbig2Severity, uint32_t) {};
    Context context(jbig2_ctx_new(&allocator, JBIG2_OPTIONS_EMBEDDED,
                                  globals ? jbig2_make_global_ctx(globals) : nullptr, ignore_message, nullptr),
                    jbig2_ctx_free);
    VNX_CHECK(context, "An error occurred while decoding JBIG2 stream");
    if (!segments.empty())
        jbig2_data_in(context.get(), segments.data(), segments.size());
    return context;
}

/// The page may have another size than the image. In JBIG2, 1 is black.
void CopyInverted(const Jbig2Image& page, std::span<uint8_t> image, size_t row_size) {
    const size_t rows = std::min<size_t>(page.height, image.size() / row_size);
    const size_t bytes = std::min<size_t>((page.width + 7ull) / 8, row_size);
    for (size_t y = 0; y < rows; ++y) {
        const uint8_t* const row = page.data + y * page.stride;
        std::transform(row, row + bytes, &image[y * row_size], [](uint8_t byte) { return ~byte; });
    }
}

}  // namespace

JBIG2Decode::JBIG2Decode(std::unique_ptr<Filter> source, std::unique_ptr<Filter> globals, uint32_t width,
                         uint32_t height)
    : ReadingFilter(std::move(source), 0), mp_globals(std::move(globals)), m_width(width), m_height(height) {}

size_t JBIG2Decode::Process() {
    if (std::exchange(m_is_finished, true))
        return 0;
    VNX_CHECK(m_width > 0 && m_height > 0, "An error occurred while decoding JBIG2 stream");
    const size_t row_size = RowSize(m_width, 1, 1);
    AllocateBuffer(ImageSize(row_size, m_height));
    std::ranges::fill(Buffer(), 0xFF);

    LimitedAllocator allocator;
    const Context globals = mp_globals ? Decode(allocator, nullptr, ReadAll(*mp_globals)) : Context(nullptr, nullptr);
    mp_globals.reset();
    std::vector<uint8_t> segments;
    ReadAllToBuffer(m_source, segments);
    const Context context = Decode(allocator, globals.get(), segments);

    jbig2_complete_page(context.get());  // PDF leaves the end-of-page segment out
    if (Jbig2Image* const page = jbig2_page_out(context.get())) {
        CopyInverted(*page, Buffer(), row_size);
        jbig2_release_page(context.get(), page);
    }
    return Buffer().size();
}

}  // namespace vnx::Filters
