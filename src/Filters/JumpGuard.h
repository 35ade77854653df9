#pragma once

#include <csetjmp>
#include <exception>
#include <utility>

#include "Common/MemoryWatch.h"

namespace vnx::Filters {

/// The way out of a C library whose error handler must not return, and whose frames no exception may cross.
class JumpGuard {
public:
    /// Runs calls into the library; `calls` must hold no object with a destructor. False when the library failed.
    /// What one of our callbacks threw is thrown on from here, and a want of memory as `std::bad_alloc`.
    template <class Calls>
    [[nodiscard]] bool Run(Calls&& calls) {
        const Common::MemoryWatch memory;
        if (setjmp(m_jump) == 0) {
            calls();
            return true;
        }
        if (m_thrown)
            std::rethrow_exception(std::exchange(m_thrown, nullptr));
        memory.Check();
        return false;
    }

    /// For the library's error handler.
    [[noreturn]] void Fail() { std::longjmp(m_jump, 1); }

    /// For callbacks that do what may throw.
    template <class Work>
    void InCallback(Work&& work) {
        try {
            return work();
        } catch (...) {
            m_thrown = std::current_exception();
        }
        Fail();
    }

private:
    std::jmp_buf m_jump;
    std::exception_ptr m_thrown;
};

}  // namespace vnx::Filters
