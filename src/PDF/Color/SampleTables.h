#pragma once

#include <memory>
#include <mutex>

#include "PDF/Color/DeviceModel.h"

namespace vnx::PDF::Color {

class ColorSpaceImpl;

/// Converts the rows of a space with one component by looking all 256 samples up.
/// A table is made when it is first needed, and again after colour management has changed.
class SampleTables {
public:
    void ConvertRow(const ColorSpaceImpl& space, DeviceModel target, const uint8_t* in, size_t pixel_count,
                    uint8_t* out) const;

private:
    struct Table;
    std::shared_ptr<const Table> GetTable(const ColorSpaceImpl& space, DeviceModel target) const;

    mutable std::mutex m_mutex;
    mutable std::shared_ptr<const Table> m_tables[3];
};

/// Writes for each index the entry of `table` that it names. The table has 256 entries and one byte to spare.
void LookUpPixels(const uint8_t* table, size_t entry_size, const uint8_t* indices, size_t count, uint8_t* out);

}  // namespace vnx::PDF::Color
