#include "PDF/Font/StdFontSingleton.h"

#include "PDF/Font/Tables/StdFontInfo.h"
#include "SDF/BuiltInResourceDoc.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Fnt {
namespace {

struct StandardFont {
    explicit StandardFont(Font::StandardType1Font type)
        : font(StdFontSingleton::GetDict(type)), outlines(GetBase14Font(type).widths.Size()) {}

    Type1Font font;
    /// Those of the published glyphs, kept so that threads need not queue up at the one program.
    std::vector<std::atomic<const PathData*>> outlines;
};

/// What is in `slot`, made first if it is empty. Of two threads that make it at once, one throws its own away.
template <class Value, class Make>
Value& FindOrMake(std::atomic<Value*>& slot, Make make) {
    Value* known = slot.load(std::memory_order_acquire);
    if (known)
        return *known;
    std::unique_ptr<Value> made = make();
    return slot.compare_exchange_strong(known, made.get(), std::memory_order_acq_rel) ? *made.release() : *known;
}

StandardFont& GetStandardFont(Font::StandardType1Font type) {
    static constinit std::atomic<StandardFont*> fonts[Font::e_null] = {};
    VNX_CHECK(static_cast<size_t>(type) < std::size(fonts), "The font is not Standard Font");
    return FindOrMake(fonts[type], [&] { return std::make_unique<StandardFont>(type); });
}

bool ReadOutline(Type1Font& font, const char* glyph_name, PathData& path) {
    if (!font.GetGlyphPath(glyph_name, path, true))
        return false;
    const double scale = 1000.0 / font.GetUnitsPerEm();
    path.Transform({scale, 0, 0, scale, 0, 0});
    return true;
}

}  // namespace

Type1Font* StdFontSingleton::Get(Font::StandardType1Font type) {
    return static_cast<unsigned>(type) < Font::e_null ? &GetStandardFont(type).font : nullptr;
}

SDF::Obj& StdFontSingleton::GetDict(Font::StandardType1Font type) {
    const SDF::SDFDoc* res_doc = SDF::GetBuiltInResourceDoc();
    VNX_CHECK(res_doc, "Corvix is not initialized");
    return *res_doc->GetTrailer()->GetValue("F")->GetValue(GetBase14Font(type).name);
}

bool StdFontSingleton::GetGlyphPath(Font::StandardType1Font type, const char* glyph_name, PathData& path) {
    StandardFont& standard = GetStandardFont(type);
    const auto index = GetBase14Font(type).widths.FindIndex(glyph_name);
    if (!index)
        return ReadOutline(standard.font, glyph_name, path);

    path = FindOrMake(standard.outlines[*index], [&] {
        auto outline = std::make_unique<PathData>();
        outline->defined = ReadOutline(standard.font, glyph_name, *outline);
        return outline;
    });
    return path.defined;
}

}  // namespace vnx::PDF::Fnt
