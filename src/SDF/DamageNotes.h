#pragma once

#include <mutex>

#include "SDF/Damage.h"
#include "SDF/DocImpl.h"

namespace vnx::SDF {

/// The notes of one document. It has them from the start, so that readers find them without a lock.
class DamageNotes : public DocAttachment {
public:
    void Add(DamageNote note);
    std::vector<DamageNote> Get() const;
    void Clear();

private:
    mutable std::mutex m_mutex;
    std::vector<DamageNote> m_notes;
};

}  // namespace vnx::SDF
