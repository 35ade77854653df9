#include "PDF/Font/Writing/CFFWriter.h"

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Common/ScopeExit.h"
#include "PDF/Font/Tables/GlyphNames.h"

namespace vnx::CFF {
namespace {

enum CharStringOperator { e_rlineto = 5, e_rrcurveto = 8, e_endchar = 14, e_rmoveto = 21 };

enum DictOperator {
    e_font_bbox = 5,
    e_blue_values = 6,
    e_other_blues = 7,
    e_family_blues = 8,
    e_family_other_blues = 9,
    e_std_hw = 10,
    e_std_vw = 11,
    e_charset = 15,
    e_char_strings = 17,
    e_private = 18,
    e_font_matrix = 0x0C07,
    e_ros = 0x0C1E,
    e_cid_font_version = 0x0C1F,
    e_cid_count = 0x0C22,
    e_fd_array = 0x0C24,
    e_fd_select = 0x0C25,
    e_font_name = 0x0C26,
};

/// The number of the first string that the format doesn't predefine.
constexpr int e_first_sid = 391;

/// The format numbers the names of StandardEncoding first, in the order of their codes. 0 for others.
int FindStandardSID(std::string_view name) {
    int sid = 0;
    for (const char* const standard : PDF::Fnt::standard_encoding) {
        sid += standard != nullptr;
        if (standard && name == standard)
            return sid;
    }
    return 0;
}

/// Each number of a list counts from the one before it.
std::vector<uint8_t> MakePrivateDict() {
    CFFEncoder dict;
    dict.WriteDictEntry(e_blue_values, {-16, 16, 424, 14, 218, 14, 6, 16, 46, 8});
    dict.WriteDictEntry(e_other_blues, {-244, 0, 504, 6, 134, 0});
    dict.WriteDictEntry(e_family_blues, {-16, 16, 416, 12, 218, 12, 18, 16, 40, 10});
    dict.WriteDictEntry(e_family_other_blues, {-242, 0, 498, 7, 131, 0});
    dict.WriteDictEntry(e_std_hw, {36});
    dict.WriteDictEntry(e_std_vw, {136});
    return std::move(dict.GetBytes());
}

void WritePrivateEntry(CFFEncoder& dict, double offset) {
    dict.WriteDictEntry(e_private, {static_cast<double>(MakePrivateDict().size()), offset});
}

std::vector<uint8_t> MakeFontDict(double private_offset) {
    CFFEncoder dict;
    dict.WriteDictEntry(e_font_matrix, {1, 0, 0, 1, 0, 0});
    dict.WriteDictEntry(e_font_name, {e_first_sid});
    WritePrivateEntry(dict, private_offset);
    return std::move(dict.GetBytes());
}

void WriteStringIndex(CFFEncoder& out, const std::vector<std::string>& strings) {
    std::string data;
    std::vector<uint32_t> ends;
    for (const std::string& text : strings)
        ends.push_back(static_cast<uint32_t>(data.append(text).size()));
    out.WriteIndex(Common::AsBytes(data), ends);
}

}  // namespace

void CFFWriter::AddCharString(double width, const PDF::PathData& outline) {
    using PDF::PathData;
    m_char_strings.WriteCharStringNumber(width);

    Point pen{0, 0};
    size_t next = 0;
    for (const uint8_t op : outline.operators) {
        if (op == PathData::e_closepath)
            continue;  // charstrings close their contours by themselves
        const size_t end = next + PathData::CoordinateCount(op);
        VNX_CHECK(op >= PathData::e_moveto && op <= PathData::e_cubicto && end <= outline.points.size(),
                  "Corrupted path data.");
        for (; next < end; next += 2) {
            const Point point{outline.points[next], -outline.points[next + 1]};
            m_char_strings.WriteCharStringNumber(point.x - pen.x);
            m_char_strings.WriteCharStringNumber(point.y - pen.y);
            pen = point;
            if (!m_bbox)
                m_bbox.emplace(point.x, point.y, point.x, point.y);
            m_bbox->ExtendToPoint(point.x, point.y);
        }
        m_char_strings.WriteOperator(op == PathData::e_moveto   ? e_rmoveto
                                     : op == PathData::e_lineto ? e_rlineto
                                                                : e_rrcurveto);
    }
    m_char_strings.WriteOperator(e_endchar);
    m_char_string_ends.push_back(m_char_strings.Size());
}

std::vector<uint8_t> CFFWriter::WriteFont(const std::string& font_name, const std::string& family_name,
                                          int units_per_em, const CommonRect& bbox) {
    Parts parts;
    parts.strings = {font_name, family_name, "Adobe", "Identity"};
    // Glyph n is named by string n, so there must be as many strings as glyphs.
    const size_t glyph_count = m_char_string_ends.size();
    for (size_t sid = e_first_sid + parts.strings.size(); sid < glyph_count; ++sid)
        parts.strings.push_back('g' + std::to_string(sid));

    parts.top_entries.WriteDictEntry(e_font_bbox, {bbox.x1, bbox.y1, bbox.x2, bbox.y2});
    parts.top_entries.WriteDictEntry(e_font_matrix, {1.0 / units_per_em, 0, 0, 1.0 / units_per_em, 0, 0});
    parts.charset.WriteNumber(2, 1);  // one range of names
    parts.charset.WriteNumber(1, 2);
    parts.charset.WriteNumber(static_cast<int64_t>(glyph_count) - 2, 2);
    return Assemble(parts);
}

std::vector<uint8_t> CFFWriter::WriteCIDFont(const std::string& font_name, const std::string& family_name,
                                             const std::set<uint16_t>& cids) {
    Parts parts;
    parts.is_cid_keyed = true;
    parts.strings = {font_name, family_name, "Gelvane", "Identity"};

    const CommonRect bbox = GetBBox();
    parts.top_entries.WriteDictEntry(e_ros, {e_first_sid + 2, e_first_sid + 3, 0});
    parts.top_entries.WriteDictEntry(e_cid_count, {cids.empty() ? 1.0 : *cids.rbegin() + 1.0});
    parts.top_entries.WriteDictEntry(e_font_bbox, {bbox.x1, bbox.y1, bbox.x2, bbox.y2});
    parts.top_entries.WriteDictEntry(e_font_matrix, {0.001, 0, 0, 0.001, 0, 0});
    parts.charset.WriteNumber(0, 1);  // a plain list
    for (const uint16_t cid : cids)
        parts.charset.WriteNumber(cid, 2);
    return Assemble(parts);
}

std::vector<uint8_t> CFFWriter::WriteNamedFont(const std::string& font_name, const std::string& family_name,
                                               const std::vector<std::string>& glyph_names) {
    Parts parts;
    parts.strings = {font_name, family_name};
    const CommonRect bbox = GetBBox();
    parts.top_entries.WriteDictEntry(e_font_bbox, {bbox.x1, bbox.y1, bbox.x2, bbox.y2});
    parts.charset.WriteNumber(0, 1);  // a plain list
    for (const std::string& name : glyph_names) {
        int sid = FindStandardSID(name);
        if (sid == 0) {
            sid = e_first_sid + static_cast<int>(parts.strings.size());
            parts.strings.push_back(name);
        }
        parts.charset.WriteNumber(sid, 2);
    }
    return Assemble(parts);
}

std::vector<uint8_t> CFFWriter::Assemble(Parts& parts) {
    const Common::ScopeExit reset([&] { *this = {}; });
    if (m_char_string_ends.empty() || m_char_string_ends.size() > e_max_glyphs)
        return {};

    // Offsets take more bytes as they grow, which moves what they point at. They only ever grow, so this ends.
    Layout assumed, found;
    CFFEncoder program;
    do {
        assumed = found;
        program = WriteFront(parts, assumed, found);
    } while (found != assumed);

    program.WriteIndex(m_char_strings.GetBytes(), m_char_string_ends);
    if (parts.is_cid_keyed)
        program.WriteIndex(MakeFontDict(found.private_dict));
    program.WriteBytes(MakePrivateDict());
    program.WriteNumber(0, 2);
    return std::move(program.GetBytes());
}

/// All that comes before the charstrings, with the offsets of `assumed`. `found` becomes the layout that results.
CFFEncoder CFFWriter::WriteFront(Parts& parts, const Layout& assumed, Layout& found) {
    CFFEncoder top_dict = parts.top_entries;
    top_dict.WriteDictEntry(e_charset, {assumed.charset});
    top_dict.WriteDictEntry(e_char_strings, {assumed.char_strings});
    if (parts.is_cid_keyed) {
        top_dict.WriteDictEntry(e_cid_font_version, {5});
        top_dict.WriteDictEntry(e_fd_select, {assumed.fd_select});
        top_dict.WriteDictEntry(e_fd_array, {assumed.fd_array});
    } else {
        WritePrivateEntry(top_dict, assumed.private_dict);
    }

    CFFEncoder front;
    front.WriteNumber(0x01'00'04'04, 4);  // version 1.0; four bytes for the header, and for each offset
    front.WriteIndex(Common::AsBytes(parts.strings[0]));
    front.WriteIndex(top_dict.GetBytes());
    WriteStringIndex(front, parts.strings);
    front.WriteIndex({}, {});  // no subroutines
    found.charset = front.Size();
    front.WriteBytes(parts.charset.GetBytes());
    found.fd_select = front.Size();
    if (parts.is_cid_keyed) {
        front.WriteNumber(0x03'0001'0000'00, 6);  // one range: all glyphs use font dictionary 0
        front.WriteNumber(m_char_string_ends.size(), 2);
    }

    found.char_strings = front.Size();
    found.fd_array = found.char_strings + CFFEncoder::GetIndexSize(m_char_string_ends.size(), m_char_strings.Size());
    found.private_dict =
        found.fd_array +
        (parts.is_cid_keyed ? CFFEncoder::GetIndexSize(1, MakeFontDict(assumed.private_dict).size()) : 0);
    return front;
}

}  // namespace vnx::CFF
