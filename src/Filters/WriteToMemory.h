#pragma once

#include <vector>

#include "Filters/FilterWriter.h"
#include "Filters/MemoryFilter.h"

namespace vnx::Filters {

/// The bytes that `write(FilterWriter&)` writes.
template <class Write>
std::vector<uint8_t> WriteToMemory(Write&& write) {
    MemoryFilter file;
    FilterWriter writer(file);
    write(writer);
    writer.Flush();
    const auto bytes = file.GetData();
    return {bytes.begin(), bytes.end()};
}

}  // namespace vnx::Filters
