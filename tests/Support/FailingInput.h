#pragma once

#include <algorithm>
#include <stdexcept>
#include <string_view>

#include "Filters/MemoryFilter.h"
#include "Support/Files.h"

namespace vnx::Test {

/// A file that can't be read for a moment: it fails once, after so many reads of it and its iterators, each of a few
/// lines.
class FailingInput : public Filters::MemoryFilter {
public:
    FailingInput(std::string_view file, int& reads_left)
        : MemoryFilter(AsBytes(file)), m_file(file), m_reads_left(reads_left) {}

    size_t Size() override {
        if (m_reads_left-- == 0)
            throw std::runtime_error("time-out");
        return std::min<size_t>(MemoryFilter::Size(), 100);
    }
    std::span<const uint8_t> PeekRest(size_t) override { return {}; }
    std::unique_ptr<Filter> CreateInputIterator() const override {
        return std::make_unique<FailingInput>(m_file, m_reads_left);
    }

private:
    const std::string_view m_file;
    int& m_reads_left;
};

}  // namespace vnx::Test
