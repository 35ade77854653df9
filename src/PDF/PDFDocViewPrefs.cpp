#include "PDF/PDFDocViewPrefs.h"

#include "PDF/Action.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

constexpr const char* page_modes[] = {"UseNone", "UseThumbs", "UseOutlines", "FullScreen", "UseOC", "UseAttachments"};
constexpr const char* layouts[] = {
    "", "SinglePage", "OneColumn", "TwoColumnLeft", "TwoColumnRight", "TwoPageLeft", "TwoPageRight"};
constexpr const char* pref_keys[] = {"HideToolbar", "HideMenubar",  "HideWindowUI",
                                     "FitWindow",   "CenterWindow", "DisplayDocTitle"};

const char* NameAt(std::span<const char* const> names, unsigned index, const char* fallback) {
    return index < names.size() ? names[index] : fallback;
}

}  // namespace

Obj* PDFDocViewPrefs::GetSDFObj() const { return mp_catalog->FindObj("ViewerPreferences"); }

void PDFDocViewPrefs::SetInitialPage(const Destination& dest) {
    if (dest.IsValid())
        mp_catalog->Put("OpenAction", Action::CreateGoto(dest).GetSDFObj());
}

PDFDocViewPrefs::PageMode PDFDocViewPrefs::GetPageMode() const {
    return EnumOfName(mp_catalog->FindObj("PageMode"), page_modes, e_UseNone);
}

void PDFDocViewPrefs::SetPageMode(PageMode mode) {
    mp_catalog->PutName("PageMode", NameAt(page_modes, mode, "UseNone"));
}

PDFDocViewPrefs::PageLayout PDFDocViewPrefs::GetLayoutMode() const {
    return EnumOfName(mp_catalog->FindObj("PageLayout"), layouts, e_Default);
}

void PDFDocViewPrefs::SetLayoutMode(PageLayout layout) {
    if (layout == e_Default)
        mp_catalog->Erase("PageLayout");
    else
        mp_catalog->PutName("PageLayout", NameAt(layouts, layout, "SinglePage"));
}

bool PDFDocViewPrefs::GetPref(ViewerPref pref) const {
    const char* key = NameAt(pref_keys, pref, nullptr);
    const Obj* entry = key ? FindEntry(key) : nullptr;
    return entry && entry->IsBool() && entry->GetBool();
}

void PDFDocViewPrefs::SetPref(ViewerPref pref, bool value) {
    const char* key = NameAt(pref_keys, pref, nullptr);
    if (!key)
        return;
    if (const Obj* entry = FindEntry(key); !entry || entry->IsBool())
        mp_catalog->FindOrPutDict("ViewerPreferences")->PutBool(key, value);
}

PDFDocViewPrefs::PageMode PDFDocViewPrefs::GetNonFullScreenPageMode() const {
    return EnumOfName(FindEntry("NonFullScreenPageMode"), page_modes, e_UseNone);
}

void PDFDocViewPrefs::SetNonFullScreenPageMode(PageMode mode) {
    if (mode != e_FullScreen)
        SetName("NonFullScreenPageMode", NameAt(page_modes, mode, "UseNone"));
}

bool PDFDocViewPrefs::GetDirection() const {
    const Obj* direction = FindEntry("Direction");
    return !direction || !direction->IsName("R2L");
}

void PDFDocViewPrefs::SetDirection(bool left_to_right) { SetName("Direction", left_to_right ? "L2R" : "R2L"); }

Obj* PDFDocViewPrefs::FindEntry(const char* key) const {
    const Obj* preferences = GetSDFObj();
    return preferences ? preferences->FindObj(key) : nullptr;
}

Page::Box PDFDocViewPrefs::GetBox(const char* key) const {
    const Obj* entry = FindEntry(key);
    for (const Page::Box box : {Page::e_media, Page::e_bleed, Page::e_trim, Page::e_art})
        if (entry && entry->IsName(GetBoxName(box)))
            return box;
    return Page::e_crop;
}

void PDFDocViewPrefs::SetName(const char* key, const char* name) {
    if (const Obj* entry = FindEntry(key); !entry || entry->IsName())
        mp_catalog->FindOrPutDict("ViewerPreferences")->PutName(key, name);
}

}  // namespace vnx::PDF
