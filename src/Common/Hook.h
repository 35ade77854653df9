#pragma once

#include <atomic>
#include <utility>

#include "Common/Exception.h"

namespace vnx::Common {

template <class Signature>
class Hook;

/// A call from a lower layer into a higher one. The lower declares it, the higher fills it at start-up:
///
///     inline Common::Hook<void(SDFDoc&)> drop_caches;
///     SDF::drop_caches.Set(&DropCaches);
template <class Result, class... Args>
class Hook<Result(Args...)> {
public:
    using Function = Result (*)(Args...);

    void Set(Function function) { m_function.store(function, std::memory_order_release); }

    /// Whether it is filled.
    explicit operator bool() const { return m_function.load(std::memory_order_acquire) != nullptr; }

    /// Throws unless it is filled.
    Result operator()(Args... args) const {
        const Function function = m_function.load(std::memory_order_acquire);
        VNX_CHECK(function, "The library has not been initialized");
        return function(std::forward<Args>(args)...);
    }

private:
    std::atomic<Function> m_function = nullptr;
};

}  // namespace vnx::Common
