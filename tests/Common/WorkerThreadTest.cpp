#include <gtest/gtest.h>

#include <atomic>
#include <vector>

#include "Common/WorkerThread.h"

namespace vnx::Common {
namespace {

TEST(WorkerThread, DoesItsJobsInOrderWhateverTheyThrow) {
    std::vector<int> done;
    WorkerThread thread;
    thread.Post([&] { done.push_back(1); });
    thread.Post([] { throw 5; });
    thread.Post([&] {
        thread.Wait();  // would never end if it waited for itself
        done.push_back(2);
    });
    thread.Wait();
    EXPECT_EQ(done, (std::vector{1, 2}));
    EXPECT_TRUE(thread.IsIdle());
}

TEST(WorkerThread, StopsAfterTheJobAtHand) {
    std::atomic<bool> has_begun = false, is_second_dropped = false, is_second_done = false;
    WorkerThread thread;
    thread.Post([&] {
        has_begun = true;
        while (!is_second_dropped)
            std::this_thread::yield();
    });
    const auto drop = [&](int*) { is_second_dropped = true; };
    thread.Post([&, dropped = std::shared_ptr<int>(nullptr, drop)] { is_second_done = true; });
    while (!has_begun)
        std::this_thread::yield();
    thread.Stop();
    thread.Post([&] { is_second_done = true; });
    EXPECT_FALSE(is_second_done);
}

TEST(RunContained, TellsWhatWentWrong) {
    EXPECT_EQ(RunContained([] {}), std::nullopt);
    EXPECT_EQ(RunContained([] { throw std::runtime_error("lost"); }), "lost");
    EXPECT_EQ(RunContained([] { throw 5; }), "Unknown error");
}

}  // namespace
}  // namespace vnx::Common
