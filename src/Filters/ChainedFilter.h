#pragma once

#include <array>

#include "Filters/BufFilter.h"

namespace vnx::Filters {

/// Delivers the data of two inputs, one after the other. It owns neither.
class VNX_API ChainedFilter : public BufFilter {
public:
    ChainedFilter(Filter& first, Filter& second) : BufFilter(nullptr, 2048, true), m_filters{&first, &second} {}

    const char* GetName() const override { return "ChainedFilter"; }

protected:
    size_t Process() override;

private:
    std::array<Filter*, 2> m_filters;
    size_t m_current = 0;
};

}  // namespace vnx::Filters
