#include <gtest/gtest.h>

#include <random>

#include "PDF/Font/RangeMap.h"

namespace vnx::PDF::Fnt {
namespace {

TEST(RangeMap, AgreesWithAPlainTable) {
    std::minstd_rand random;
    for (int round = 0; round < 300; ++round) {
        constexpr uint32_t base = UINT32_MAX - 39;
        RangeMap<int> map;
        std::map<uint32_t, int> table;
        for (int value = 0; value < 8; ++value) {
            const uint32_t low = random() % 40, high = std::min<uint32_t>(low + random() % 12, 39);
            map.Add(base + low, base + high, value);
            for (uint32_t code = low; code <= high; ++code)
                table.emplace(code, value);
        }
        map.Finish();
        for (uint32_t code = 0; code < 40; ++code)
            ASSERT_EQ(map.Find(base + code) ? map.Find(base + code)->value : -1,
                      table.contains(code) ? table[code] : -1);
    }
}

}  // namespace
}  // namespace vnx::PDF::Fnt
