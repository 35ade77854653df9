#pragma once

#include "SDF/DocImpl.h"

namespace vnx::PDF::acroforms {

/// Some programs copy pages without entering the new widgets in their field's /Kids. Once the original page is removed,
/// nobody would draw a new answer on the copy.
class CopiedWidgets : public SDF::DocAttachment {
public:
    void OnPageRemoved(const SDF::Obj& page);

    /// Enters them where no page shows a widget that the field lists. To be called before a new answer, and before a
    /// save, since afterwards nobody knows of the removed pages.
    static void List(SDF::SDFDoc& doc);

private:
    bool m_are_due = false;
};

}  // namespace vnx::PDF::acroforms
