#include <gtest/gtest.h>

#include "Filters/AESDecryptFilter.h"
#include "Filters/AESEncryptFilter.h"
#include "Filters/MemoryFilter.h"

namespace vnx::Filters {
namespace {

using Bytes = std::vector<uint8_t>;

template <class Cipher>
Bytes Through(const Bytes& data) {
    Cipher cipher(MemoryFilter::FromCopy(data), Bytes(32, 7));
    return ReadAll(cipher);
}

TEST(AESDecryptFilter, UndoesEncryptionAroundTheWindowSize) {
    constexpr size_t window = BufFilter::e_default_size;
    for (const size_t size : {size_t{0}, size_t{15}, size_t{16}, window - 16, window - 1, window, 2 * window + 5}) {
        const Bytes plain(size, 3), encrypted = Through<AESEncryptFilter>(plain);
        EXPECT_EQ(encrypted.size(), size / 16 * 16 + 32) << size;
        EXPECT_EQ(Through<AESDecryptFilter>(encrypted), plain) << size;
    }
}

TEST(AESDecryptFilter, KeepsTheWholeBlocksOfDataThatIsCutShort) {
    Bytes encrypted = Through<AESEncryptFilter>(Bytes(100, 'x'));
    encrypted.resize(16 + 48 + 7);
    EXPECT_EQ(Through<AESDecryptFilter>(encrypted), Bytes(48, 'x'));
    EXPECT_EQ(Through<AESDecryptFilter>(Bytes(9)), Bytes());
}

}  // namespace
}  // namespace vnx::Filters
