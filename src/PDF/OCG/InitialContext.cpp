#include "PDF/OCG/InitialContext.h"

#include <mutex>
#include <optional>

#include "PDF/PDFDoc.h"
#include "PDF/Utility/Entries.h"
#include "SDF/CacheIdentifier.h"
#include "SDF/DocImpl.h"
#include "SDF/ObjGraph.h"

namespace vnx::PDF::OCG {

namespace {

/// Documents can have a layer for each of their pages, so that no page has the time to look at all.
class ContextCache : public SDF::DocAttachment {
public:
    std::unique_ptr<Context> MakeCopy(SDF::SDFDoc& doc, bool for_viewing) {
        const std::lock_guard lock(m_mutex);
        const uint64_t change_count = doc.GetImpl().GetWatchedChangeCount();
        if (m_change_count != change_count) {
            Read(doc);
            m_change_count = change_count;
        }
        const std::optional<Context>& context = for_viewing ? m_viewing : m_initial;
        return context ? std::make_unique<Context>(*context) : nullptr;
    }

private:
    void Read(SDF::SDFDoc& doc) {
        Watched(doc.GetRoot());
        if (const SDF::Obj* properties = doc.GetRoot()->FindObj("OCProperties"))
            for (SDF::Indirect* part : SDF::CollectReachable(
                     *properties, [](const SDF::Indirect& part) { return !SDF::IsPageTreeNode(part); }))
                part->Watch();
        m_initial.reset();
        m_viewing.reset();
        if (!IMPL_VNX_PDFDocHasOC(doc))
            return;
        m_initial.emplace(Config(IMPL_VNX_PDFDocGetOCGConfig(doc)));
        m_viewing = m_initial;
        m_viewing->ApplyAutoStates(Context::e_view);
    }

    std::mutex m_mutex;
    std::optional<uint64_t> m_change_count;
    std::optional<Context> m_initial, m_viewing;
};

}  // namespace

std::unique_ptr<Context> MakeInitialContext(SDF::SDFDoc& doc) {
    return doc.GetImpl().GetAttachment<ContextCache>().MakeCopy(doc, false);
}

std::unique_ptr<Context> MakeViewingContext(SDF::SDFDoc& doc) {
    return doc.GetImpl().GetAttachment<ContextCache>().MakeCopy(doc, true);
}

}  // namespace vnx::PDF::OCG
