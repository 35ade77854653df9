#include "PDF/Pages/PageTreeCache.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/LockBriefly.h"
#include "PDF/Pages/PageTree.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

using SDF::Obj;

PageTreeCache& PageTreeCache::Of(const Obj* node) { return node->GetDoc()->GetImpl().GetAttachment<PageTreeCache>(); }

std::optional<PageTreeCache::KidPosition> PageTreeCache::FindKid(const std::vector<PageIterator::Level>& path, int n) {
    const auto lock = Common::LockBriefly(m_mutex);
    DropIfStale();

    Obj* node = path.back().node;
    const size_t kid_count = PageTree::GetKids(node).size();
    std::vector<int>& totals = m_running_totals[node];
    for (int total = totals.empty() ? 0 : totals.back(); total < n && totals.size() < kid_count;) {
        Obj* kid = PageTree::GetKid(node, totals.size());
        if (PageTree::IsPageNode(kid) || PageIterator::CanDescend(path, kid))
            total = std::min(total + PageTree::CountPages(kid), Common::Limits::e_max_pages);
        totals.push_back(total);
    }

    const auto found = std::ranges::lower_bound(totals, n);
    if (found == totals.end())
        return std::nullopt;
    return KidPosition{static_cast<uint32_t>(found - totals.begin()), found == totals.begin() ? 0 : found[-1]};
}

int PageTreeCache::GetPageNumber(Obj* root, const Obj* page) {
    const std::lock_guard lock(m_mutex);
    DropIfStale();
    if (mp_numbered_root != root) {
        m_page_numbers.clear();
        m_first_unnumbered = PageIterator(root, PageTree::GetPageCount(root) > 0 ? 1 : 0);
        mp_numbered_root = root;
    }

    page = SDF::Identity(page);
    for (PageIterator& it = m_first_unnumbered; !m_page_numbers.contains(page); ++it) {
        if (it.GetPageNumber() == 0)
            return 0;
        m_page_numbers.try_emplace(it->GetSDFObj(), it.GetPageNumber());
    }
    return m_page_numbers[page];
}

void PageTreeCache::DropIfStale() {
    if (m_change_count == m_doc.GetWatchedChangeCount())
        return;
    m_change_count = m_doc.GetWatchedChangeCount();
    m_running_totals = {};
    mp_numbered_root = nullptr;
}

}  // namespace vnx::PDF
