#include "PDF/Font/Subst/StdFontSingleton.h"

#include "PDF/Font/Subst/StandardOutlines.h"
#include "PDF/Font/Tables/StdFontInfo.h"
#include "SDF/BuiltInResourceDoc.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Fnt {
namespace {

SDF::Obj& GetResource(const char* kind, Font::StandardType1Font type) {
    const SDF::SDFDoc* res_doc = SDF::GetBuiltInResourceDoc();
    VNX_CHECK(res_doc, "Corvix is not initialized");
    return *res_doc->GetTrailer()->GetValue(kind)->GetValue(GetBase14Font(type).name);
}

/// The font's one `Value`, made from what `read` gives. Of two threads that make it at once, one throws its own away.
template <class Value, class Read>
Value& FindOrMake(Font::StandardType1Font type, Read read) {
    static constinit std::atomic<Value*> values[Font::e_null] = {};
    VNX_CHECK(static_cast<size_t>(type) < std::size(values), "The font is not Standard Font");
    Value* known = values[type].load(std::memory_order_acquire);
    if (known)
        return *known;
    auto made = std::make_unique<Value>(read(type));
    return values[type].compare_exchange_strong(known, made.get(), std::memory_order_acq_rel) ? *made.release()
                                                                                              : *known;
}

}  // namespace

Type1Font* StdFontSingleton::Get(Font::StandardType1Font type) {
    return static_cast<unsigned>(type) < Font::e_null ? &FindOrMake<Type1Font>(type, GetDict) : nullptr;
}

SDF::Obj& StdFontSingleton::GetDict(Font::StandardType1Font type) { return GetResource("F", type); }

bool StdFontSingleton::GetGlyphPath(Font::StandardType1Font type, const char* glyph_name, PathData& path) {
    const auto read = [](Font::StandardType1Font of) { return SDF::GetBuiltInData(GetResource("O", of)); };
    return FindOrMake<StandardOutlines>(type, read).GetGlyphPath(glyph_name, path) ||
           (std::string_view(glyph_name) != ".notdef" && Get(type)->GetGlyphPath(glyph_name, path, true));
}

}  // namespace vnx::PDF::Fnt
