#include "Platform/Isolation.h"
#include "Support/Expect.h"

namespace vnx::Platform {
namespace {

using Bytes = std::vector<uint8_t>;

TEST(Isolation, TellsHowTheWorkEnded) {
    EXPECT_EQ(RunIsolated([] { return Bytes(100'000, 7); }, 9), Bytes(100'000, 7));
    EXPECT_EQ(RunIsolated([]() -> Bytes { std::abort(); }, 9), std::nullopt);
    EXPECT_FAILS(RunIsolated([]() -> Bytes { VNX_THROW("from the other side"); }, 9), "from the other side");
}

}  // namespace
}  // namespace vnx::Platform
