#include "PDF/Pages/SharedResources.h"

#include "PDF/PDFDoc.h"
#include "PDF/Pages/PageTree.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF {

using SDF::Obj;

bool SharedResources::AreIn(std::span<Obj* const> pages) {
    const std::lock_guard lock(m_mutex);
    if (!m_has_unseen_pages && m_change_count != m_doc.GetChangeCount()) {
        const size_t due = IMPL_VNX_PDFDocGetPageCount(m_doc.GetOwner()) + m_users.size();
        if (m_change_count && due > e_worth_a_look * pages.size() && (m_counted_again += due) > e_max_counted_again)
            return true;
        m_users.clear();
        for (PageIterator page = IMPL_VNX_PDFDocPageBegin(m_doc.GetOwner()); page.GetPageNumber() > 0; ++page) {
            m_has_unseen_pages |= FindEntry(page->GetSDFObj(), PageTree::e_placeholder_key) != nullptr;
            Count(*page, 1, m_users);
        }
        m_change_count = m_doc.GetChangeCount();
    }
    if (m_has_unseen_pages)
        return true;

    Users own;
    for (Obj* page : pages)
        Count(Page(page), page->FindObj("Parent") ? 1 : 0, own);  // it may not be in the tree
    return std::ranges::any_of(own, [this](const auto& listed) {
        const auto all = m_users.find(listed.first);
        return all != m_users.end() && all->second > listed.second;
    });
}

void SharedResources::Count(const Page& page, int count, Users& users) {
    const Obj* const resources = page.FindInheritedAttribute("Resources");
    for (const char* key : {"Shading", "XObject"}) {
        const Obj* const list = FindEntry(resources, key, Obj::e_dict);
        if (!list)
            continue;
        const auto [known, is_new] = users.try_emplace(SDF::Identity(list), 0);
        known->second += count;
        if (is_new)
            for (const auto [name, resource] : list->Entries())
                users[SDF::Identity(resource)] += count;
    }
}

}  // namespace vnx::PDF
