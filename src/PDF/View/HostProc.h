#pragma once

#include <mutex>
#include <utility>

namespace vnx::PDF {

/// A procedure of the host's, which may change it while another thread is about to call it.
template <class Proc>
class HostProc {
public:
    void Set(Proc proc, void* data) {
        const std::lock_guard lock(m_mutex);
        m_proc = proc;
        mp_data = data;
    }
    std::pair<Proc, void*> Get() const {
        const std::lock_guard lock(m_mutex);
        return {m_proc, mp_data};
    }

private:
    mutable std::mutex m_mutex;
    Proc m_proc = nullptr;
    void* mp_data = nullptr;
};

}  // namespace vnx::PDF
