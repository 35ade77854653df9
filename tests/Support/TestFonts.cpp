#include "Support/TestFonts.h"

#include "Common/ByteOrder.h"
#include "Common/Exception.h"
#include "FontSupport/Sfnt.h"
#include "Platform/SystemFonts.h"
#include "Support/Files.h"

namespace vnx::Test {
namespace {

namespace Sfnt = FontSupport::Sfnt;

/// Each subtable has format 12, a group for each code.
std::vector<uint8_t> MakeCmapTable(const std::vector<Charmap>& charmaps) {
    std::vector<uint8_t> table, subtables;
    Common::AppendBigEndian(table, charmaps.size(), 4);
    for (const Charmap& charmap : charmaps) {
        Common::AppendBigEndian(table, charmap.platform << 16 | charmap.encoding, 4);
        Common::AppendBigEndian(table, 4 + 8 * charmaps.size() + subtables.size(), 4);
        const int count = static_cast<int>(charmap.glyphs.size());
        for (const int field : {12 << 16, 16 + 12 * count, 0, count})
            Common::AppendBigEndian(subtables, field, 4);
        for (const auto& [code, glyph] : charmap.glyphs)
            for (const int field : {code, code, glyph})
                Common::AppendBigEndian(subtables, field, 4);
    }
    table.insert(table.end(), subtables.begin(), subtables.end());
    return table;
}

}  // namespace

std::string FontPath(const std::string& family) {
    const Platform::SystemFont* font = Platform::SystemFonts::FindFamily(family, 400, false);
    VNX_CHECK(font, "The font " + family + " is not installed");
    return std::string(font->path);
}

std::string MakeTrueType(const std::vector<Charmap>& charmaps, bool has_glyph_names) {
    const std::string file = ReadFile(FontPath("DejaVu Sans"));
    const auto cmap = MakeCmapTable(charmaps);
    auto tables = Sfnt::ReadTables(AsBytes(file), 0);
    std::erase_if(tables, [&](const Sfnt::Table& table) {
        return table.tag == "cmap" || (table.tag == "post" && !has_glyph_names);
    });
    tables.push_back({"cmap", cmap});
    return AsText(Sfnt::Assemble(file.substr(0, 4), tables));
}

}  // namespace vnx::Test
