#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// A run that the end of the input cuts short is completed with 0xFF.
class VNX_API RunLengthDecode : public ReadingFilter {
public:
    explicit RunLengthDecode(std::unique_ptr<Filter> source) : ReadingFilter(std::move(source)) {}

    const char* GetName() const override { return "RunLengthDecode"; }

protected:
    size_t Process() override;

private:
    bool m_is_finished = false;
};

}  // namespace vnx::Filters
