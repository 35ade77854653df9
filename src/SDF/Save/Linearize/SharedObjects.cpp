#include "SDF/Save/Linearize/SharedObjects.h"

#include <algorithm>
#include <utility>

#include "SDF/ObjGraph.h"
#include "SDF/Save/SavedObjects.h"
#include "SDF/Save/XRefWriter.h"

namespace vnx::SDF {
namespace {

bool IsBulky(const Obj& obj) {
    if (!obj.IsStream())
        return false;
    const std::string_view subtype = obj.FindName("Subtype");
    if (subtype.empty())
        return obj.FindObj("Length1") != nullptr;
    return subtype == "Image" || subtype == "Type1C" || subtype == "CIDFontType0C" || subtype == "OpenType";
}

}  // namespace

void Users::Add(const Users& more) {
    constexpr uint16_t e_by_page = e_later_page | e_thumbnail;
    const bool is_another_page = (flags & e_by_page) && (more.flags & e_by_page) && page != more.page;
    if (is_another_page && (flags & more.flags & e_later_page))
        flags |= e_several_pages;
    if (is_another_page && ((flags | more.flags) & e_thumbnail))
        flags |= e_other;
    if (!(flags & e_later_page) && (more.flags & e_by_page))
        page = more.page;
    flags |= more.flags;
}

Section Users::GetSection(bool are_outlines_first) const {
    if (flags == e_thumbnail)
        return Section::e_thumbnail;
    if ((flags & ~e_thumbnail) == e_later_page)
        return Section::e_page;  // its own thumbnail often shares the colour space of its picture
    const Section outlines = are_outlines_first ? Section::e_first_outlines : Section::e_outlines;
    const std::pair<Flag, Section> by_priority[] = {
        {e_catalog,       Section::e_document    },
        {e_outlines,      outlines               },
        {e_opening,       Section::e_document    },
        {e_first_page,    Section::e_first_page  },
        {e_several_pages, Section::e_shared      },
        {e_page_tree,     Section::e_page_tree   },
        {e_destinations,  Section::e_destinations},
    };
    for (const auto& [flag, section] : by_priority)
        if (flags & flag)
            return section;
    return Section::e_other;
}

SharedObjects::SharedObjects(DocImpl& doc, std::span<Obj* const> pages)
    : m_doc(doc), m_pages(pages), m_nodes(doc.GetXRef().Size()) {
    const std::vector<uint32_t> reachable = ReadGraph();
    for (const Obj* page : pages)
        m_nodes[page->GetObjNum()].is_page = true;
    FindUsers();
    // What lies behind pages that are not in the page tree has no user.
    std::ranges::copy_if(reachable, std::back_inserter(m_objects),
                         [&](uint32_t obj_num) { return m_nodes[obj_num].users.flags == 0; });
}

std::vector<uint32_t> SharedObjects::ReadGraph() {
    std::vector<uint32_t> reachable;
    std::vector<bool> is_seen(m_nodes.size());
    is_seen[0] = true;
    std::vector<Indirect*> queue;
    AppendReferences(*CopyTrailer(m_doc), queue);
    for (size_t i = 0; i < queue.size(); ++i) {
        const uint32_t obj_num = queue[i]->GetObjNum();
        if (is_seen[obj_num])
            continue;
        is_seen[obj_num] = true;
        const Obj* obj = LoadIfSound(*queue[i]);
        if (!obj || obj->IsNull() || IsFileStructure(*obj))
            continue;
        reachable.push_back(obj_num);
        const size_t first_edge = queue.size();
        AppendReferences(*obj, queue);
        m_nodes[obj_num] = {.first_edge = static_cast<uint32_t>(first_edge),
                            .edge_count = static_cast<uint32_t>(queue.size() - first_edge),
                            .users = {},
                            .exists = true,
                            .is_page = obj->IsDict() && obj->FindName("Type") == "Page",
                            .is_bulky = IsBulky(*obj)};
    }
    m_edges.resize(queue.size());
    std::ranges::transform(queue, m_edges.begin(), &Indirect::GetObjNum);
    return reachable;
}

void SharedObjects::FindUsers() {
    Obj* catalog = m_doc.GetRoot();
    BeginWalk();
    m_reached.push_back(catalog->GetObjNum());
    Use({Users::e_catalog});

    Use(catalog->FindObj("Outlines"), {Users::e_outlines});
    constexpr std::string_view opening_keys[] = {"ViewerPreferences", "PageMode", "Threads", "OpenAction", "AcroForm"};
    for (const std::string_view key : opening_keys)
        Use(catalog->FindObj(key), {Users::e_opening});
    Use(m_doc.GetTrailer()->FindObj("Encrypt"), {Users::e_opening});

    for (uint32_t index = 0; index < m_pages.size(); ++index) {
        CollectPage(index);
        Use({index == 0 ? Users::e_first_page : Users::e_later_page, index});
        Use(m_pages[index]->FindObj("Thumb"), {Users::e_thumbnail, index});
    }

    Use(catalog->FindObj("Pages"), {Users::e_page_tree});
    Use(catalog->FindObj("Dests"), {Users::e_destinations});
    if (const Obj* names = catalog->FindDict("Names"))
        Use(names->FindObj("Dests"), {Users::e_destinations});

    BeginWalk();  // for the sections that come first, one more user makes no difference
    for (auto [key, value] : catalog->Entries())
        Walk(value);
    const ObjPtr trailer = CopyTrailer(m_doc);
    trailer->Erase("Root");
    Walk(trailer.get());
    Use({Users::e_other});
}

const std::vector<uint32_t>& SharedObjects::CollectPage(size_t index) {
    const Obj& page = *m_pages[index];
    BeginWalk();
    m_reached.push_back(page.GetObjNum());
    m_expanded_count = 1;
    Walk(page.FindObj("Annots"));
    Walk(page.FindObj("B"));
    Walk(page.FindObj("Resources"), true);
    Walk(page.FindObj("Contents"));
    for (const uint32_t obj_num : m_deferred)
        Reach(obj_num);
    for (auto [key, value] : page.Entries())
        if (key->GetNameView() != "Parent" && key->GetNameView() != "Thumb")
            Walk(value);
    return m_reached;
}

void SharedObjects::BeginWalk() {
    ++m_walk;
    m_reached.clear();
    m_deferred.clear();
    m_expanded_count = 0;
}

void SharedObjects::Reach(uint32_t obj_num) {
    Node& node = m_nodes[obj_num];
    if (node.exists && !node.is_page && std::exchange(node.last_walk, m_walk) != m_walk)
        m_reached.push_back(obj_num);
}

void SharedObjects::Walk(Obj* value, bool defers_bulky) {
    const auto follow = [&](uint32_t obj_num) {
        if (defers_bulky && m_nodes[obj_num].is_bulky)
            m_deferred.push_back(obj_num);
        else
            Reach(obj_num);
    };
    if (value && value->IsIndirect()) {
        follow(value->GetObjNum());
    } else if (value) {
        std::vector<Indirect*> references;
        AppendReferences(*value, references);
        for (const Indirect* reference : references)
            follow(reference->GetObjNum());
    }
    while (m_expanded_count < m_reached.size()) {
        const Node& node = m_nodes[m_reached[m_expanded_count++]];
        std::ranges::for_each(std::span(m_edges).subspan(node.first_edge, node.edge_count), follow);
    }
}

void SharedObjects::Use(Users users) {
    for (const uint32_t obj_num : m_reached) {
        if (m_nodes[obj_num].users.flags == 0)
            m_objects.push_back(obj_num);
        m_nodes[obj_num].users.Add(users);
    }
}

void SharedObjects::Use(Obj* value, Users users) {
    BeginWalk();
    Walk(value);
    Use(users);
}

}  // namespace vnx::SDF
