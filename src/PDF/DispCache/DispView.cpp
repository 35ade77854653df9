/*
 * Passes segments from one recorder to waiting readers and tells whether a finished list suits
 * other resources. Each reader asks by index, so all of them see the same sequence at their own
 * pace.
 */
#include "PDF/DispCache/DispView.h"

#include <chrono>

namespace vnx::PDF {

bool DispView::Serves(const ContentResources& resources) const {
    const size_t size = resources.Size(), own_size = m_resources.Size();
    // The innermost resources are enough if the recording never looked further. Until it is
    // complete the flag is true, so all levels must match. Both stacks need at least one level.
    if (!m_needs_outer_resources)
        return resources.GetAt(size - 1) == m_resources.GetAt(own_size - 1);
    for (size_t i = 0; i < size && size == own_size; ++i)
        if (resources.GetAt(i) != m_resources.GetAt(i))
            return false;
    return size == own_size;
}

Common::ByteSpan DispView::GetSegment(size_t index, const Common::CancelFlag* cancel) {
    constexpr std::chrono::milliseconds e_cancel_latency(10);  // setting a flag wakes nobody
    std::unique_lock lock(m_mutex);
    while (index >= m_segments.size() && m_state == e_recording && !Common::IsCancelled(cancel))
        m_changed.wait_for(lock, e_cancel_latency);
    // A segment that is there is handed out even after an abort or a cancel.
    return index < m_segments.size() ? m_segments[index] : Common::ByteSpan();
}

void DispView::Publish(Common::ByteSpan segment) {
    const std::lock_guard lock(m_mutex);
    m_segments.push_back(segment);
    m_changed.notify_all();
}

const DispRecord::SharedOperands* DispView::Keep(DispRecord::SharedOperands operands) {
    // A deque doesn't move its elements when it grows at the end, so addresses in earlier records
    // stay good.
    return &m_kept.emplace_back(std::move(operands));
}

void DispView::SetComplete(bool needs_outer_resources) {
    m_needs_outer_resources = needs_outer_resources;
    End(e_complete);
}

void DispView::End(State state) {
    // With the state changed under the mutex, no reader can miss the notification between its
    // check and its wait.
    const std::lock_guard lock(m_mutex);
    m_state = state;
    m_changed.notify_all();
}

}  // namespace vnx::PDF
