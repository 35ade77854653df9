#include <gtest/gtest.h>

#include <algorithm>

#include "Common/AlignedBuffer.h"

namespace vnx::Common {
namespace {

TEST(AlignedBuffer, KeepsBlocksOfAllSizesApart) {
    std::vector<AlignedBuffer> buffers;
    for (int round = 0; round < 3; ++round) {  // later rounds get what earlier ones gave back
        buffers.clear();
        for (const size_t size : {1u, 130u << 10, 512u << 10, 512u << 10, 1500u << 10, 2u << 20, 5u << 20, 3000u}) {
            buffers.emplace_back(size);
            std::ranges::fill(buffers.back().Bytes(), static_cast<uint8_t>(buffers.size()));
        }
        for (size_t i = 0; i < buffers.size(); ++i) {
            EXPECT_EQ(reinterpret_cast<uintptr_t>(buffers[i].GetData()) % 64, 0u);
            EXPECT_EQ(std::ranges::count(buffers[i].Bytes(), i + 1), std::ssize(buffers[i].Bytes()));
        }
    }
}

}  // namespace
}  // namespace vnx::Common
