#include "FontSupport/CompositeGlyphs.h"

#include <freetype/freetype.h>
#include <freetype/tttables.h>
#include <freetype/tttags.h>

#include <algorithm>

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"

namespace vnx::FT {
namespace {

/// Real glyphs have about ten.
constexpr uint32_t e_max_parts = 1000;

/// Where the table starts, or the end of the file. FreeType doesn't keep to the length that the directory states
/// either.
uint64_t FindTable(Common::ByteSpan file, uint64_t directory, uint32_t tag) {
    constexpr uint64_t header_size = 12, record_size = 16;
    for (uint64_t i = 0, count = Common::ReadBigEndian(file, directory + 4, 2); i < count; ++i) {
        const uint64_t record = directory + header_size + i * record_size;
        const uint64_t offset = Common::ReadBigEndian(file, record + 8, 4),
                       length = Common::ReadBigEndian(file, record + 12, 4);
        if (Common::ReadBigEndian(file, record, 4) == tag && length > 0 && offset + length <= file.size())
            return offset;
    }
    return file.size();
}

/// Counts the parts of each glyph once, with all that they consist of.
class PartCounter {
public:
    PartCounter(Common::ByteSpan file, uint64_t directory, bool has_long_offsets, uint32_t glyph_count)
        : m_file(file),
          m_offsets(FindTable(file, directory, TTAG_loca)),
          m_glyphs(FindTable(file, directory, TTAG_glyf)),
          m_has_long_offsets(has_long_offsets),
          m_counts(glyph_count) {}

    /// Where the glyphs with too many parts start.
    std::vector<uint64_t> FindEndless() {
        std::vector<uint64_t> endless;
        for (uint32_t glyph = 0; glyph < m_counts.size(); ++glyph)
            if (Count(glyph) > e_max_parts)
                endless.push_back(GetStart(glyph));
        return endless;
    }

private:
    /// A glyph that is being counted.
    struct Open {
        uint32_t glyph;
        std::vector<uint16_t> parts;  ///< Those that aren't counted yet.
    };

    uint64_t GetStart(uint32_t glyph) const {
        return m_glyphs + (m_has_long_offsets
                               ? Common::ReadBigEndian(m_file, m_offsets + uint64_t{4} * glyph, 4)
                               : uint64_t{2} * Common::ReadBigEndian(m_file, m_offsets + uint64_t{2} * glyph, 2));
    }

    bool IsComposite(uint32_t glyph) const { return Common::ReadBigEndian(m_file, GetStart(glyph), 2) >= 0x8000; }

    std::vector<uint16_t> ReadParts(uint32_t glyph) const {
        constexpr uint64_t header_size = 10;
        enum Flags { e_words = 1, e_scale = 8, e_more = 0x20, e_two_scales = 0x40, e_matrix = 0x80 };
        std::vector<uint16_t> parts;
        uint32_t flags = e_more;
        for (uint64_t at = GetStart(glyph) + header_size; (flags & e_more) && parts.size() <= e_max_parts;) {
            flags = static_cast<uint32_t>(Common::ReadBigEndian(m_file, at, 2));
            parts.push_back(static_cast<uint16_t>(Common::ReadBigEndian(m_file, at + 2, 2)));
            at += 4 + (flags & e_words ? 4 : 2);
            at += flags & e_scale ? 2 : flags & e_two_scales ? 4 : flags & e_matrix ? 8 : 0;
        }
        return parts;
    }

    /// With a stack of its own: a chain may lead through all glyphs of the font.
    uint32_t Count(uint32_t first) {
        std::vector<Open> path;
        const auto enter = [&](uint32_t glyph) {
            m_counts[glyph] = 1;  // also for what leads back to it, where FreeType gives up
            if (IsComposite(glyph))
                path.push_back({glyph, ReadParts(glyph)});
        };
        if (m_counts[first] == 0)
            enter(first);
        while (!path.empty()) {
            Open& open = path.back();
            uint32_t& count = m_counts[open.glyph];
            if (open.parts.empty() || count > e_max_parts) {
                path.pop_back();
                continue;
            }
            const uint32_t part = open.parts.back();
            if (part < m_counts.size() && m_counts[part] == 0) {
                enter(part);  // and then comes back to add it
                continue;
            }
            open.parts.pop_back();
            count += part < m_counts.size() ? m_counts[part] : 1;
        }
        return m_counts[first];
    }

    Common::ByteSpan m_file;
    uint64_t m_offsets, m_glyphs;
    bool m_has_long_offsets;
    std::vector<uint32_t> m_counts;  ///< With the glyph itself; 0: not counted yet.
};

}  // namespace

std::vector<uint8_t> EmptyEndlessGlyphs(FT_Face face) {
    const auto* const head = static_cast<const TT_Header*>(FT_Get_Sfnt_Table(face, FT_SFNT_HEAD));
    if (!head || !FT_IS_SFNT(face) || !face->stream->base || face->num_glyphs <= 0)
        return {};
    // Not the file that it was opened from: that may have been compressed.
    const Common::ByteSpan file(face->stream->base, face->stream->size);
    const bool is_collection = Common::ReadBigEndian(file, 0, 4) == TTAG_ttcf;
    const uint64_t directory = is_collection ? Common::ReadBigEndian(file, 12 + 4 * (face->face_index & 0xFFFF), 4) : 0;
    const auto glyph_count = static_cast<uint32_t>(std::min<FT_Long>(face->num_glyphs, 0x10000));
    const auto endless = PartCounter(file, directory, head->Index_To_Loc_Format != 0, glyph_count).FindEndless();
    if (endless.empty())
        return {};

    std::vector<uint8_t> mended(file.begin(), file.end());
    for (const uint64_t glyph : endless)
        mended[glyph] = mended[glyph + 1] = 0;  // the number of its outlines
    return mended;
}

}  // namespace vnx::FT
