/*
 * Allocates zeroed pixels from the heap when small and from anonymous mappings when large. The
 * owning pointer keeps the address that the system returned, and its deleter keeps the mapped
 * size, while the view may begin further in, at a huge page boundary.
 */
#include "PDF/Render/PDFAGG/Compositor/PixelStore.h"

#include <sys/mman.h>

#include <cstdlib>
#include <utility>

#include "Common/Allocators.h"
#include "Common/Exception.h"

namespace vnx::PDF {

PixelStore::PixelStore(const PixelBox& box, int components) {
    if (box.IsEmpty())
        return;
    uint8_t* pixels = nullptr;
    if (const size_t size = box.Area() * components; size < e_huge_page_size / 2) {
        mp_memory.reset(pixels = static_cast<uint8_t*>(std::calloc(size, 1)));
    } else {
        // The system hands out zeros when they are first touched, and in huge pages that is up to 40 times as fast
        // (measured).
        const size_t mapped_size = (size / e_huge_page_size + 2) * e_huge_page_size;
        void* mapping = mmap(nullptr, mapped_size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (mapping != MAP_FAILED) {
            mp_memory = {static_cast<uint8_t*>(mapping), Free{mapped_size}};
            madvise(mapping, mapped_size, MADV_HUGEPAGE);
            // Unsigned negation gives the distance up to the next page boundary: half a page past
            // one, it skips the other half.
            pixels = mp_memory.get() + -reinterpret_cast<uintptr_t>(mapping) % e_huge_page_size;
        }
    }
    // Null here means that `calloc` or `mmap` failed; an empty box has returned before.
    VNX_CHECK_AS(Common::BadAllocException, pixels, "Bad Allocation");
    m_view = {pixels, static_cast<ptrdiff_t>(box.Width()) * components, box, components};
}

void PixelStore::Free::operator()(uint8_t* memory) const {
    if (mapped_size != 0)
        munmap(memory, mapped_size);
    else
        std::free(memory);
}

PixelStore& PixelStore::operator=(PixelStore&& other) noexcept {
    mp_memory = std::move(other.mp_memory);
    // The view holds a plain pointer, so the source's must be cleared along with its ownership.
    m_view = std::exchange(other.m_view, {});
    return *this;
}

}  // namespace vnx::PDF
