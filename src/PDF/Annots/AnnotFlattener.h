#pragma once

#include <optional>
#include <unordered_set>

#include "PDF/Annot.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"

namespace vnx::PDF::Annots {

/// Makes annotations part of the content of their page, the first one lowest, as viewers show them.
/// They share one content stream, and page and annotations change only at Finish.
class AnnotFlattener {
public:
    explicit AnnotFlattener(const Page& page) : m_page(page) {}

    /// The page must list it. That isn't checked: it may list 100,000. One that shows nothing is merely taken off it.
    void Add(Annot annot);
    void Finish();

private:
    void Draw(SDF::Obj& appearance, const Common::Matrix2D& placement, SDF::Obj* layer);

    Page m_page;
    ElementBuilder m_builder;
    std::optional<ElementWriter> m_writer;  // once there is something to draw
    std::unordered_set<const SDF::Obj*> m_added;
};

/// To be called before all pages are flattened: what goes from the list of one would be missing on others that share
/// it.
void SeparateAnnotLists(SDF::SDFDoc& doc);

}  // namespace vnx::PDF::Annots
