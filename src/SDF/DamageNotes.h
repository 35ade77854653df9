#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "SDF/Damage.h"
#include "SDF/DocImpl.h"

namespace vnx::SDF {

/// The notes of one document. It has them from the start, so that readers find them without a lock. A copy shares them:
/// whoever reads content may go on after the document.
class DamageNotes : public DocAttachment {
public:
    void Add(DamageNote note);
    std::vector<DamageNote> Get() const;
    void Clear();

private:
    struct List {
        std::mutex mutex;
        std::vector<DamageNote> notes;
    };
    std::shared_ptr<List> mp_list = std::make_shared<List>();
};

}  // namespace vnx::SDF
