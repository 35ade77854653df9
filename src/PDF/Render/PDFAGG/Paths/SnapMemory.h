#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace vnx::PDF {

/// Where coordinates of one axis were snapped to, so that shapes which share an edge keep sharing it.
/// It remembers the last 2047 to 4094 of them.
class SnapMemory {
public:
    void Clear();
    std::optional<int32_t> Find(int32_t coordinate) const;
    /// `coordinate` is not yet known.
    void Store(int32_t coordinate, int32_t snapped);

private:
    class Table {
    public:
        void Clear();
        std::optional<int32_t> Find(int32_t key) const;
        void Insert(int32_t key, int32_t value);
        int GetCount() const { return m_count; }

    private:
        struct Slot {
            int32_t key, value;
        };
        size_t FindSlot(int32_t key) const;

        std::vector<Slot> m_slots;
        int m_count = 0;
    };

    Table m_current, m_next;
};

}  // namespace vnx::PDF
