#include "SDF/Save/Linearize/LinInfo.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "Common/Limits.h"
#include "SDF/Save/PageLeaves.h"
#include "SDF/Save/SavedObjects.h"

namespace vnx::SDF {
namespace {

using Unit = LinInfo::Unit;

/// The page's own value, or that of its nearest /Parent.
Obj* FindAbove(const Obj* node, const char* key) {
    for (int depth = 0; node && depth < Common::Limits::e_max_nesting; ++depth, node = node->FindDict("Parent"))
        if (Obj* value = node->FindObj(key))
            return value;
    return nullptr;
}

/// A viewer that has only a page's own section can't look into the page tree.
void PushDownAttributes(DocImpl& doc, Obj& page, const PageLeaves::Inherited& inherited) {
    for (size_t i = 0; i < inherited.size(); ++i) {
        const char* key = PageLeaves::e_inheritable_keys[i];
        // In a badly merged file /Parent leads out of the tree, and it is by /Parent that pages are drawn.
        const Obj* above = FindAbove(&page, key);
        if (!page.FindObj(key) && (above || inherited[i]))
            page.Put(key, Identity(above ? above : inherited[i]));
    }
    if (!page.FindObj("Resources"))
        page.Put("Resources", doc.GetOwner().CreateIndirectDict());
    if (!page.FindObj("MediaBox"))
        page.PutRect("MediaBox", 0, 0, 612, 792);
}

/// Every page becomes an object of its own; a missing one becomes a blank page, as it is for those who read the tree.
void SeparatePages(DocImpl& doc, PageLeaves& tree) {
    std::unordered_set<const Obj*> seen{doc.GetRoot()};
    for (PageLeaves::Leaf& leaf : tree.leaves) {
        if (!leaf.page->IsDict())
            leaf.page = doc.GetOwner().CreateIndirectDict();
        else if (!leaf.page->IsIndirect() || !seen.insert(leaf.page).second)
            leaf.page = doc.AddObj(leaf.page->Resolve()->Clone());
    }
}

void PutUnderNewRoot(DocImpl& doc, std::span<Obj* const> pages) {
    Obj* root = doc.GetOwner().CreateIndirectDict();
    root->PutName("Type", "Pages");
    root->PutNumber("Count", static_cast<double>(pages.size()));
    Obj* kids = root->PutArray("Kids");
    for (Obj* page : pages) {
        kids->PushBack(page);
        page->PutName("Type", "Page");
        page->Put("Parent", root);
    }
    doc.GetRoot()->Put("Pages", root);
}

/// The pages, each now an indirect object that occurs once and inherits nothing.
std::vector<Obj*> PreparePages(DocImpl& doc) {
    PageLeaves tree(*doc.GetRoot());
    VNX_CHECK(!tree.leaves.empty(), "The document contains no pages.");
    if (!tree.is_regular)
        SeparatePages(doc, tree);
    for (const auto& [node, page_count] : tree.nodes)
        doc.MakeIndirect(*node, "Resources");  // they can be large: the pages share them

    std::vector<Obj*> pages;
    for (const PageLeaves::Leaf& leaf : tree.leaves) {
        PushDownAttributes(doc, *leaf.page, leaf.inherited);
        leaf.page->Erase("Kids");  // some would take it for a node, and find other pages than the hints name
        pages.push_back(leaf.page);
    }
    if (!tree.is_regular) {
        PutUnderNewRoot(doc, pages);
        return pages;
    }
    for (const auto& [node, page_count] : tree.nodes)
        for (const char* key : PageLeaves::e_inheritable_keys)
            node->Erase(key);
    return pages;
}

/// The length of a stream can change with its encryption, and then the object that held it would be left without use.
void MakeLengthsDirect(DocImpl& doc) {
    for (Indirect* record : doc.GetXRef().Records()) {
        Obj* obj = record && !record->IsFree() ? LoadIfSound(*record) : nullptr;
        const Obj* length = obj && obj->IsStream() ? obj->FindObj("Length") : nullptr;
        if (length && length->IsIndirect())
            obj->PutNumber("Length", static_cast<double>(obj->GetRawStreamLength()));
    }
}

class Planner {
public:
    Planner(DocImpl& doc, std::span<Obj* const> pages, bool use_object_streams)
        : m_doc(doc),
          m_pages(pages),
          m_graph(doc, pages),
          m_uses_object_streams(use_object_streams),
          m_are_outlines_first(doc.GetRoot()->FindName("PageMode") == "UseOutlines") {}

    LinInfo Plan() {
        FormUnits();
        SortUnits();
        NumberUnits();
        FindSharedReferences();
        return std::move(m_info);
    }

private:
    /// Objects share an object stream only with those that are needed at the same moment.
    static Section GetPackingGroup(Section section) { return section == Section::e_page ? Section::e_shared : section; }

    void FormUnits() {
        const PackingRule rule(m_doc);
        std::unordered_set<const Obj*> unpacked(m_pages.begin(), m_pages.end());
        unpacked.insert(m_doc.GetRoot());
        for (const uint32_t obj_num : m_graph.GetObjects()) {
            Indirect& record = *m_doc.GetObj(obj_num);
            const Users& users = m_graph.GetUsers(obj_num);
            const Section section = users.GetSection(m_are_outlines_first);
            if (m_uses_object_streams && section != Section::e_thumbnail && !unpacked.contains(&record) &&
                rule.Allows(record))
                Pack(record, users, GetPackingGroup(section));
            else
                m_info.units.push_back({.record = &record, .users = users});
        }
    }

    void Pack(Indirect& record, const Users& users, Section group) {
        const auto [open, is_new] = m_open_units.try_emplace(group, m_info.units.size());
        if (is_new) {
            m_info.units.push_back({.object_stream = static_cast<uint32_t>(m_info.object_streams.size()), .users = {}});
            m_info.object_streams.emplace_back();
        }
        Unit& unit = m_info.units[open->second];
        unit.users.Add(users);  // an object stream is needed by all who need one of its members
        std::vector<Indirect*>& members = m_info.object_streams[unit.object_stream].members;
        members.push_back(&record);
        if (members.size() == ObjectStream::e_max_members)
            m_open_units.erase(open);
    }

    void SortUnits() {
        for (Unit& unit : m_info.units)
            unit.section = unit.users.GetSection(m_are_outlines_first);
        std::ranges::stable_sort(m_info.units, {}, [](const Unit& unit) {
            const bool is_by_page = unit.section == Section::e_page || unit.section == Section::e_thumbnail;
            return std::pair(unit.section, is_by_page ? unit.users.page : 0);
        });
    }

    /// In each of the two cross-reference sections, the members of object streams come last.
    void NumberUnits() {
        const size_t front_count = m_info.GetUnits(Section::e_document, Section::e_first_outlines).size();
        const std::span<Unit> front = std::span(m_info.units).first(front_count);
        const std::span<Unit> rest = std::span(m_info.units).subspan(front_count);
        m_info.numbers.resize(m_doc.GetXRef().Size());
        m_info.size = 1;

        Number(rest);
        m_info.main_xref_num = m_uses_object_streams ? m_info.size++ : 0;
        NumberMembers(rest);

        m_info.dict_num = m_info.size++;
        m_info.first_xref_num = m_uses_object_streams ? m_info.size++ : 0;
        Number(front);
        m_info.hint_stream_num = m_info.size++;
        NumberMembers(front);
        VNX_CHECK(m_info.size - 1 <= Common::Limits::e_max_obj_num, "Bad obj num");
    }

    void Number(std::span<Unit> units) {
        for (Unit& unit : units) {
            unit.obj_num = m_info.size++;
            if (unit.record)
                m_info.numbers[unit.record->GetObjNum()] = unit.obj_num;
            else
                m_info.object_streams[unit.object_stream].obj_num = unit.obj_num;
        }
    }

    void NumberMembers(std::span<Unit> units) {
        for (const Unit& unit : units)
            if (!unit.record)
                for (const Indirect* member : m_info.object_streams[unit.object_stream].members)
                    m_info.numbers[member->GetObjNum()] = m_info.size++;
    }

    void FindSharedReferences() {
        constexpr uint32_t e_not_shared = UINT32_MAX;
        std::vector<uint32_t> identifiers(m_info.numbers.size(), e_not_shared);
        uint32_t count = 0;
        for (const auto units : {m_info.GetFirstPage(), m_info.GetUnits(Section::e_shared)}) {
            for (const Unit& unit : units) {
                const auto records =
                    unit.record ? std::span(&unit.record, 1)
                                : std::span<Indirect* const>(m_info.object_streams[unit.object_stream].members);
                for (const Indirect* record : records)
                    identifiers[record->GetObjNum()] = count;
                ++count;
            }
        }

        m_info.shared_references.resize(m_pages.size());
        std::vector<size_t> last_page(count);
        for (size_t page = 1; page < m_pages.size(); ++page)
            for (const uint32_t obj_num : m_graph.CollectPage(page))
                if (const uint32_t id = identifiers[obj_num]; id != e_not_shared && last_page[id] != page) {
                    last_page[id] = page;
                    m_info.shared_references[page].push_back(id);
                }
    }

    DocImpl& m_doc;
    std::span<Obj* const> m_pages;
    SharedObjects m_graph;
    const bool m_uses_object_streams, m_are_outlines_first;
    LinInfo m_info;
    std::map<Section, size_t> m_open_units;  ///< For each group, the object stream that still has room.
};

}  // namespace

std::span<const Unit> LinInfo::GetUnits(Section first, Section last) const {
    return {std::ranges::lower_bound(units, first, {}, &Unit::section),
            std::ranges::upper_bound(units, last, {}, &Unit::section)};
}

LinInfo LinearizeObjects(DocImpl& doc, bool use_object_streams) {
    doc.GetXRef().MergePending();
    // Whatever the hint tables point at must be an object of its own.
    doc.MakeIndirect(*doc.GetTrailer(), "Root");
    doc.MakeIndirect(*doc.GetRoot(), "Pages");
    doc.MakeIndirect(*doc.GetRoot(), "Outlines");
    const std::vector<Obj*> pages = PreparePages(doc);
    MakeLengthsDirect(doc);
    return Planner(doc, pages, use_object_streams).Plan();
}

}  // namespace vnx::SDF
