/*
 * Keeps a document's private fonts in a dictionary below its root, which even a lookup creates if
 * it is missing.
 */
#include "SDF/PrivateData.h"

#include "SDF/SDFDoc.h"

namespace vnx::SDF {
namespace {

Obj* GetPrivateFonts(const SDFDoc& doc) {
    return doc.GetRoot()->FindOrPutDict(e_private_dict_key)->FindOrPutDict("Font");
}

}  // namespace

Obj* FindPrivateFontEntry(SDFDoc* doc, DictKey key) { return GetPrivateFonts(*doc)->FindObj(key); }

void PutPrivateFontEntry(SDFDoc* doc, DictKey key, const Obj* value) { GetPrivateFonts(*doc)->Put(key, value); }

void ListPrivateFont(const Obj& font) {
    Obj* fonts = GetPrivateFonts(*font.GetDoc());
    // A font that equals an entry under any key, even one from PutPrivateFontEntry, isn't listed
    // again.
    for (const auto [key, listed] : fonts->Entries())
        if (listed->IsEqual(&font))
            return;
    fonts->Put("used " + std::to_string(font.GetObjNum()), Identity(&font));
}

}  // namespace vnx::SDF
