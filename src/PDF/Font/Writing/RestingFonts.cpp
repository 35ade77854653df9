#include "PDF/Font/Writing/RestingFonts.h"

#include <map>

#include "PDF/Font/FontImpl.h"
#include "SDF/Damage.h"
#include "SDF/ObjGraph.h"
#include "SDF/SharedResourceMap.h"

namespace vnx::PDF::Fnt::RestingFonts {
namespace {

/// Of the document that the fonts are for.
struct Store : SDF::DocAttachment {
    Store() { doc.GetTrailer()->Put("Root", doc.CreateIndirectDict()); }
    void BeforeFree(const SDF::Indirect& record) override {
        for (auto& [copy, in_document] : in_document)
            if (in_document && in_document == record.Resolve(false))
                in_document = nullptr;
    }

    SDF::SDFDoc doc;
    std::map<SDF::Obj*, SDF::Obj*> in_document;  ///< by the copies; null while the font rests
};

/// Of the store's document.
struct Home : SDF::DocAttachment {
    SDF::DocImpl* doc = nullptr;
};

/// Null for a font that isn't resting.
const Home* FindHome(const SDF::Obj& font_dict) {
    const SDF::Indirect* record = font_dict.GetIndirect();
    return record ? record->GetDocImpl().FindAttachment<Home>() : nullptr;
}

/// From now on, the object stands for no copy. False when it didn't.
bool PutToRest(SDF::DocImpl& doc, const SDF::Obj& direct) {
    bool was_awake = false;
    if (auto* store = doc.FindAttachment<Store>())
        for (auto& [copy, in_document] : store->in_document)
            if (in_document == &direct) {
                in_document = nullptr;
                was_awake = true;
            }
    return was_awake;
}

bool Keep(SDF::Obj& font_dict) {
    SDF::Obj* const direct = font_dict.Resolve();
    SDF::DocImpl& doc = direct->GetIndirect()->GetDocImpl();
    const bool was_awake = PutToRest(doc, *direct);
    if (!doc.GetResources().IsInUse(*direct))
        return was_awake;

    auto& store = doc.GetAttachment<Store>();
    store.doc.GetImpl().GetAttachment<Home>().doc = &doc;
    SDF::Obj& copy = *store.doc.ImportObj(SDF::Identity(direct), true)->Resolve();
    if (SDF::Obj* const codes = copy.FindArray("_Subst"))
        codes->EraseAt(0, codes->Size());
    doc.GetResources().Replace(*direct, typeid(FontImpl), copy, FontImpl::Create(copy));
    store.in_document.emplace(&copy, nullptr);
    return true;
}

}  // namespace

bool KeepInUse(SDF::Obj& font_dict) { return font_dict.FindArray("_Subst") && Keep(font_dict); }

void KeepUnused(SDF::Obj& unused) {
    if (unused.IsDict() && unused.FindName("Type") == "Font" && !unused.FindName("Subtype").starts_with("CIDFont"))
        SDF::SurviveDamage(unused, [&] { Keep(unused); });
}

bool IsResting(const Font& font) { return font && FindHome(*font.GetImpl()->GetSDFObj()); }

SDF::Obj* FindInDocument(SDF::Obj& font_dict) {
    const Home* home = FindHome(font_dict);
    if (!home)
        return &font_dict;
    auto& fonts = home->doc->GetAttachment<Store>().in_document;
    const auto found = fonts.find(&font_dict);
    if (found == fonts.end())
        return &font_dict;  // the descendant of one
    if (!found->second)
        found->second = home->doc->GetOwner().ImportObj(SDF::Identity(&font_dict), true)->Resolve();
    return found->second;
}

void FreeUnused(SDF::DocImpl& doc) {
    auto* store = doc.FindAttachment<Store>();
    if (!store)
        return;
    std::erase_if(store->in_document, [&](const auto& entry) {
        if (doc.GetResources().IsInUse(*entry.first))
            return false;
        doc.GetResources().Forget(*entry.first);
        for (SDF::Indirect* part : SDF::CollectReachable(*SDF::Identity(entry.first)))
            store->doc.GetImpl().RetireObj(part);
        return true;
    });
}

}  // namespace vnx::PDF::Fnt::RestingFonts
