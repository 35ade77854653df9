#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// The data ends at the first character that is neither a digit nor white space.
class VNX_API ASCIIHexDecode : public ReadingFilter {
public:
    explicit ASCIIHexDecode(std::unique_ptr<Filter> source) : ReadingFilter(std::move(source)) {}

    const char* GetName() const override { return "ASCIIHexDecode"; }

protected:
    size_t Process() override;

private:
    int NextDigit();

    bool m_is_finished = false;
};

}  // namespace vnx::Filters
