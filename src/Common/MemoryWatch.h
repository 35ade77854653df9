#pragma once

#include <cerrno>
#include <new>

namespace vnx::Common {

/// For libraries that take data for damaged, or leave a part of it out, where they get no memory. It is made before
/// such calls, and asked behind them.
class MemoryWatch {
public:
    MemoryWatch() { errno = 0; }
    /// On this thread.
    bool WasRefused() const { return errno == ENOMEM; }
    void Check() const {
        if (WasRefused())
            throw std::bad_alloc();
    }
};

}  // namespace vnx::Common
