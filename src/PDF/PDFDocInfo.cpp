#include "PDF/PDFDocInfo.h"

#include "Common/RequireText.h"
#include "PDF/PDFA/InfoMetadata.h"
#include "PDF/Utility/Entries.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

using SDF::Obj;

Obj* PDFDocInfo::GetEntry(const char* key) const {
    return FindEntry(mp_trailer->FindDict("Info"), Common::RequireText(key));
}

Obj* PDFDocInfo::GetOrCreateEntry(const char* key) {
    Obj* entry = GetEntry(key);
    return entry ? entry : PutEmptyString(key);
}

UString PDFDocInfo::GetAsText(Obj* entry) { return TextOf(entry); }

Date PDFDocInfo::GetDate(const char* key) const {
    Obj* entry = GetEntry(key);
    return Date(entry && entry->IsString() ? entry : nullptr);
}

void PDFDocInfo::SetText(const char* key, const UString& text) { GetOwnString(key)->SetString(text); }

/// For setters.
Obj* PDFDocInfo::GetOwnString(const char* key) {
    PDFA::NoteInfoEntry(*mp_trailer->GetDoc(), key);
    // Some writers let several entries refer to one indirect string; setting one must not set the others.
    Obj* entry = GetEntry(key);
    return entry && entry->IsString() && !entry->IsIndirect() ? entry : PutEmptyString(key);
}

Obj* PDFDocInfo::PutEmptyString(const char* key) {
    Obj* info = mp_trailer->FindDict("Info");
    if (!info)
        info = mp_trailer->Put("Info", mp_trailer->GetDoc()->CreateIndirectDict());
    return info->PutString(key, "");
}

}  // namespace vnx::PDF
