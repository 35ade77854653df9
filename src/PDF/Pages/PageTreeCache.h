#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <vector>

#include "PDF/PageIterator.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {

/// What has been counted in a document's page tree, so that going from number to page and back takes no new count.
/// It reads no further than it is asked, and forgets everything when the tree changes. Any thread may ask.
class PageTreeCache : public SDF::DocAttachment {
public:
    struct KidPosition {
        uint32_t index;
        int pages_before;
    };

    explicit PageTreeCache(SDF::DocImpl& doc) : m_doc(doc) {}
    static PageTreeCache& Of(const SDF::Obj* node);

    /// The kid that holds the n-th page below the last node of `path`, going by the counts that the kids claim.
    std::optional<KidPosition> FindKid(const std::vector<PageIterator::Level>& path, int n);

    /// 0 for a page that is not in the tree.
    int GetPageNumber(SDF::Obj* root, const SDF::Obj* page);

private:
    void DropIfStale();

    SDF::DocImpl& m_doc;
    std::recursive_mutex m_mutex;
    uint64_t m_change_count = 0;
    /// For each node, the pages up to and including each of its first kids.
    std::unordered_map<const SDF::Obj*, std::vector<int>> m_running_totals;

    const SDF::Obj* mp_numbered_root = nullptr;
    std::unordered_map<const SDF::Obj*, int> m_page_numbers;
    PageIterator m_first_unnumbered;
};

}  // namespace vnx::PDF
