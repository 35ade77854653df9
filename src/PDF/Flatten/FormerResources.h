#pragma once

#include <unordered_set>

#include "SDF/DocImpl.h"

namespace vnx::PDF::Flatten {

/// The pictures, forms and patterns that flattened pages named in their resources. Other pages may share these, and
/// would go on naming what none of them draws: what a mask had hidden, perhaps. The next save takes it out.
class FormerResources : public SDF::DocAttachment {
public:
    /// Before the page gets resources of its own.
    void Note(const SDF::Obj& resources);
    void BeforeFree(const SDF::Indirect& record) override { m_painted.erase(&record); }

    /// Does nothing for a document that has none.
    static void EraseUnused(SDF::SDFDoc& doc);

private:
    std::unordered_set<const SDF::Obj*> m_painted;
};

}  // namespace vnx::PDF::Flatten
