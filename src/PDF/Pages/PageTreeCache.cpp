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
    Obj* node = path.back().node;
    const size_t kid_count = PageTree::GetKids(node).size();
    while (true) {
        auto lock = Common::LockBriefly(m_mutex);
        DropIfStale();
        const std::vector<int>& totals = m_running_totals[node];
        const size_t counted = totals.size();
        const int total = totals.empty() ? 0 : totals.back();
        if (total >= n || counted >= kid_count) {
            const auto found = std::ranges::lower_bound(totals, n);
            if (found == totals.end())
                return std::nullopt;
            return KidPosition{static_cast<uint32_t>(found - totals.begin()), found == totals.begin() ? 0 : found[-1]};
        }
        lock.unlock();

        // The kid may have to be loaded, and others needn't wait for that.
        Obj* kid = PageTree::GetKid(node, counted);
        const bool is_counted = PageTree::IsPageNode(kid) || PageIterator::CanDescend(path, kid);
        const int pages = is_counted ? PageTree::CountPages(kid) : 0;

        lock.lock();
        DropIfStale();
        if (std::vector<int>& now = m_running_totals[node]; now.size() == counted)
            now.push_back(std::min(total + pages, Common::Limits::e_max_pages));
    }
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
