#include "FontSupport/SystemFontLookup.h"

#include <algorithm>
#include <numeric>
#include <utility>
#include <vector>

#include "Common/Ascii.h"
#include "Platform/SystemFonts.h"

namespace vnx::FontSupport {
namespace {

using Platform::SystemFont;

constexpr size_t e_distance_limit = 50;

bool RemoveSuffix(std::string_view& text, std::string_view suffix) {
    const bool found = text.ends_with(suffix);
    text.remove_suffix(found ? suffix.size() : 0);
    return found;
}

const SystemFont* FindByFaceKey(std::string_view key) {
    const bool italic = RemoveSuffix(key, " Italic");
    const bool bold = RemoveSuffix(key, " Bold");
    return Platform::SystemFonts::FindFamily(key, bold ? 700 : 400, italic);
}

const SystemFont* FindClosest(std::u16string_view name) {
    const SystemFont* best = nullptr;
    size_t best_distance = e_distance_limit;
    for (const SystemFont& font : Platform::SystemFonts::List()) {
        const UString listed = UString::FromUtf8(MakeFaceKey(font.families[0], font.weight >= 600, font.italic));
        const size_t distance = SystemFontLookup::FontNameDistance(name, listed.View());
        if (distance < best_distance &&
            SystemFontLookup::IsSymbolFontName(listed.View()) == SystemFontLookup::IsSymbolFontName(name)) {
            best = &font;
            best_distance = distance;
        }
    }
    return best;
}

}  // namespace

std::optional<SystemFontLookup::FontFile> SystemFontLookup::FindFontFile(const UString& name) {
    for (const UString& wanted : {name, UString("Arial"), UString("Times New Roman"), UString("Helvetica")})
        if (auto file = FindInstalledFontFile(wanted))
            return file;
    return std::nullopt;
}

std::optional<SystemFontLookup::FontFile> SystemFontLookup::FindInstalledFontFile(const UString& name) {
    if (name.Empty())
        return std::nullopt;
    const std::string key = name.ConvertToUtf8();
    const SystemFont* font = Platform::SystemFonts::FindFace(key);
    if (!font)
        font = FindByFaceKey(key);
    if (!font)
        font = FindClosest(name.View());
    return font ? std::optional(FontFile{std::string(font->path), font->index}) : std::nullopt;
}

bool SystemFontLookup::IsSymbolFontName(std::u16string_view name) {
    std::u16string lower(name);
    for (char16_t& c : lower)
        c = Ascii::ToLower(c);
    return lower == u"symbol" || lower.find(u"wingdings") != lower.npos || lower.find(u"webdings") != lower.npos;
}

size_t SystemFontLookup::FontNameDistance(std::u16string_view a, std::u16string_view b) {
    std::vector<size_t> row(b.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (const char16_t c : a) {
        size_t diagonal = row[0]++;
        for (size_t j = 0; j < b.size(); ++j)
            diagonal = std::exchange(row[j + 1], c == b[j] ? diagonal : std::min(row[j], row[j + 1]) + 1);
    }
    return row.back();
}

std::string MakeFaceKey(std::string_view family, bool bold, bool italic) {
    return std::string(family) + (bold ? " Bold" : "") + (italic ? " Italic" : "");
}

}  // namespace vnx::FontSupport
