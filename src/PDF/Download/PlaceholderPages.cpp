#include "PDF/Download/PlaceholderPages.h"

#include <algorithm>
#include <unordered_set>

#include "PDF/Download/LinearHandler.h"
#include "PDF/PDFDoc.h"
#include "PDF/Pages/PageTree.h"
#include "SDF/Damage.h"
#include "SDF/Dict.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF::Download {

using SDF::Indirect;
using SDF::Obj;
using SDF::ObjPtr;

namespace {

/// What each catalog needs that stands in for the file's. A damaged one may lack them.
constexpr std::string_view cover_keys[] = {"Type", "Version", "Pages"};

struct PageShape {
    Rect box{0, 0, 612, 792};
    int rotation = 0;
};

PageShape GetShape(const Page& page) {
    PageShape shape;
    SDF::SurviveDamage([&] { shape = {page.GetCropBox(), 90 * page.GetRotation()}; });
    return shape;
}

ObjPtr MakePlaceholder(const PageShape& shape, const Indirect& tree) {
    auto page = std::make_unique<SDF::Dict>();
    page->PutName("Type", "Page");
    page->Put("Parent", &tree);
    page->PutRect("MediaBox", shape.box.x1, shape.box.y1, shape.box.x2, shape.box.y2);
    page->PutNumber("Rotate", shape.rotation);
    page->PutDict("Resources");
    page->PutBool(PageTree::e_placeholder_key, true);
    return page;
}

/// By page. Empty if these can't be the pages: hints may lie, and a cover must not hide anything else.
std::vector<Indirect*> FindPages(SDF::SDFDoc& doc, const LinearHandler& handler) {
    const SDF::XRefTable& table = doc.GetImpl().GetXRef();
    std::unordered_set<const Indirect*> used{doc.GetTrailer()->GetIndirect(), doc.GetRoot()->GetIndirect(),
                                             doc.GetRoot()->GetValue("Pages")->GetIndirect()};
    std::vector<Indirect*> pages;
    for (int page_num = 1; page_num <= handler.GetPageCount(); ++page_num) {
        Indirect* page = table.Find(handler.GetPageObjNum(page_num));
        if (!page || page->IsFree() || !used.insert(page).second)
            return {};
        pages.push_back(page);
    }
    if (pages.front()->FindName("Type") != "Page")
        pages.clear();
    return pages;
}

}  // namespace

std::vector<ObjPtr> TakeAnnots(const Obj& placeholder) {
    std::vector<ObjPtr> taken;
    if (Obj* annots = placeholder.FindArray("Annots"))
        while (annots->Size() > 0)
            taken.push_back(annots->TakeAt(0));
    return taken;
}

void PutAnnots(Page page, const std::vector<ObjPtr>& annots) {
    for (const ObjPtr& annot : annots)
        if (page.GetSDFObj()->IsDict())
            page.AnnotPushBack(annot.get());
}

bool PlaceholderPages::Put(const LinearHandler* handler) {
    SDF::DocImpl& impl = m_doc.GetImpl();
    std::vector<Indirect*> pages;
    if (handler)
        SDF::SurviveDamage([&] { pages = FindPages(m_doc, *handler); });
    m_has_own_numbers = !pages.empty();

    PageShape shape;
    size_t page_count = pages.size();
    if (m_has_own_numbers) {
        shape = GetShape(Page(pages.front()));
    } else {
        // To count the pages would be to wait for them. Each is an object, whatever the root says.
        Obj* root = IMPL_VNX_PDFDocGetPages(m_doc);
        page_count = std::min<size_t>(PageTree::GetOwnCount(root, 1), m_doc.XRefSize());
        SDF::SurviveDamage([&] { shape = GetShape(Page(PageTree::FindFirstPage(root))); });
    }

    // All that can fail has been done.
    Indirect& tree = AddTemporary(std::make_unique<SDF::Dict>());
    tree.PutName("Type", "Pages");
    tree.PutNumber("Count", static_cast<double>(page_count));
    Obj* kids = tree.PutArray("Kids");
    for (size_t i = 0; i < page_count; ++i) {
        if (m_has_own_numbers)
            impl.Cover(*pages[i], MakePlaceholder(shape, tree));
        else
            pages.push_back(&AddTemporary(MakePlaceholder(shape, tree)));
        kids->PushBack(pages[i]);
    }
    tree.NotifyModified(false);
    m_pages = std::move(pages);

    Obj* own_catalog = m_doc.GetRoot();
    mp_catalog = own_catalog->GetIndirect();
    own_catalog = own_catalog->Resolve();  // the document keeps it
    auto catalog = std::make_unique<SDF::Dict>();
    catalog->PutName("Type", "Catalog");
    catalog->PutName("Version", "1.4");
    catalog->Put("Pages", &tree);
    for (const char* key : {"PageMode", "OpenAction"})
        if (own_catalog->HasKey(key))
            catalog->Put(key, own_catalog->GetValue(key));
    impl.Cover(*mp_catalog, std::move(catalog));
    mp_own_catalog = own_catalog;
    return m_has_own_numbers;
}

Indirect& PlaceholderPages::AddTemporary(ObjPtr obj) {
    Indirect& record = m_doc.GetImpl().GetXRef().Append({Indirect::e_in_use});
    record.SetObj(std::move(obj));
    m_temporary.push_back(&record);
    return record;
}

uint32_t PlaceholderPages::ShowPage(int page_num) {
    const auto index = static_cast<size_t>(page_num - 1);
    if (!ArePut() || !m_has_own_numbers || index >= m_pages.size() || !m_pages[index])
        return 0;
    Indirect& page = *std::exchange(m_pages[index], nullptr);
    const std::vector<ObjPtr> annots = page.IsLoaded() ? TakeAnnots(page) : std::vector<ObjPtr>();
    m_doc.GetImpl().Uncover(page);
    PutAnnots(Page(&page), annots);
    return page.GetObjNum();
}

void PlaceholderPages::ShowCatalogEntry(SDF::DictKey key) {
    const Obj* value = ArePut() ? mp_own_catalog->FindObj(key) : nullptr;
    if (!value)
        return;
    const bool was_modified = mp_catalog->IsModified();
    mp_catalog->Put(key, value);
    mp_catalog->NotifyModified(was_modified);
}

void PlaceholderPages::Remove() {
    if (!ArePut())
        return;
    SDF::DocImpl& impl = m_doc.GetImpl();
    std::vector<std::pair<int, std::vector<ObjPtr>>> annots;
    for (size_t i = 0; i < m_pages.size(); ++i)
        if (m_pages[i] && m_pages[i]->IsLoaded())
            if (std::vector<ObjPtr> taken = TakeAnnots(*m_pages[i]); !taken.empty())
                annots.emplace_back(static_cast<int>(i) + 1, std::move(taken));

    // What was written meanwhile may have entries there that the file lacks: the list of fonts that the next save
    // embeds, or the document's first form or outline.
    std::vector<std::pair<std::string, ObjPtr>> written;
    for (const auto [key, value] : mp_catalog->Entries())
        if (!mp_own_catalog->FindObj(key->GetNameView()) && !std::ranges::count(cover_keys, key->GetNameView()))
            written.emplace_back(key->GetNameView(), nullptr);
    for (auto& [key, value] : written)
        value = mp_catalog->Take(key);
    impl.Uncover(*mp_catalog);
    for (auto& [key, value] : written)
        mp_catalog->Put(key, std::move(value));
    mp_own_catalog = nullptr;
    if (m_has_own_numbers)
        for (Indirect* page : m_pages)
            if (page)
                impl.Uncover(*page);
    for (Indirect* record : m_temporary) {
        impl.Uncover(*record);
        record->SetLocation({});
        record->NotifyModified(false);
    }
    m_pages.clear();
    m_temporary.clear();
    for (const auto& [page_num, taken] : annots)
        SDF::SurviveDamage([&] { PutAnnots(*IMPL_VNX_PDFDocPageFind(m_doc, page_num), taken); });
}

}  // namespace vnx::PDF::Download
