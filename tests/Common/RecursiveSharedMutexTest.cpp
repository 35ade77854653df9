#include <future>
#include <shared_mutex>
#include <thread>

#include "Common/RecursiveSharedMutex.h"
#include "Support/Expect.h"

namespace vnx::Common {
namespace {

template <class Lock>
bool OtherThreadGets(RecursiveSharedMutex& mutex) {
    return std::async(std::launch::async, [&] { return Lock(mutex, std::try_to_lock).owns_lock(); }).get();
}
constexpr auto OtherCanRead = OtherThreadGets<std::shared_lock<RecursiveSharedMutex>>;
constexpr auto OtherCanWrite = OtherThreadGets<std::unique_lock<RecursiveSharedMutex>>;

TEST(RecursiveSharedMutex, WriterThatAlsoReadsStaysAReader) {
    RecursiveSharedMutex mutex;
    mutex.lock();
    mutex.lock();
    mutex.lock_shared();
    mutex.unlock();
    EXPECT_FALSE(OtherCanRead(mutex));
    mutex.unlock();
    EXPECT_TRUE(OtherCanRead(mutex));
    EXPECT_FALSE(OtherCanWrite(mutex));

    EXPECT_FAILS(mutex.lock(), "is not allowed when owning a read lock");
    EXPECT_FAILS(mutex.unlock(), "This thread does not have an exclusive lock.");
    mutex.unlock_shared();
    EXPECT_FAILS(mutex.unlock_shared(), "This thread does not have a read lock.");
    EXPECT_TRUE(OtherCanWrite(mutex));
}

TEST(RecursiveSharedMutex, WriterThatGivesUpLetsReadersIn) {
    RecursiveSharedMutex mutex;
    const std::shared_lock reading(mutex);
    auto writer = std::async(std::launch::async, [&] { return mutex.timed_lock(50); });
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    std::jthread([&] { const std::shared_lock also_reading(mutex); });
    EXPECT_FALSE(writer.get());
}

TEST(RecursiveSharedMutex, KeepsWritersApart) {
    RecursiveSharedMutex mutex;
    int counter = 0;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int step = 0; step < 500; ++step) {
                std::unique_lock writing(mutex);
                const int mine = ++counter;
                const std::shared_lock reading(mutex);
                writing.unlock();
                ASSERT_EQ(counter, mine);
            }
        });
    threads.clear();
    EXPECT_EQ(counter, 2000);
}

}  // namespace
}  // namespace vnx::Common
