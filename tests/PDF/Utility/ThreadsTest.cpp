#include <atomic>

#include "PDF/Utility/Threads.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

TEST(Threads, ThrowOnWhatOneCallThrows) {
    std::atomic<int> calls = 0;
    EXPECT_FAILS(RunOnThreads(4, [&] { VNX_CHECK(++calls != 2, "Disk full"); }), "Disk full");
}

}  // namespace
}  // namespace vnx::PDF
