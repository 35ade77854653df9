#include "PDF/Annots/RemovedAnnots.h"

#include "PDF/Forms/AcroForms.h"
#include "PDF/PDFDoc.h"
#include "PDF/Struct/ObjectReferences.h"
#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Array.h"
#include "SDF/Damage.h"
#include "SDF/ObjGraph.h"
#include "SDF/Save/ReplacedObjects.h"

namespace vnx::PDF::Annots {

using SDF::Obj;

namespace {

template <class Visit>
void VisitAnnots(SDF::SDFDoc& doc, Visit visit) {
    for (PageIterator page = IMPL_VNX_PDFDocPageBegin(doc); page.GetPageNumber() > 0; ++page)
        for (Obj* annot : ElementsOf(page->GetAnnots()))
            visit(annot);
}

}  // namespace

void DeleteAnnot(Page page, Obj* annot) {
    for (std::vector<Obj*> due{annot}; !due.empty();) {
        Obj* const gone = due.back();
        due.pop_back();
        std::ranges::copy(ReleaseAnswers(ElementsOf(page.GetAnnots()), *gone), std::back_inserter(due));
        if (gone->GetDoc())
            Struct::EraseReferenceTo(*gone->GetDoc(), *gone);
        SDF::NoteReplaced(*gone);
        page.AnnotRemove(gone);
    }
}

std::vector<Obj*> ReleaseAnswers(std::span<Obj* const> annots, const Obj& comment) {
    const UString name = FindText(&comment, "NM");
    std::vector<Obj*> states;
    for (Obj* annot : annots) {
        const Obj* const answered = IsDict(annot) ? annot->FindObj("IRT") : nullptr;
        if (!answered || !(IsSameObj(answered, &comment) || (answered->IsString() && TextOf(answered) == name)))
            continue;
        if (annot->HasKey("State"))
            states.push_back(annot);
        for (const char* key : {"IRT", "RT"})
            annot->Erase(key);
    }
    return states;
}

FormerAnnots::FormerAnnots(SDF::SDFDoc& doc) : m_doc(doc) {
    SDF::Array all;
    VisitAnnots(doc, [&](const Obj* annot) {
        all.PushBack(annot->Clone());
        if (annot->IsDict() && annot->IsIndirect())
            m_annots.insert(SDF::Identity(annot));
    });
    if (const Obj* form = doc.GetRoot()->FindObj("AcroForm"))
        all.PushBack(form->Clone());
    SDF::NoteReplaced(all);
}

void FormerAnnots::ListFields(bool keeps_form) {
    for (Obj* field : FindElements(acroforms::GetAcroForm(m_doc), "Fields")) {
        if (!field->IsDict())
            continue;
        std::vector<Obj*> nodes = acroforms::GetDescendants(field);
        nodes.push_back(field);
        for (const Obj* node : nodes)
            if (keeps_form)
                m_annots.erase(SDF::Identity(node));
            else if (node->IsIndirect())
                m_annots.insert(SDF::Identity(node));
    }
}

void FormerAnnots::Forget() {
    const bool keeps_form = acroforms::IsXFAOnly(m_doc);
    ListFields(keeps_form);
    VisitAnnots(m_doc, [&](Obj* annot) {  // those that stay, perhaps since they are damaged
        for (const Obj* node : Ancestry(annot))
            m_annots.erase(SDF::Identity(node));
    });
    if (keeps_form)
        SDF::NoteDamage(m_doc, {"The form consists of XFA, which can't become part of the pages: it stays"});
    else
        m_doc.GetRoot()->Erase("AcroForm");
    Struct::EraseReferencesTo(m_doc, m_annots);

    // Buttons and bookmarks may still name fields that they reset or hide.
    const std::vector<SDF::Indirect*> used = SDF::CollectReachable(*m_doc.GetTrailer());
    for (SDF::Indirect* record : used)
        while (m_annots.contains(record) && record->Size() > 0)
            record->Erase(record->DictBegin());
}

}  // namespace vnx::PDF::Annots
