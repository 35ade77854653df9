#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "PDF/PageIterator.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {

/// The pages of a document's tree, counted: many a file says that it has fewer, or more, than there are. They are
/// counted when somebody first asks, and then only a change of the tree changes the result. Any thread may ask.
class PageTreeCache : public SDF::DocAttachment {
public:
    struct KidPosition {
        uint32_t index;
        int pages_before;
        bool is_page;  ///< It has been counted as one page, without a look at it.
    };

    explicit PageTreeCache(SDF::DocImpl& doc);
    ~PageTreeCache() override;
    static PageTreeCache& Of(const SDF::Obj* node);

    int GetPageCount(SDF::Obj* root);
    /// The kid of `node`, which lies in the tree, that holds the n-th page below it.
    std::optional<KidPosition> FindKid(SDF::Obj* root, SDF::Obj* node, int n);
    /// Whether each kid of the node has been counted as a page.
    bool HasOnlyPages(SDF::Obj* node);
    /// Whether the kid has been counted as something without pages.
    bool IsLeftOut(SDF::Obj* node, size_t index);
    /// 0 for a page that is not in the tree.
    int GetPageNumber(SDF::Obj* root, const SDF::Obj* page);

    // For the editor of the tree, which tells what it does: many changes must not take as many counts.

    /// Writes the counts into the nodes that say otherwise.
    void CorrectNodes(SDF::Obj* root);
    /// At the end of the path a page has come (+1) or gone (-1).
    void Shift(std::span<const PageIterator::Level> path, int delta);
    /// The node has other kids than before.
    void Recount(SDF::Obj* node);
    /// All changes have been told.
    void Accept();

private:
    struct Node {
        void Add(int pages, bool is_page, bool is_readable);

        std::vector<int> running_totals;  ///< For each kid, the pages up to and including it. Empty if each is a page.
        int page_count = 0;
        bool has_only_pages = true;
        bool is_named = false;    ///< Another node, or the same one, has been found to have it among its kids.
        bool is_readable = true;  ///< Other programs can't find more below it than we do.
    };

    /// What a file shows more than once.
    struct Repetitions {
        std::unordered_set<const SDF::Obj*> named;  ///< Pages and nodes.
        int spare;                                  ///< How many pages may still be repeated.
        bool has_ended = false;                     ///< There were more.
    };

    void DropIfStale();
    void Prepare(SDF::Obj* root);
    void Count(SDF::Obj* root);
    void CountNodes(SDF::Obj* root);
    std::span<SDF::Obj* const> WatchKids(SDF::Obj* node);
    void AddKid(Node& node, SDF::Obj* kid);
    void AddPages(Node& node, const SDF::Obj* kid, int pages, bool is_page, bool is_readable);
    void Store(SDF::Obj* node, Node counted);

    SDF::DocImpl& m_doc;
    std::recursive_mutex m_mutex;
    bool m_is_stale = false, m_was_locked;
    std::unordered_set<const SDF::Indirect*> m_watched;  ///< The nodes' own, and those of their entries.
    std::unordered_map<SDF::Obj*, Node> m_nodes;
    std::optional<Repetitions> m_repetitions;  ///< Only of a tree with so many pages that they must be limited.
    bool m_has_shared_nodes = false;
    bool m_are_nodes_correct = false;

    const SDF::Obj* mp_numbered_root = nullptr;
    std::unordered_map<const SDF::Obj*, int> m_page_numbers;
    PageIterator m_first_unnumbered;
};

}  // namespace vnx::PDF
