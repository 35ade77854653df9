#include "PDF/Flatten/FormerResources.h"

#include "PDF/Pages/ResourceUsageScanner.h"
#include "SDF/Damage.h"

namespace vnx::PDF::Flatten {

void FormerResources::Note(const SDF::Obj& resources) {
    const std::vector<SDF::Obj*> listed = ListPaintedResources(&resources);
    m_painted.insert(listed.begin(), listed.end());
}

void FormerResources::EraseUnused(SDF::SDFDoc& doc) {
    const FormerResources* former = doc.GetImpl().FindAttachment<FormerResources>();
    if (!former)
        return;
    // Where a page can't be read, nobody knows what it draws, and all stays.
    SDF::SurviveDamage(*doc.GetTrailer(), [&] { RemoveUnusedResources(doc, former->m_painted); });
    doc.GetImpl().DropAttachment<FormerResources>();
}

}  // namespace vnx::PDF::Flatten
