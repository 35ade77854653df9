#include <gtest/gtest.h>

#include <thread>

#include "PDF/PDFDoc.h"
#include "PDF/PDFDocLock.h"

namespace vnx::PDF {
namespace {

TEST(PDFDocLock, ReleasesOnceAndSaysSo) {
    struct Counter : PDFDocLock::ReleaseTarget {
        void OnLockReleased() noexcept override { ++releases; }
        int releases = 0;
    } counter;
    PDFDoc doc;
    const auto others_can_read = [&doc] {
        bool can = false;
        std::jthread([&] { can = PDFDocLock(&doc, 0, false).IsLocked(); }).join();
        return can;
    };
    {
        PDFDocLock first(&doc, true);
        first.SetReleaseTarget(&counter);
        PDFDocLock second(std::move(first));
        EXPECT_TRUE(second.TryLock());
        EXPECT_FALSE(others_can_read());
    }
    EXPECT_EQ(counter.releases, 1);
    EXPECT_TRUE(others_can_read());
    EXPECT_FALSE(PDFDocLock(nullptr, true).IsLocked());
}

}  // namespace
}  // namespace vnx::PDF
