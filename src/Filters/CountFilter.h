#pragma once

#include "Filters/BufFilter.h"

namespace vnx::Filters {

/// An output that counts what is written to it and keeps nothing.
class CountFilter : public BufFilter {
public:
    CountFilter() : BufFilter(nullptr, e_default_size, false) {}

    const char* GetName() const override { return "CountFilter"; }
    int64_t Tell() override { return static_cast<int64_t>(Count()); }

private:
    size_t Process() override { return Buffer().size(); }
};

}  // namespace vnx::Filters
