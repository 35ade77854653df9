#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "SDF/DocImpl.h"

namespace vnx::SDF {

/// The parts of a linearized file, in their order (ISO 32000-1, F.3).
enum class Section : uint8_t {
    e_document,  ///< The catalog and what opening the document needs.
    e_first_page,
    e_first_outlines,  ///< Outlines that are shown at once count as part of the first page.
    e_page,
    e_shared,
    e_page_tree,
    e_thumbnail,
    e_outlines,
    e_destinations,
    e_other,
};

/// Who needs an object. That decides its section.
struct Users {
    enum Flag : uint16_t {
        e_catalog = 1,
        e_outlines = 2,
        e_opening = 4,
        e_first_page = 8,
        e_later_page = 16,
        e_several_pages = 32,  ///< Apart from the first.
        e_thumbnail = 64,
        e_page_tree = 128,
        e_destinations = 256,
        e_other = 512,
    };

    void Add(const Users& more);
    Section GetSection(bool are_outlines_first) const;

    uint16_t flags = 0;
    uint32_t page = 0;  ///< From 0: the later page, or else the page of the thumbnail.
};

/// Finds the objects that a document consists of, and who uses each. Objects are named by their present numbers.
class SharedObjects {
public:
    /// The pages are indirect, distinct, and inherit nothing.
    SharedObjects(DocImpl& doc, std::span<Obj* const> pages);

    /// All that the trailer reaches, but no null object, in the order in which a viewer will want it.
    const std::vector<uint32_t>& GetObjects() const { return m_objects; }
    const Users& GetUsers(uint32_t obj_num) const { return m_nodes[obj_num].users; }
    /// The page object and all it needs, without its thumbnail. Good until the next call.
    const std::vector<uint32_t>& CollectPage(size_t index);

private:
    /// References are looked up once: all pages may share the same ten thousand objects.
    struct Node {
        uint32_t first_edge = 0, edge_count = 0;
        uint32_t last_walk = 0;
        Users users;
        bool exists = false;
        bool is_page = false;   ///< No reference leads into a page.
        bool is_bulky = false;  ///< An image or a font program: these come after the content that uses them.
    };

    std::vector<uint32_t> ReadGraph();
    void FindUsers();
    void BeginWalk();
    void Reach(uint32_t obj_num);
    void Walk(Obj* value, bool defers_bulky = false);
    void Use(Users users);
    void Use(Obj* value, Users users);

    DocImpl& m_doc;
    std::span<Obj* const> m_pages;
    std::vector<Node> m_nodes;
    std::vector<uint32_t> m_edges;
    std::vector<uint32_t> m_objects;

    uint32_t m_walk = 0;
    std::vector<uint32_t> m_reached;  ///< By the present walk; also its queue.
    size_t m_expanded_count = 0;
    std::vector<uint32_t> m_deferred;
};

}  // namespace vnx::SDF
