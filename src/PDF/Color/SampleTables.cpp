#include "PDF/Color/SampleTables.h"

#include <cstring>
#include <numeric>

#include "PDF/Color/ColorManagement.h"
#include "PDF/Color/ColorSpaceImpl.h"

namespace vnx::PDF::Color {

namespace {

/// Each entry is moved with `move_size` bytes, of which the next pixel overwrites those too many.
template <size_t entry_size, size_t move_size = entry_size>
void LookUp(const uint8_t* table, const uint8_t* indices, size_t count, uint8_t* out) {
    for (; count > 1; --count, out += entry_size)
        std::memcpy(out, table + *indices++ * entry_size, move_size);
    if (count)
        std::memcpy(out, table + *indices * entry_size, entry_size);
}

}  // namespace

void LookUpPixels(const uint8_t* table, size_t entry_size, const uint8_t* indices, size_t count, uint8_t* out) {
    switch (entry_size) {
        case 1:
            return LookUp<1>(table, indices, count, out);
        case 2:
            return LookUp<2>(table, indices, count, out);
        case 3:
            return LookUp<3, 4>(table, indices, count, out);
        case 4:
            return LookUp<4>(table, indices, count, out);
        case 8:
            return LookUp<8>(table, indices, count, out);
        case 24:
            return LookUp<24>(table, indices, count, out);
        case 32:
            return LookUp<32>(table, indices, count, out);
        default:
            for (size_t i = 0; i < count; ++i)
                std::memcpy(out + i * entry_size, table + indices[i] * entry_size, entry_size);
    }
}

struct SampleTables::Table {
    uint32_t generation;
    uint8_t pixels[256 * 4];
};

void SampleTables::ConvertRow(const ColorSpaceImpl& space, DeviceModel target, const uint8_t* in, size_t pixel_count,
                              uint8_t* out) const {
    LookUpPixels(GetTable(space, target)->pixels, Channels(target), in, pixel_count, out);
}

std::shared_ptr<const SampleTables::Table> SampleTables::GetTable(const ColorSpaceImpl& space,
                                                                  DeviceModel target) const {
    const std::lock_guard lock(m_mutex);
    std::shared_ptr<const Table>& current = m_tables[int(target)];
    const uint32_t generation = CMS::GetGeneration();
    if (!current || current->generation != generation) {
        uint8_t samples[256];
        std::iota(std::begin(samples), std::end(samples), 0);
        auto table = std::make_shared<Table>();
        table->generation = generation;
        space.ColorSpaceImpl::ConvertRow(target, samples, std::size(samples), table->pixels);
        current = std::move(table);
    }
    return current;
}

}  // namespace vnx::PDF::Color
