#include "PDF/Render/PDFAGG/Compositor/PixelStore.h"

#include <utility>

#include "Common/Exception.h"

namespace vnx::PDF {

PixelStore::PixelStore(const PixelBox& box, int components) {
    if (box.IsEmpty())
        return;
    mp_memory.reset(static_cast<uint8_t*>(std::calloc(box.Area(), components)));
    VNX_CHECK_AS(Common::BadAllocException, mp_memory, "Bad Allocation");
    m_view = {mp_memory.get(), static_cast<ptrdiff_t>(box.Width()) * components, box, components};
}

PixelStore& PixelStore::operator=(PixelStore&& other) noexcept {
    mp_memory = std::move(other.mp_memory);
    m_view = std::exchange(other.m_view, {});
    return *this;
}

}  // namespace vnx::PDF
