#pragma once

#include "SDF/DocImpl.h"

namespace vnx::SDF {

/// An attachment that works on its document on other threads. They need the other attachments, so this ends them before
/// any of those goes.
struct DocWorker : DocAttachment {
    /// Waits for work that is under way.
    virtual void End() = 0;
};

}  // namespace vnx::SDF
