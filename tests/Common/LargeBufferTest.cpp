#include <gtest/gtest.h>

#include "Common/Allocators.h"
#include "Common/LargeBuffer.h"

namespace vnx::Common {
namespace {

TEST(LargeBufferPool, ReusesTheBufferThatFitsBest) {
    LargeBufferPool pool;
    const uint8_t* const small = pool.Acquire(5000).data();
    const uint8_t* const large = pool.Acquire(16384).data();
    pool.ReleaseAll();
    EXPECT_EQ(pool.Acquire(8192).data(), small);
    EXPECT_EQ(pool.Acquire(100).data(), large);
    EXPECT_NE(pool.Acquire(100).data(), large);
}

TEST(LargeBuffer, MapsWhatIsTooLargeForTheHeap) {
    LargeBuffer buffer;
    buffer.Allocate(size_t{1} << 30);
    buffer.Allocate(0);
    EXPECT_EQ(buffer.GetData()[buffer.GetCapacity() - 1], 0);
}

TEST(SlabAllocator, PacksBlocksWithoutGaps) {
    SlabAllocator slabs(8192);
    char* const first = static_cast<char*>(slabs.Allocate(100));
    EXPECT_EQ(slabs.Allocate(100), first + 100);
    first[0] = 'x';
    EXPECT_EQ(*static_cast<char*>(slabs.Reallocate(first, 100, 10000)), 'x');
}

}  // namespace
}  // namespace vnx::Common
