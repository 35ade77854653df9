#pragma once

#include <functional>

#include "Filters/BufFilter.h"
#include "Filters/FilterReader.h"

namespace vnx::Filters {

/// The base of decoders that take their source's bytes through a reader.
class VNX_API ReadingFilter : public BufFilter {
public:
    void AttachFilter(std::unique_ptr<Filter> source) override;
    /// The source stands just behind the bytes taken from it.
    std::unique_ptr<Filter> ReleaseAttachedFilter() override;
    void Flush() override;

    /// Is called when the data turns out to be damaged, and something is made up or left out for it. Decoders throw
    /// only where they can't go on.
    void SetDamageHandler(std::function<void()> handler) { m_damage_handler = std::move(handler); }

protected:
    explicit ReadingFilter(std::unique_ptr<Filter> source, size_t buf_sz = e_default_size);

    void ReportDamage() const {
        if (m_damage_handler)
            m_damage_handler();
    }

    FilterReader m_source;

private:
    std::function<void()> m_damage_handler;
};

}  // namespace vnx::Filters
