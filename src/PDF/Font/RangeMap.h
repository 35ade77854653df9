#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <vector>

namespace vnx::PDF::Fnt {

/// Values for ranges of codes. Where ranges overlap, the one added first wins. Add all, call `Finish`, then look up.
/// Time and memory grow with the number of ranges, whatever their size.
template <class Value>
class RangeMap {
public:
    struct Range {
        uint32_t low, high;
        uint32_t origin;  ///< `low` as it was added, before earlier ranges cut into this one
        Value value;
    };

    /// A range that runs backwards is empty.
    void Add(uint32_t low, uint32_t high, const Value& value) {
        if (low <= high)
            m_ranges.push_back({low, high, low, value});
    }

    void Finish() {
        if (AreInOrder(m_ranges))
            return;
        std::vector<Range> sorted = m_ranges;
        std::ranges::sort(sorted, {}, &Range::low);
        m_ranges = AreInOrder(sorted) ? std::move(sorted) : RemoveOverlaps();
    }

    /// Null when no range holds the code.
    const Range* Find(uint32_t code) const {
        const auto range = std::ranges::lower_bound(m_ranges, code, {}, &Range::high);
        return range != m_ranges.end() && range->low <= code ? &*range : nullptr;
    }

    const std::vector<Range>& GetRanges() const { return m_ranges; }

private:
    static bool AreInOrder(const std::vector<Range>& ranges) {
        return std::ranges::adjacent_find(ranges, [](auto& a, auto& b) { return a.high >= b.low; }) == ranges.end();
    }

    std::vector<Range> RemoveOverlaps() const {
        std::vector<Range> pieces;
        std::map<uint64_t, uint64_t> taken;  // the high and the low end of each run of codes that have their value
        for (const Range& range : m_ranges) {
            const auto add_piece = [&](uint64_t low, uint64_t high) {
                pieces.push_back({static_cast<uint32_t>(low), static_cast<uint32_t>(high), range.origin, range.value});
            };
            uint64_t next = range.low, run_low = range.low;
            for (auto run = taken.lower_bound(range.low); run != taken.end() && run->second <= range.high;
                 run = taken.erase(run)) {
                if (run->second > next)
                    add_piece(next, run->second - 1);
                run_low = std::min(run_low, run->second);
                next = run->first + 1;
            }
            if (next <= range.high)
                add_piece(next, range.high);
            taken[std::max<uint64_t>(range.high + uint64_t{1}, next) - 1] = run_low;
        }
        std::ranges::sort(pieces, {}, &Range::low);
        return pieces;
    }

    std::vector<Range> m_ranges;
};

}  // namespace vnx::PDF::Fnt
