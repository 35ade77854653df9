#include "SDF/Save/PageLeaves.h"

#include <unordered_set>

namespace vnx::SDF {
namespace {

class Walk {
public:
    explicit Walk(PageLeaves& tree) : m_tree(tree) {}

    void Run(const Obj& catalog, Obj* root) {
        m_seen.insert(&catalog);  // it can't be a page as well
        m_tree.is_regular = !root->FindDict("Parent");
        Visit(root, {});
        while (!m_path.empty()) {
            Level& level = m_path.back();
            if (level.next < level.kids->Size()) {
                Visit(level.kids->GetAt(level.next++), level.inherited);
            } else {
                m_open_kids.erase(level.kids);
                m_path.pop_back();
            }
        }
    }

private:
    /// Nodes that share their kids can multiply a few objects into more pages than there is memory for.
    static constexpr size_t e_most_repeats = 100'000;

    struct Level {
        const Obj* kids;
        size_t next;
        PageLeaves::Inherited inherited;
    };

    void Visit(Obj* node, PageLeaves::Inherited inherited) {
        const bool is_repeat = !m_seen.insert(node).second;
        const bool is_page = !node->IsDict() || PageLeaves::IsPage(*node);
        const Obj* kids = is_page ? nullptr : Identity(node->FindArray("Kids"));
        if (is_repeat || !node->IsIndirect() || !node->IsDict() || (!kids && (!is_page || m_path.empty())))
            m_tree.is_regular = false;
        m_repeats += is_repeat;

        if (is_page && (node->IsDict() || !m_path.empty())) {
            m_tree.leaves.push_back({node, inherited});
        } else if (kids && (m_repeats < e_most_repeats || m_seen.insert(kids).second) &&
                   m_open_kids.insert(kids).second) {
            m_tree.nodes.push_back(node);
            for (size_t i = 0; i < inherited.size(); ++i)
                if (Obj* value = node->FindObj(PageLeaves::e_inheritable_keys[i]))
                    inherited[i] = value;
            m_path.push_back({kids, 0, inherited});
        } else {
            m_tree.is_regular = false;
        }
    }

    PageLeaves& m_tree;
    std::vector<Level> m_path;
    std::unordered_set<const Obj*> m_seen, m_open_kids;
    size_t m_repeats = 0;
};

}  // namespace

bool PageLeaves::IsPage(const Obj& node) {
    const auto has = [&](DictKey key) { return node.HasDict() && node.FindObj(key); };
    const std::string_view type = node.FindName("Type");
    if (type == "Page" || has("Kids"))
        return type == "Page";
    const bool looks_like_empty_node = type == "Pages" || has("Count");
    return !looks_like_empty_node || has("Contents") || has("Resources");
}

PageLeaves::PageLeaves(const Obj& catalog) {
    if (Obj* root = catalog.FindObj("Pages"))
        Walk(*this).Run(catalog, root);
}

}  // namespace vnx::SDF
