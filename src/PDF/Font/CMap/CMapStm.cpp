#include "PDF/Font/CMap/CMapStm.h"

#include "Common/Limits.h"
#include "PDF/Font/CMap/CMapStmParser.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF::Fnt {

CMapStm::CMapStm(std::string_view name, std::span<const uint8_t> program) : m_name(name) {
    CMapStmParser(program, *this).ParseCMap();
}

CMapStm::CMapStm(const SDF::Obj& stream, int depth) : CMapStm("", ReadProgram(stream)) {
    mp_stream = &stream;
    m_is_horizontal = stream.FindInt("WMode", m_is_horizontal ? 0 : 1) != 1;
    if (const SDF::Obj* parent = stream.FindObj("UseCMap"))
        mp_parent = Create(*parent, depth + 1);
}

std::vector<uint8_t> CMapStm::ReadProgram(const SDF::Obj& stream) {
    return SDF::ReadDecodedStream(stream, Common::Limits::e_max_cmap_bytes);
}

uint32_t CMapStm::MapToCID(uint32_t char_code) const {
    if (const auto target = Find(char_code))
        return GetCID(*target);
    return mp_parent ? mp_parent->MapToCID(char_code) : 0;
}

CMap::Code CMapStm::MapToCID(std::span<const uint8_t> text) const {
    for (size_t length = 1; length <= std::min(text.size(), e_max_code_length); ++length) {
        const uint32_t code = ReadCode(text.first(length));
        if (const auto target = Find(code, length))
            return {code, GetCID(*target), static_cast<int>(length)};
    }

    const Code inherited = mp_parent ? mp_parent->MapToCID(text) : Code{text[0], 0, 1};
    if (inherited.cid == 0) {
        // A code without a glyph still has its length, or all the text after it would be garbled.
        for (const CodeSpace& space : m_code_spaces) {
            if (space.Begins(text)) {
                const uint32_t code = ReadCode(text.first(space.low.size()));
                return {code, MapToCID(code), static_cast<int>(space.low.size())};  // it may be listed with other zeros
            }
        }
    }
    return inherited;
}

size_t CMapStm::MapToUnicode(uint32_t char_code, std::span<char16_t> out) const {
    const auto target = Find(char_code);
    if (!target)
        return mp_parent ? mp_parent->MapToUnicode(char_code, out) : 0;

    m_leading_units.copy(out.data(), std::min<size_t>(target->leading_count, out.size()), target->leading_begin);
    if (target->leading_count < out.size())
        out[target->leading_count] = static_cast<char16_t>(target->last);
    return target->leading_count + size_t{1};
}

std::optional<CMapStm::Target> CMapStm::Find(uint32_t char_code, size_t length) const {
    const Mappings& mappings = m_mappings[length - 1];
    const auto* range = mappings.singles.Find(char_code);
    if (!range)
        range = mappings.ranges.Find(char_code);
    if (!range)
        return std::nullopt;
    Target target = range->value;
    target.last += char_code - range->origin;
    return target;
}

std::optional<CMapStm::Target> CMapStm::Find(uint32_t char_code) const {
    for (size_t length = 1; length <= e_max_code_length; ++length)
        if (const auto target = Find(char_code, length))
            return target;
    return std::nullopt;
}

uint32_t CMapStm::GetCID(const Target& target) const {
    return target.leading_count ? m_leading_units[target.leading_begin] : target.last;
}

bool CMapStm::CodeSpace::Begins(std::span<const uint8_t> text) const {
    for (size_t i = 0; i < low.size(); ++i)
        if (i == text.size() || text[i] < static_cast<uint8_t>(low[i]) || text[i] > static_cast<uint8_t>(high[i]))
            return false;
    return true;
}

}  // namespace vnx::PDF::Fnt
