#include "Crypto/Random.h"

#include <sys/random.h>

#include <cerrno>

#include "Common/Exception.h"

namespace vnx::Common {

void FillRandom(std::span<uint8_t> bytes) {
    while (!bytes.empty()) {
        const ssize_t count = getrandom(bytes.data(), bytes.size(), 0);
        if (count < 0 && errno == EINTR)
            continue;
        VNX_CHECK(count > 0, "The system gives no random numbers");
        bytes = bytes.subspan(count);
    }
}

}  // namespace vnx::Common
