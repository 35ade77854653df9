#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Delivers the whole page in one window, 0 for black. What can't be decoded stays white.
class VNX_API JBIG2Decode : public ReadingFilter {
public:
    /// `globals`: the global segments, or null.
    JBIG2Decode(std::unique_ptr<Filter> source, std::unique_ptr<Filter> globals, uint32_t width, uint32_t height);

    const char* GetName() const override { return "JBIG2Decode"; }
    /// Once the page is read: whether something of it is missing.
    bool IsDamaged() const { return m_is_damaged; }

protected:
    size_t Process() override;

private:
    std::unique_ptr<Filter> mp_globals;
    uint32_t m_width;
    uint32_t m_height;
    bool m_is_finished = false;
    bool m_is_damaged = false;
};

}  // namespace vnx::Filters
