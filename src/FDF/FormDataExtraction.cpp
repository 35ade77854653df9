#include <map>
#include <string>
#include <unordered_set>

#include "FDF/FieldNodes.h"
#include "FDF/FormData.h"
#include "Filters/Filter.h"
#include "PDF/Action.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/Forms/ButtonNames.h"
#include "PDF/GState.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Array.h"
#include "SDF/Damage.h"
#include "SDF/NameText.h"
#include "SDF/Number.h"
#include "SDF/Save/DocSaver.h"

namespace vnx::FDF {

using namespace PDF;
using SDF::Obj;
using SDF::SDFDoc;

namespace {

void ExtractID(const SDFDoc& doc, Obj* fdf) {
    const Obj* id = doc.GetTrailer()->FindArray("ID");
    if (!id)
        return;
    Obj* copy = fdf->PutArray("ID");
    for (const Obj* part : id->Elements())
        if (part->IsString())
            copy->PushBackString(part->GetStringView());
}

/// Says of check boxes and radio buttons what form data calls them.
class ButtonTexts {
public:
    std::string Get(Obj* widget, std::string_view state) {
        Obj* field = acroforms::FindTerminalNode(widget);
        return m_names.try_emplace(field, field).first->second.ToFormData(state);
    }

    /// `copy` has the value of the widget's field.
    void ReplaceState(const Field& widget, Obj* copy) {
        const Obj* type = widget.FindInheritedAttribute("FT");
        const std::string state = acroforms::ButtonNames::ReadState(copy->FindObj("V"));
        if (!state.empty() && type && type->IsName("Btn"))
            copy->PutName("V", Get(widget.GetSDFObj(), state));
    }

private:
    std::map<const Obj*, acroforms::ButtonNames> m_names;  // of whole fields, which may have thousands of buttons
};

void ExtractValues(const SDFDoc& doc, ButtonTexts& texts, Obj* fdf) {
    FieldNodes nodes(fdf);
    ValueCopier copier(*fdf->GetDoc());
    for (const Field& field : acroforms::GetDistinctFields(doc)) {
        const UString name = field.GetName();
        if (name.Empty() || !FieldNodes::IsNameFit(name.View()))
            continue;
        // One whose value can't be read is left out. Without a value, it would be emptied where the data goes.
        SDF::SurviveDamage(*field.GetSDFObj(), [&] {
            SDF::ObjPtr value = copier.Copy(field.GetValue());
            const auto [node, is_new] = nodes.FindOrCreate(name);
            if (!is_new || !value)
                return;
            node->Put("V", std::move(value));
            texts.ReplaceState(field, node);
        });
    }
}

/// From page space to 96 units an inch, with the origin at the top left of the page as displayed.
Common::Matrix2D GetPageMatrix(const Page& page) {
    constexpr double scale = 96.0 / 72;
    return Common::Matrix2D(scale, 0, 0, scale, 0, 0) * page.GetDefaultMatrix(true);
}

void ExtractPageMatrices(const std::vector<Obj*>& pages, Obj* fdf) {
    Obj* matrices = fdf->Put("PageMatrix", fdf->GetDoc()->CreateIndirectDict());
    if (pages.empty())
        return;
    const Common::Matrix2D usual = GetPageMatrix(Page(pages[0]));
    matrices->PutMatrix("DefaultMatrix", usual);
    Obj* exceptions = nullptr;
    for (size_t index = 1; index < pages.size(); ++index) {
        const Common::Matrix2D matrix = GetPageMatrix(Page(pages[index]));
        if (matrix == usual)
            continue;
        if (!exceptions)
            exceptions = matrices->Put("Exceptions", fdf->GetDoc()->CreateIndirectDict());
        exceptions->PutMatrix(std::to_string(index), matrix);
    }
}

/// A destination with the page's number in place of the page; null when `dest` leads nowhere.
Obj* ExportDest(const Destination& dest, SDFDoc& fdf_doc) {
    if (!dest.IsValid() || !dest.GetPage().IsValid())
        return nullptr;
    return RetargetExplicitDest(dest, SDF::Number(dest.GetPage().GetIndex()), fdf_doc);
}

/// As an object, a field would take its answers along wherever the annotation goes.
void NameListedFields(const Obj* action, Obj* copy) {
    const char* key = action->FindName("S") == "Hide" ? "T" : "Fields";
    Obj *const list = action->FindObj(key), *const list_copy = copy->FindObj(key);
    const auto listed = OneOrMany(list), copies = OneOrMany(list_copy);
    if (listed.empty() || listed.size() != copies.size())
        return;
    auto names = std::make_unique<SDF::Array>();
    for (size_t i = 0; i < listed.size(); ++i) {
        const std::string_view subtype = listed[i]->FindName("Subtype");
        if (listed[i]->IsDict() && (subtype.empty() || subtype == "Widget"))
            names->PushBackText(Field(listed[i]).GetName());
        else
            names->PushBack(copies[i]);
    }
    copy->Put(key, std::move(names));
}

void ExportAnnotActionToFDF(const Obj* annot, Obj* copy) {
    const std::vector<Obj*> actions = CollectActions(annot), copies = CollectActions(copy);
    for (size_t i = 0; i < std::min(actions.size(), copies.size()); ++i) {
        if (const Obj* dest = ExportDest(Action(actions[i]).GetDest(), *copy->GetDoc()))
            copies[i]->Put("D", dest);
        NameListedFields(actions[i], copies[i]);
    }

    if (const Obj* dest = ExportDest(Destination(annot->FindObj("Dest")), *copy->GetDoc())) {
        Obj* action = copy->PutDict("A");
        action->PutName("S", "GoTo");
        action->Put("D", dest);
        copy->Erase("Dest");
    }
}

void CopyScalar(const Obj* from, const char* key, Obj* to, const char* new_key) {
    if (const Obj* value = FindEntry(from, key); value && !value->IsContainer())
        to->Put(new_key, value->Resolve());
}

void DescribeOnState(Obj* widget, ButtonTexts& texts, Obj* copy) {
    const Obj* states = FindEntry(widget->FindDict("AP"), "N", Obj::e_dict);
    if (!states)
        return;
    for (const auto [name, appearance] : states->Entries()) {
        if (name->GetNameView() != "Off") {
            copy->PutText("N", SDF::NameToText(texts.Get(widget, name->GetNameView())));
            return;
        }
    }
}

void DescribeFont(const Field& field, Obj* copy) {
    const GState& style = *field.GetDefaultAppearance();
    if (!style.GetFont())
        return;
    copy->PutString("FontName", style.GetFont().GetName());
    copy->PutNumber("FontSize", style.GetFontSize());
}

/// Puts into the copy what a viewer needs to draw the widget by itself, in place of its appearance and its field.
void DescribeWidget(Obj* widget, ButtonTexts& texts, Obj* copy) {
    const Obj* parent = widget->FindDict("Parent");
    for (const char* key : {"FT", "Ff", "V"})
        CopyScalar(parent, key, copy, key);
    if (const Obj* long_answer = FindEntry(copy->FindDict("Parent"), "V", Obj::e_stream))
        copy->Put("V", long_answer);
    texts.ReplaceState(Field(widget), copy);
    if (!copy->FindObj("T"))
        CopyScalar(parent, "T", copy, "T");
    if (const UString name = Field(widget).GetName(); name != FindText(copy, "T") && FieldNodes::IsNameFit(name.View()))
        copy->PutText(e_field_name_key, name);
    if (parent || widget->FindName("FT") == "Btn")
        DescribeOnState(widget, texts, copy);

    if (!parent && widget->FindObj("T") && widget->FindObj("AP") && Field(widget).IsValid())
        DescribeFont(Field(widget), copy);

    const Obj* looks = widget->FindDict("MK");
    for (const char* key : {"BC", "BG"})
        if (const Obj* color = FindEntry(looks, key, Obj::e_array))
            copy->Put(key, ValueCopier(*copy->GetDoc()).Copy(color));
    CopyScalar(looks, "CA", copy, "ButtonLabel");

    if (!Field(widget).IsSignature())
        copy->Erase("AP");
    for (const char* key : {"MK", "Parent", acroforms::e_new_name_key})
        copy->Erase(key);
}

bool IsWanted(const Obj* annot, PDFDoc::ExtractFlag flag) {
    const bool is_link = annot->FindName("Subtype") == "Link";
    return annot->IsDict() && flag != (is_link ? PDFDoc::e_annots_but_links : PDFDoc::e_links_only);
}

/// What annotations refer to and can't take along: the pages, and files that can't be decrypted.
std::vector<Obj*> FindWhatStays(const std::vector<Obj*>& annots, const std::vector<Obj*>& pages) {
    std::vector<Obj*> staying = pages;
    for (const Obj* annot : annots)
        if (const Obj* files = FindEntry(annot->FindDict("FS"), "EF", Obj::e_dict))
            for (const auto [key, file] : files->Entries())
                if (file->IsStream() && !SDF::SurviveDamage(*file, [&] { file->GetRawStream(/*decrypt=*/true); }))
                    staying.push_back(SDF::Identity(file));
    return staying;
}

/// A second copy, for an annotation that stands on several pages. It shares what it refers to, but for the pop-up.
Obj* CopyForAnotherPage(const Obj* copy) {
    Obj* another = copy->GetDoc()->CreateIndirectDict();
    for (const auto [key, value] : copy->Entries())
        if (key->GetNameView() != "Popup")
            another->Put(key->GetNameView(), value);
    return another;
}

void ExtractAnnots(const std::vector<Obj*>& pages, PDFDoc::ExtractFlag flag, ButtonTexts& texts, Obj* fdf) {
    constexpr size_t e_max_repeated = 100'000;  // a small file can put all its annotations on all its pages
    std::vector<Obj*> annots;
    std::vector<double> page_indices;
    for (size_t index = 0; index < pages.size(); ++index) {
        for (Obj* annot : FindElements(pages[index], "Annots")) {
            if (IsWanted(annot, flag)) {
                annots.push_back(annot);
                page_indices.push_back(static_cast<double>(index));
            }
        }
    }

    const std::vector<Obj*> copies = fdf->GetDoc()->ImportObjs(annots, FindWhatStays(annots, pages));
    std::unordered_set<const Obj*> used;
    for (size_t i = 0; i < annots.size(); ++i) {
        const bool is_first = used.insert(SDF::Identity(copies[i])).second;
        if (!is_first && (i - used.size() > e_max_repeated || annots[i]->FindName("Subtype") == "Popup"))
            continue;
        Obj* copy = fdf->FindOrPutArray("Annots")->PushBack(is_first ? copies[i] : CopyForAnotherPage(copies[i]));
        copy->Erase("P");
        copy->PutNumber("Page", page_indices[i]);
        if (Obj* popup = copy->FindDict("Popup"))
            popup->PutNumber("Page", page_indices[i]);

        const std::string_view subtype = annots[i]->FindName("Subtype");
        if (subtype == "Widget")
            DescribeWidget(annots[i], texts, copy);
        if (subtype == "Widget" || subtype == "Link")
            ExportAnnotActionToFDF(annots[i], copy);
    }
}

}  // namespace

std::unique_ptr<FDFDoc> ExtractFormData(SDFDoc& doc, PDFDoc::ExtractFlag flag) {
    SDF::CheckUnlocked(doc.GetImpl());  // else the values would be noise
    auto fdf_doc = std::make_unique<FDFDoc>();
    Obj* fdf = fdf_doc->GetFDF();
    ExtractID(doc, fdf);
    ButtonTexts texts;
    if (flag == PDFDoc::e_forms_only || flag == PDFDoc::e_both) {
        ExtractValues(doc, texts, fdf);
        if (acroforms::IsXFAOnly(doc))
            SDF::NoteDamage(doc, {"The form consists of XFA, whose answers aren't read"});
    }
    if (flag < PDFDoc::e_annots_only || flag > PDFDoc::e_annots_but_links)
        return fdf_doc;

    std::vector<Obj*> pages;
    for (PageIterator page = IMPL_VNX_PDFDocPageBegin(doc); page.GetPageNumber() > 0; ++page)
        pages.push_back(page->GetSDFObj());
    ExtractPageMatrices(pages, fdf);
    if (flag != PDFDoc::e_page_matrices_only)
        ExtractAnnots(pages, flag, texts, fdf);
    return fdf_doc;
}

}  // namespace vnx::FDF
