#include "PDF/Font/Writing/OpenTypeCreator.h"

#include <algorithm>
#include <array>
#include <bit>

#include "Common/ByteOrder.h"
#include "Common/Numeric.h"
#include "Common/ScopeExit.h"
#include "Filters/MemoryFilter.h"
#include "FontSupport/Sfnt.h"
#include "SDF/Damage.h"

namespace vnx::CFF {
namespace {

namespace Sfnt = FontSupport::Sfnt;
using Bytes = std::vector<uint8_t>;
using GlyphMap = std::map<char16_t, uint16_t>;

constexpr char16_t e_no_character = u'\uFFFD';

/// The tables are rows of 16-bit words; a field of 32 bits is written as two.
void Append(Bytes& table, std::initializer_list<int> words) {
    for (const int word : words)
        Common::AppendBigEndian(table, word, 2);
}

Bytes Words(std::initializer_list<int> words) {
    Bytes table;
    Append(table, words);
    return table;
}

struct Metrics {
    Metrics(const CommonRect& box, std::span<const uint16_t> advances)
        : x_min(Common::SaturateCast<int16_t>(box.x1)),
          y_min(Common::SaturateCast<int16_t>(box.y1)),
          x_max(Common::SaturateCast<int16_t>(box.x2)),
          y_max(Common::SaturateCast<int16_t>(box.y2)),
          ascender(std::max(y_max, 1)),
          glyph_count(static_cast<int>(advances.size())),
          usual_advance(advances[advances.size() > 1 ? 1 : 0]),
          max_advance(std::ranges::max(advances)),
          is_fixed_pitch(std::ranges::count(advances.subspan(1), usual_advance) == glyph_count - 1) {}

    int x_min, y_min, x_max, y_max, ascender;
    int glyph_count, usual_advance, max_advance;
    bool is_fixed_pitch;
};

Bytes MakeHead(const Metrics& m, int units_per_em) {
    Bytes table = Words({1, 0, 1, 0, 0, 0, 0x5F0F, 0x3CF5});   // version, revision, checksum adjustment, magic number
    Append(table, {3, units_per_em, 0, 0, 0, 0, 0, 0, 0, 0});  // flags, the em, two dates
    Append(table, {m.x_min, m.y_min, m.x_max, m.y_max});
    Append(table, {0, 3, 2, 0, 0});  // style, smallest size, direction, formats of TrueType outlines
    return table;
}

Bytes MakeHhea(const Metrics& m) {
    Bytes table = Words({1, 0, m.ascender, m.y_min, 0, m.max_advance});  // version, ..., line gap, ...
    Append(table, {0, 0, 0, 1, 0, 0});                                   // side bearings and extent, an upright caret
    Append(table, {0, 0, 0, 0, 0, m.glyph_count});
    return table;
}

Bytes MakeOS2(const Metrics& m, const GlyphMap& glyphs) {
    const int first = glyphs.begin()->first, last = glyphs.rbegin()->first;
    Bytes table = Words({2, m.usual_advance, 400, 5, 0});            // version, ..., weight, width, free to embed
    Append(table, {650, 600, 0, 75, 650, 600, 0, 350, 50, 249, 0});  // subscript, superscript, strike-out, class
    Append(table, {0x0200, m.is_fixed_pitch ? 0x0509 : 0x0500, 0x0800, 0x0009, 0x0003});  // PANOSE
    Append(table, {0, 3, 0, 0, 0, 0, 0, 0, 0x3335, 0x3739});                              // Unicode ranges, vendor
    Append(table, {0, first, last});                                                      // style, characters
    Append(table, {m.ascender, m.y_min, 200, m.ascender, std::max(-m.y_min, 0)});         // typographic and Windows
    Append(table, {0, 1, 0, 0, 416, 676, 0, first, 0});  // code pages, x and cap height, default and break, context
    return table;
}

Bytes MakeName(const std::string& full_name, const std::string& family_name) {
    const std::pair<int, std::string_view> names[] = {
        {0, "Copyright - Unknown"},
        {1, family_name          },
        {2, "Regular"            },
        {3, full_name            },
        {4, full_name            },
        {6, full_name            },
    };
    constexpr struct {
        int id, encoding, language, character_size;
    } platforms[] = {
        {1, 0, 0,      1},
        {3, 1, 0x0409, 2}
    };

    Bytes table = Words({0, 12, 6 + 12 * 12});
    Bytes strings;
    for (const auto& platform : platforms) {
        for (const auto& [id, text] : names) {
            Append(table, {platform.id, platform.encoding, platform.language, id,
                           static_cast<int>(text.size()) * platform.character_size, static_cast<int>(strings.size())});
            for (const uint8_t character : Common::AsBytes(text))
                Common::AppendBigEndian(strings, character, platform.character_size);
        }
    }
    table.insert(table.end(), strings.begin(), strings.end());
    return table;
}

/// Format 12, for more characters than format 4 can hold.
Bytes MakeLargeCmap(const GlyphMap& glyphs) {
    const int count = static_cast<int>(glyphs.size()), length = 16 + 12 * count;
    Bytes table = Words({0, 1, 3, 10, 0, 12, 12, 0, length >> 16, length, 0, 0, count >> 16, count});
    for (const auto& [character, glyph] : glyphs)
        Append(table, {0, character, 0, character, 0, glyph});
    return table;
}

Bytes MakeCmap(GlyphMap glyphs) {
    struct Segment {
        int first, last, glyphs_before;
    };
    glyphs.emplace(0xFFFF, 0);  // the last segment must end there
    std::vector<Segment> segments;
    int glyph_count = 0;
    for (const auto& [character, glyph] : glyphs) {
        if (segments.empty() || segments.back().last + 1 != character)
            segments.push_back({character, character, glyph_count});
        segments.back().last = character;
        ++glyph_count;
    }

    const int count = static_cast<int>(segments.size()), length = 16 + 8 * count + 2 * glyph_count;
    if (12 + length > 0x10000)
        return MakeLargeCmap(glyphs);

    const int selector = std::bit_width(segments.size()) - 1, range = 2 << selector;
    Bytes table = Words({0, 1, 3, 1, 0, 12, 4, length, 0, 2 * count, range, selector, 2 * count - range});
    for (const Segment& segment : segments)
        Append(table, {segment.last});
    Append(table, {0});
    for (const Segment& segment : segments)
        Append(table, {segment.first});
    table.resize(table.size() + 2 * segments.size());  // no deltas: every character is in the glyph array
    for (int i = 0; i < count; ++i)
        Append(table, {2 * (count - i + segments[i].glyphs_before)});
    for (const auto& [character, glyph] : glyphs)
        Append(table, {glyph});
    return table;
}

Bytes MakeMaxp(const Metrics& m) { return Words({0, 0x5000, m.glyph_count}); }

/// Version 3: no glyph names.
Bytes MakePost(const Metrics& m) { return Words({3, 0, 0, 0, 0, 0, 0, m.is_fixed_pitch, 0, 0, 0, 0, 0, 0, 0, 0}); }

Bytes MakeHmtx(std::span<const uint16_t> advances) {
    Bytes table;
    for (const uint16_t advance : advances)
        Append(table, {advance, 0});
    return table;
}

/// The first table must be "head".
Bytes MakeFile(std::span<const std::pair<std::string_view, Bytes>> contents) {
    std::vector<Sfnt::Table> tables;
    for (const auto& [tag, bytes] : contents)
        tables.push_back({tag, bytes});
    Bytes file = Sfnt::Assemble("OTTO", tables);

    // Readers bisect the directory; the tables themselves stay in the order given.
    using Record = std::array<uint8_t, 16>;
    std::ranges::sort(std::span(reinterpret_cast<Record*>(&file[12]), tables.size()));

    Bytes adjustment;
    Common::AppendBigEndian(adjustment, 0xB1B0AFBA - Sfnt::Checksum(file), 4);
    std::ranges::copy(adjustment, &file[12 + sizeof(Record) * tables.size() + 8]);
    return file;
}

}  // namespace

std::unique_ptr<Filters::Filter> OpenTypeCreator::CreateFont(const PDF::Font& font, const pdf2xps::XPSFont& used) {
    const Common::ScopeExit clear([&] { Clear(); });
    const uint16_t units_per_em = font.GetUnitsPerEm();
    PDF::PathData outline;
    AddGlyph(e_no_character, units_per_em * 0.8, outline);
    for (const uint32_t code : used.first_use_order) {
        if (const auto record = used.chars.find(code); record != used.chars.end()) {
            if (!SDF::SurviveDamage([&] { font.GetGlyphPath(code, outline.operators, outline.points, true); }))
                outline = {};  // blank, but there
            AddGlyph(record->second.cmap_code, std::trunc(font.GetWidth(code) * units_per_em / 1000), outline);
        }
    }
    const std::string family = "Generic" + std::to_string(used.index);
    return Filters::MemoryFilter::FromCopy(BuildFont(family + "-Regular", family, units_per_em));
}

void OpenTypeCreator::AddGlyph(char16_t unicode, double advance, const PDF::PathData& outline) {
    VNX_CHECK(m_advances.size() < CFFWriter::e_max_glyphs, "Too many glyphs for one font");
    m_writer.AddCharString(std::clamp(advance, 0.0, 65535.0), outline);
    if (unicode != e_no_character)
        m_glyphs.emplace(unicode, m_advances.size());
    m_advances.push_back(Common::SaturateCast<uint16_t>(advance));
}

Bytes OpenTypeCreator::BuildFont(const std::string& full_name, const std::string& family_name, uint16_t units_per_em) {
    const Common::ScopeExit clear([&] { Clear(); });
    if (m_glyphs.empty())
        return {};

    CommonRect box = m_writer.GetBBox();
    if (m_fills_em) {
        box.y1 = std::min(box.y1, 0.0);
        box.y2 = std::max(box.y2, box.y1 + units_per_em);
    }
    const Metrics metrics(box, m_advances);
    const std::pair<std::string_view, Bytes> tables[] = {
  // clang-format off
        {"head", MakeHead(metrics, units_per_em)},
        {"hhea", MakeHhea(metrics)},
        {"maxp", MakeMaxp(metrics)},
        {"OS/2", MakeOS2(metrics, m_glyphs)},
        {"name", MakeName(full_name, family_name)},
        {"cmap", MakeCmap(m_glyphs)},
        {"post", MakePost(metrics)},
        {"CFF ", m_writer.WriteFont(full_name, family_name, units_per_em, box)},
        {"hmtx", MakeHmtx(m_advances)},
  // clang-format on
    };
    return MakeFile(tables);
}

void OpenTypeCreator::Clear() {
    m_writer = {};
    m_glyphs.clear();
    m_advances.clear();
}

}  // namespace vnx::CFF
