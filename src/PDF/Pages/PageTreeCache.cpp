#include "PDF/Pages/PageTreeCache.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/LockBriefly.h"
#include "Common/ScopeExit.h"
#include "PDF/Pages/PageTree.h"
#include "SDF/CacheInvalidator.h"
#include "SDF/Damage.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

/// In larger trees, a node that counts as many pages as it has kids is believed: to load 10,000 pages for their number
/// would take as long as to open the document.
constexpr size_t e_most_kids_examined = 1000;

/// What stands below a node that is named twice is shown twice, as other programs have it. But thirty nodes that each
/// name the one before twice would make millions of pages.
constexpr int e_max_repeated_pages = 10'000;

bool IsPage(const Obj* kid) { return kid->IsDict() && PageTree::IsPageNode(kid); }

bool IsBelieved(Obj* node, std::span<Obj* const> kids) {
    return !kids.empty() && PageTree::GetOwnCount(node, -1) == std::ssize(kids) && IsPage(kids.front()) &&
           IsPage(kids.back());
}

}  // namespace

PageTreeCache::PageTreeCache(SDF::DocImpl& doc) : m_doc(doc), m_was_locked(doc.IsLocked()) {
    doc.GetCacheInvalidator().SetListener(
        this, [this](const SDF::Indirect& record) { m_is_stale = m_is_stale || m_watched.contains(&record); });
}

PageTreeCache::~PageTreeCache() { m_doc.GetCacheInvalidator().SetListener(this, nullptr); }

PageTreeCache& PageTreeCache::Of(const Obj* node) { return node->GetDoc()->GetImpl().GetAttachment<PageTreeCache>(); }

int PageTreeCache::GetPageCount(Obj* root) {
    const auto lock = Common::LockBriefly(m_mutex);
    Prepare(root);
    return m_nodes[root].page_count;
}

std::optional<PageTreeCache::KidPosition> PageTreeCache::FindKid(Obj* root, Obj* node, int n) {
    const auto lock = Common::LockBriefly(m_mutex);
    Prepare(root);
    const auto counted = m_nodes.find(node);
    if (counted == m_nodes.end() || n < 1 || n > counted->second.page_count)
        return std::nullopt;
    if (counted->second.has_only_pages)
        return KidPosition{static_cast<uint32_t>(n - 1), n - 1, true};
    const std::vector<int>& totals = counted->second.running_totals;
    const auto kid = std::ranges::lower_bound(totals, n);
    return KidPosition{static_cast<uint32_t>(kid - totals.begin()), kid == totals.begin() ? 0 : kid[-1], false};
}

bool PageTreeCache::HasOnlyPages(Obj* node) {
    const auto lock = Common::LockBriefly(m_mutex);
    const auto counted = m_nodes.find(node);
    return counted != m_nodes.end() && counted->second.has_only_pages;
}

bool PageTreeCache::IsLeftOut(Obj* node, size_t index) {
    const auto lock = Common::LockBriefly(m_mutex);
    const auto counted = m_nodes.find(node);
    if (counted == m_nodes.end() || index >= counted->second.running_totals.size())
        return false;
    const std::vector<int>& totals = counted->second.running_totals;
    return totals[index] == (index > 0 ? totals[index - 1] : 0);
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
    for (PageIterator& it = m_first_unnumbered; !m_page_numbers.contains(page);) {
        if (it.GetPageNumber() == 0)
            return 0;
        m_page_numbers.try_emplace(it->GetSDFObj(), it.GetPageNumber());
        mp_numbered_root = nullptr;  // a step that fails may have skipped a page
        ++it;
        mp_numbered_root = root;
    }
    return m_page_numbers[page];
}

// ---- Counting

void PageTreeCache::Node::Add(int pages, bool is_page, bool is_kid_readable) {
    page_count = std::min(page_count + pages, Common::Limits::e_max_pages);
    running_totals.push_back(page_count);
    has_only_pages &= is_page;
    is_readable &= is_kid_readable;
}

void PageTreeCache::DropIfStale() {
    if (!m_is_stale && m_was_locked == m_doc.IsLocked())  // the password may show more of the tree
        return;
    m_is_stale = false;
    m_was_locked = m_doc.IsLocked();
    m_nodes = {};
    m_watched = {};
    m_repetitions.reset();
    m_has_shared_nodes = false;
    mp_numbered_root = nullptr;
}

void PageTreeCache::Prepare(Obj* root) {
    DropIfStale();
    if (m_nodes.contains(root))
        return;
    Common::ScopeExit forget([this] { m_is_stale = true; });  // what a file that can't be read leaves half counted
    Count(root);
    forget.Dismiss();
}

void PageTreeCache::Count(Obj* root) {
    CountNodes(root);
    if (m_repetitions || m_nodes[root].page_count <= e_max_repeated_pages)
        return;
    m_nodes = {};
    m_repetitions.emplace(Repetitions{.spare = e_max_repeated_pages});
    CountNodes(root);
    if (m_repetitions->has_ended)
        SDF::NoteDamage(*root, {"The page tree repeats its pages without end, and only some of that is shown"});
    else
        m_repetitions.reset();
}

void PageTreeCache::CountNodes(Obj* root) {
    struct Level {
        Obj* node;
        std::span<Obj* const> kids;
        Node counted;
    };
    std::vector<Level> path;
    size_t examined = 0;
    const auto enter = [&](Obj* node) {
        Node& counted = m_nodes[node];  // without pages until it is done: a node may lie below itself
        const auto kids = WatchKids(node);
        examined += kids.size();
        if (examined <= e_most_kids_examined || !IsBelieved(node, kids)) {
            path.push_back({node, kids, {}});
        } else if (!m_repetitions) {
            counted.page_count = static_cast<int>(kids.size());
        } else {
            Node pages;
            for (const Obj* kid : kids)
                AddPages(pages, kid, 1, true, true);
            Store(node, std::move(pages));
        }
    };

    m_are_nodes_correct = false;
    for (enter(root); !path.empty();) {
        Level& level = path.back();
        if (level.counted.running_totals.size() == level.kids.size()) {
            Store(level.node, std::move(level.counted));
            path.pop_back();
            continue;
        }
        Obj* kid = level.kids[level.counted.running_totals.size()];
        const bool must_enter = kid->IsDict() && !PageTree::IsPageNode(kid) && !m_nodes.contains(kid) &&
                                path.size() < Common::Limits::e_max_page_tree_depth;
        if (must_enter) {
            enter(kid);  // and then comes back to add what was found
            continue;
        }
        if (const auto known = m_nodes.find(kid); known != m_nodes.end())
            m_has_shared_nodes |= std::exchange(known->second.is_named, true);
        AddKid(level.counted, kid);
    }
}

/// A gap in the tree counts as a page, which keeps the numbers of the others.
void PageTreeCache::AddKid(Node& node, Obj* kid) {
    if (!kid->IsDict() || PageTree::IsPageNode(kid))
        return AddPages(node, kid, 1, true, kid->IsDict() || !kid->IsIndirect() || kid->IsFree());
    const auto counted = m_nodes.find(kid);
    if (counted == m_nodes.end())
        node.Add(0, false, false);
    else
        AddPages(node, kid, counted->second.page_count, false, counted->second.is_readable);
}

void PageTreeCache::AddPages(Node& node, const Obj* kid, int pages, bool is_page, bool is_readable) {
    if (m_repetitions && !m_repetitions->named.insert(kid).second) {
        if (pages > m_repetitions->spare) {
            m_repetitions->has_ended = true;
            return node.Add(0, false, false);
        }
        m_repetitions->spare -= pages;
    }
    node.Add(pages, is_page, is_readable);
}

std::span<Obj* const> PageTreeCache::WatchKids(Obj* node) {
    for (const Obj* read : {node, node->FindObj("Kids"), node->FindObj("Count")})
        if (read)
            m_watched.insert(read->GetIndirect());
    return PageTree::GetKids(node);
}

void PageTreeCache::Store(Obj* node, Node counted) {
    if (counted.has_only_pages)
        counted.running_totals = {};
    m_nodes[node] = std::move(counted);
}

// ---- Editing

void PageTreeCache::CorrectNodes(Obj* root) {
    const std::lock_guard lock(m_mutex);
    Prepare(root);
    if (!m_are_nodes_correct)
        for (const auto& [node, counted] : m_nodes) {
            const Obj* own = node->FindObj("Count", Obj::e_number);
            const double found = counted.page_count;
            // What we can't read, others perhaps can.
            if (!own || own->GetNumber() < found || (own->GetNumber() > found && counted.is_readable))
                node->PutNumber("Count", found);
        }
    m_are_nodes_correct = true;
    Accept();
}

void PageTreeCache::Shift(std::span<const PageIterator::Level> path, int delta) {
    for (const PageIterator::Level& level : path) {
        Node& node = m_nodes[level.node];
        node.page_count += delta;
        if (node.has_only_pages)
            continue;
        std::vector<int>& totals = node.running_totals;
        const auto kid = totals.begin() + std::min<size_t>(level.kid_index, totals.size());
        const bool is_last = &level == &path.back();
        auto next = kid;
        if (is_last && delta > 0)
            next = totals.insert(kid, kid == totals.begin() ? 0 : kid[-1]);
        else if (is_last)
            next = totals.erase(kid);
        std::for_each(next, totals.end(), [delta](int& total) { total += delta; });
    }
}

void PageTreeCache::Recount(Obj* node) {
    Node counted;
    for (Obj* kid : WatchKids(node))
        AddKid(counted, kid);
    Store(node, std::move(counted));
}

void PageTreeCache::Accept() {
    // What has changed there has changed in several places, and other pages than before may be left out.
    m_is_stale = m_has_shared_nodes || m_repetitions.has_value();
    mp_numbered_root = nullptr;
}

}  // namespace vnx::PDF
