#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <vector>

#include "Common/ByteSpan.h"
#include "Common/CancelFlag.h"
#include "PDF/Content/ContentResources.h"
#include "PDF/DispCache/DispRecord.h"

namespace vnx::PDF {

/// The display list of one piece of content. One thread records it while any number read what is there so far.
class DispView {
public:
    enum State { e_recording, e_complete, e_aborted };

    /// Names are resolved in `resources`, whose innermost are the content's own.
    DispView(SDF::Obj* content, const ContentResources& resources) : mp_content(content), m_resources(resources) {}

    SDF::Obj* GetContent() const { return mp_content; }
    const ContentResources& GetResources() const { return m_resources; }
    State GetState() const { return m_state; }
    /// Whether names mean the same under those resources.
    bool Serves(const ContentResources& resources) const;

    /// Whole records, waiting for them if need be. Empty when there are no more, or on a cancel.
    Common::ByteSpan GetSegment(size_t index, const Common::CancelFlag* cancel);

    // For the recorder.

    void Publish(Common::ByteSpan segment);
    /// Good as long as the view.
    const DispRecord::SharedOperands* Keep(DispRecord::SharedOperands operands);
    void SetComplete(bool needs_outer_resources);
    void SetAborted() { End(e_aborted); }

private:
    void End(State state);

    SDF::Obj* mp_content;
    const ContentResources m_resources;
    std::deque<DispRecord::SharedOperands> m_kept;
    std::atomic<bool> m_needs_outer_resources = true;

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::atomic<State> m_state = e_recording;
    std::vector<Common::ByteSpan> m_segments;
};

}  // namespace vnx::PDF
