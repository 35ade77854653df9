#pragma once

#include <cstdint>
#include <vector>

#include "Common/Export.h"
#include "Common/IteratorBase.h"
#include "PDF/Page.h"

namespace vnx::PDF {

/// A position in the page tree. It stays good until the tree changes.
class VNX_API PageIterator : public Common::IteratorBase<PageIterator, Page, Page&> {
public:
    /// One step on the way from the root to the page: a node, and which of its kids comes next.
    struct Level {
        uint32_t kid_index;
        SDF::Obj* node;
    };

    PageIterator() = default;
    /// Stands at the end when the tree below `root` has no such page.
    PageIterator(SDF::Obj* root, int page_number);

    /// Counted from 1; 0 at the end, -1 for an iterator that was never placed.
    int GetPageNumber() const { return m_page_number; }
    const std::vector<Level>& GetPath() const { return m_page_pos; }
    uint32_t GetKidsIndex(int stack_idx) const;
    uint32_t GetLastKidsIndex() const;

    /// False for a node that lies on the path already, or too deep: such a node has no pages.
    static bool CanDescend(const std::vector<Level>& path, const SDF::Obj* node);

    void increment();
    void decrement();
    /// At the end, both may have different roots: the tree gets a new one as it grows.
    bool equal(const PageIterator& other) const {
        return m_page_number == other.m_page_number && (m_page_number == 0 || m_page == other.m_page);
    }
    /// At the end this is the root of the tree.
    Page& dereference() const { return m_page; }

private:
    SDF::Obj* Find(int page_number);
    SDF::Obj* StepToLeaf(int direction);

    std::vector<Level> m_page_pos;
    SDF::Obj* mp_root = nullptr;
    int m_page_number = -1;
    mutable Page m_page;
};

}  // namespace vnx::PDF
