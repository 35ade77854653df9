#include "PDF/Redact/Aftermath.h"

#include <algorithm>

#include "PDF/PDFDoc.h"
#include "PDF/PageIterator.h"
#include "PDF/Pages/ResourceUsageScanner.h"
#include "PDF/Redact/PageError.h"
#include "PDF/Redact/PageTraces.h"
#include "PDF/Struct/ObjectReferences.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Redact {
namespace {

/// Shared resources may still name what no page draws any more.
void EraseUnusedContent(SDF::SDFDoc& doc) {
    ResourceUsageScanner scanner;
    const PageIterator end = IMPL_VNX_PDFDocPageEnd(doc);
    for (PageIterator page = IMPL_VNX_PDFDocPageBegin(doc); page != end; ++page)
        WorkOnPage(page.GetPageNumber(), [&] { scanner.ScanPage(*page, /*may_prune=*/true); });
    scanner.EraseUnused();
    scanner.EmptyUnusedPatterns();
}

}  // namespace

/// For an element without content. Some programs draw pictures outside their tags, which then say by a box where they
/// lie, if at all.
bool Aftermath::MayTellOfLoss(const SDF::Obj& element) const {
    const SDF::Obj* const page = element.FindObj("Pg");
    const auto found = page ? m_areas.find(SDF::Identity(page)) : m_areas.end();
    if (found == m_areas.end())
        return false;
    SDF::Obj* const attributes = element.FindObj("A");
    for (const SDF::Obj* owned : OneOrMany(attributes))
        if (SDF::Obj* const box = FindEntry(owned, "BBox"); StartsWithNumbers(box, 4))
            return std::ranges::any_of(
                found->second, [&](const AreaFinder& areas) { return ClassifyBox(Rect(box), areas) != e_untouched; });
    return true;
}

void Aftermath::Erase(SDF::SDFDoc& doc) {
    Aftermath* aftermath = doc.GetImpl().FindAttachment<Aftermath>();
    if (!aftermath)
        return;
    Struct::EraseReferencesTo(doc, aftermath->m_gone_objects,
                              [&](const SDF::Obj& element) { return aftermath->MayTellOfLoss(element); });
    EraseUnusedInheritedResources(doc);
    EraseUnusedContent(doc);
    aftermath->m_font_traces.Erase();
    aftermath->m_shape_traces.Erase();
    doc.GetImpl().DropAttachment<Aftermath>();
}

}  // namespace vnx::PDF::Redact
