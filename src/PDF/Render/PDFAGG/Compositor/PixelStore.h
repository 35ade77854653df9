#pragma once

#include <memory>

#include "PDF/Render/PDFAGG/Compositor/PixelBuffer.h"

namespace vnx::PDF {

/// Pixels of our own: the buffer of a group, a mask, a tile or a plate.
class PixelStore {
public:
    PixelStore() = default;

    /// All zeros, in rows without padding. Throws "Bad Allocation". Large stores cost only where they are touched.
    PixelStore(const PixelBox& box, int components);

    PixelStore(PixelStore&& other) noexcept { *this = std::move(other); }
    PixelStore& operator=(PixelStore&& other) noexcept;

    const PixelBuffer& View() const { return m_view; }
    uint8_t* Data() const { return m_view.first_row; }
    explicit operator bool() const { return mp_memory != nullptr; }

private:
    struct Free {
        size_t mapped_size;  ///< 0 for a block of the heap
        void operator()(uint8_t* memory) const;
    };
    std::unique_ptr<uint8_t, Free> mp_memory;
    PixelBuffer m_view;
};

}  // namespace vnx::PDF
