#include <map>
#include <set>

#include "Common/Numeric.h"
#include "Common/XMLEscape.h"
#include "FDF/FormData.h"
#include "PDF/Action.h"
#include "PDF/Annot.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Damage.h"

namespace vnx::FDF {

using namespace PDF;
using SDF::Obj;
using SDF::SDFDoc;

namespace {

void MergeValues(SDFDoc& doc, const FDFDoc& fdf_doc) {
    std::map<UString, Field> fields;
    for (FieldIterator field = acroforms::FieldBegin(doc); field != FieldIterator(); ++field)
        fields.try_emplace(field->GetName(), *field);

    for (FDFFieldIterator data = fdf_doc.FieldBegin(); data != fdf_doc.FieldEnd(); ++data) {
        const auto found = fields.find(data.GetName());
        const Obj* value = data->GetValue();
        if (found == fields.end() && value)
            SDF::NoteDamage(doc, {"Its value is left out, since the document has no such field", 0,
                                  "field " + Common::UStringToUtf8(data.GetName())});
        if (found == fields.end() || !found->second.FindInheritedAttribute("FT"))
            continue;
        if ((value ? !value->IsStream() : !found->second.IsSignature()))
            found->second.SetValue(CopyFieldValue(value, doc).get());
    }
}

/// A reply may name the annotation that it answers, where a document wants a reference.
void LinkReplies(std::span<Obj* const> annots) {
    std::map<UString, const Obj*> by_name;
    for (const Obj* annot : annots)
        if (annot->IsIndirect() && annot->FindString("NM"))
            by_name.try_emplace(FindText(annot, "NM"), annot);
    for (Obj* annot : annots)
        if (const Obj* name = annot->FindString("IRT"))
            if (const auto answered = by_name.find(name->GetAsPDFText()); answered != by_name.end())
                annot->Put("IRT", answered->second);
}

/// Left as numbers, a document would count them from 0.
void PutPagesInDestinations(SDFDoc& doc, const Obj* annot) {
    for (Obj* action : CollectActions(annot)) {
        const auto dest = FindElements(action, "D");
        if (Action(action).GetType() != Action::e_GoTo || dest.empty() || !dest[0]->IsNumber())
            continue;
        if (const PageIterator page = IMPL_VNX_PDFDocPageFind(doc, dest[0]->GetInt()); page.GetPageNumber() > 0)
            Action(action).GetDest().SetPage(*page);
    }
}

/// Pages may share one list of annotations. A page that gets more needs a list of its own.
class AnnotLists {
public:
    explicit AnnotLists(SDFDoc& doc) {
        for (PageIterator page = IMPL_VNX_PDFDocPageBegin(doc); page.GetPageNumber() > 0; ++page)
            if (const Obj* list = FindShareable(*page))
                ++m_uses[list];
    }

    void Separate(const Page& page) {
        const auto uses = m_uses.find(FindShareable(page));
        if (uses == m_uses.end() || uses->second == 1)
            return;
        --uses->second;
        page.GetSDFObj()->Put("Annots", uses->first->Resolve()->Clone());
    }

private:
    static const Obj* FindShareable(const Page& page) {
        const Obj* list = page.GetSDFObj()->FindArray("Annots");
        return list && list->IsIndirect() ? SDF::Identity(list) : nullptr;
    }

    std::map<const Obj*, int> m_uses;
};

/// The widgets of a document, by the index of their page and the name of their field.
class WidgetNames {
public:
    explicit WidgetNames(SDFDoc& doc) {
        for (PageIterator page = IMPL_VNX_PDFDocPageBegin(doc); page.GetPageNumber() > 0; ++page)
            for (Obj* annot : FindElements(page->GetSDFObj(), "Annots"))
                if (annot->IsDict() && annot->FindName("Subtype") == "Widget") {
                    const int index = page.GetPageNumber() - 1;
                    m_full.emplace(index, Field(annot).GetName());
                    m_last_parts.emplace(index, FindText(annot->FindObj("T") ? annot : annot->FindDict("Parent"), "T"));
                }
    }

    /// Older exports tell but the last part of the name.
    bool Has(const Obj& extracted) const {
        const int index = extracted.FindInt("Page");
        const UString name = FindText(&extracted, e_field_name_key);
        return name.Empty() ? m_last_parts.contains({index, FindText(&extracted, "T")})
                            : m_full.contains({index, name});
    }

private:
    std::set<std::pair<int, UString>> m_full, m_last_parts;
};

/// XFDF hardly has any, and without one other programs show little or nothing of a comment.
void AddMissingAppearance(Annot annot) {
    if (annot.IsMarkup() && !annot.GetAppearance() && annot.CanRefreshAppearance())
        SDF::SurviveDamage(*annot.GetSDFObj(), [&] { annot.RefreshAppearance(/*prepare=*/true); });
}

void MergeAnnots(SDFDoc& doc, const Obj* fdf) {
    const WidgetNames widgets(doc);
    const auto is_new = [&](const Obj* annot) {
        return annot->IsDict() && (annot->FindName("Subtype") != "Widget" || !widgets.Has(*annot));
    };
    std::vector<Obj*> originals;
    std::ranges::copy_if(FindElements(fdf, "Annots"), std::back_inserter(originals), is_new);
    const std::vector<Obj*> annots = doc.ImportObjs(originals);
    const bool is_our_export = fdf->FindObj("PageMatrix") != nullptr;

    LinkReplies(annots);
    AnnotLists lists(doc);
    for (Obj* annot : annots) {
        const int page_num = Common::SaturateCast<int>(annot->FindNumber("Page", -1) + 1);
        const PageIterator page = IMPL_VNX_PDFDocPageFind(doc, page_num);
        if (page.GetPageNumber() == 0) {
            SDF::NoteDamage(doc, {"It is left out, since the document has no such page", std::max(page_num, 0),
                                  std::string(annot->FindName("Subtype"))});
            continue;
        }
        if (is_our_export)
            PutPagesInDestinations(doc, annot);
        lists.Separate(*page);
        page->AnnotPushBack(annot);
        AddMissingAppearance(Annot(annot));
    }
}

}  // namespace

void MergeFormData(SDFDoc& doc, const FDFDoc& fdf_doc) {
    MergeValues(doc, fdf_doc);
    acroforms::RefreshFieldAppearances(doc);
    MergeAnnots(doc, fdf_doc.GetFDF());
}

}  // namespace vnx::FDF
