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
    std::atomic<bool> has_begun = false, may_end = false, is_second_done = false;
    WorkerThread thread;
    thread.Post([&] {
        has_begun = true;
        while (!may_end)
            std::this_thread::yield();
    });
    thread.Post([&] { is_second_done = true; });
    while (!has_begun)
        std::this_thread::yield();
    std::thread release([&] { may_end = true; });
    thread.Stop();
    release.join();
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
