#include "PDF/PageIterator.h"

#include <algorithm>
#include <unordered_set>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "PDF/Pages/PageTree.h"
#include "PDF/Pages/PageTreeCache.h"
#include "SDF/StandIns.h"

namespace vnx::PDF {

using namespace PageTree;
using SDF::Obj;

namespace {

/// Steps forward onto index 0.
constexpr uint32_t e_before_first = UINT32_MAX;

/// For a kid that was counted as one page. Where it is a node after all, its first page stands for it.
Obj* GetPage(Obj* kid) {
    Obj* page = FindFirstPage(kid);
    return page ? page : SDF::GetPlaceholderPage(kid->GetDoc()->GetImpl(), *kid);
}

}  // namespace

PageIterator::PageIterator(Obj* root, int page_number) : mp_root(SDF::Identity(root)) {
    Obj* page = mp_root ? Find(page_number) : nullptr;
    m_page_number = page ? page_number : 0;
    m_page = Page(page ? page : mp_root);
}

uint32_t PageIterator::GetKidsIndex(int stack_idx) const {
    VNX_CHECK(stack_idx >= 0 && stack_idx < std::ssize(m_page_pos), "Invalid index in Kids index stack.");
    return m_page_pos[stack_idx].kid_index;
}

uint32_t PageIterator::GetLastKidsIndex() const {
    VNX_CHECK(!m_page_pos.empty(), "Kids stack is empty.");
    return m_page_pos.back().kid_index;
}

bool PageIterator::CanDescend(const std::vector<Level>& path, const Obj* node) {
    return path.size() < Common::Limits::e_max_page_tree_depth &&
           std::ranges::find(path, node, &Level::node) == path.end();
}

void PageIterator::increment() {
    VNX_CHECK(m_page.GetSDFObj() && m_page_number > 0, "Invalid increment operation");
    Obj* next = m_page_number < GetPageCount(mp_root) ? StepToLeaf(+1) : nullptr;
    m_page_number = next ? m_page_number + 1 : 0;
    m_page = Page(next ? next : mp_root);
}

void PageIterator::decrement() {
    VNX_CHECK(m_page.GetSDFObj() && m_page_number != 1, "Invalid decrement operation");
    if (m_page_number == 0) {
        m_page_number = GetPageCount(mp_root);
        m_page = Page(Find(m_page_number));
        return;
    }
    m_page = Page(StepToLeaf(-1));
    VNX_CHECK(m_page.GetSDFObj(), "Invalid decrement operation");
    --m_page_number;
}

Obj* PageIterator::Find(int page_number) {
    m_page_pos.clear();
    if (page_number < 1)
        return nullptr;
    if (!mp_root->FindArray("Kids")) {
        VNX_CHECK(page_number == 1 && mp_root->FindName("Type") == "Page", "Page root is not valid.");
        return mp_root;
    }
    PageTreeCache& cache = PageTreeCache::Of(mp_root);
    for (Obj* node = mp_root; CanDescend(m_page_pos, node);) {
        const auto kid = cache.FindKid(mp_root, node, page_number);
        if (!kid)
            break;
        m_page_pos.push_back({kid->index, node});
        page_number -= kid->pages_before;
        node = GetKid(node, kid->index);
        if (kid->is_page || IsPageNode(node))
            return GetPage(node);
    }
    return nullptr;
}

Obj* PageIterator::StepToLeaf(int direction) {
    std::unordered_set<const Obj*> entered;  // and left without a page: nodes shared by many parents are searched once
    while (!m_page_pos.empty()) {
        Level& level = m_page_pos.back();
        const uint32_t index = level.kid_index + direction;
        if (index >= GetKids(level.node).size()) {
            if (m_page_pos.size() == 1)
                break;
            m_page_pos.pop_back();
            continue;
        }
        level.kid_index = index;
        if (PageTreeCache::Of(mp_root).IsLeftOut(level.node, index))
            continue;
        Obj* kid = GetKid(level.node, index);
        if (IsPageNode(kid) || PageTreeCache::Of(mp_root).HasOnlyPages(level.node))
            return GetPage(kid);
        if (CanDescend(m_page_pos, kid) && entered.insert(kid).second)
            m_page_pos.push_back({direction > 0 ? e_before_first : static_cast<uint32_t>(GetKids(kid).size()), kid});
    }
    return nullptr;
}

}  // namespace vnx::PDF
