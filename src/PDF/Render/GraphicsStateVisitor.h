#pragma once

#include <unordered_set>

#include "Common/CancelFlag.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

/// Looks for a blend mode other than Normal in all that a page's resources lead to, annotations and other pages apart.
class GraphicsStateVisitor {
public:
    explicit GraphicsStateVisitor(const Common::CancelFlag* cancel = nullptr) : mp_cancel(cancel) {}

    /// `resources` may be null.
    void Visit(const SDF::Obj* resources);

    bool HasFound() const { return m_has_found; }
    /// It does, or there were too many objects to tell.
    bool MayUseBlending() const { return m_has_found || m_has_given_up; }

private:
    bool Enter(const SDF::Obj& obj);
    bool LeadsOffThePage(const SDF::Obj& dict);

    const Common::CancelFlag* mp_cancel;
    std::unordered_set<const SDF::Obj*> m_visited;
    bool m_has_found = false;
    bool m_has_given_up = false;
    bool m_has_seen_page = false;
};

}  // namespace vnx::PDF
