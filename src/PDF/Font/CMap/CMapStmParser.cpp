#include "PDF/Font/CMap/CMapStmParser.h"

#include "Common/ByteSpan.h"
#include "Common/Damage.h"
#include "Common/Numeric.h"

namespace vnx::PDF::Fnt {
namespace {

using SDF::Lexer;

/// No real CMap has more; each code without a mapping is compared with them all.
constexpr size_t e_max_code_spaces = 100;
/// A damaged stream has a fault every few bytes, and each costs an exception.
constexpr int e_max_syntax_faults = 100;

}  // namespace

uint32_t CMapStmParser::ToNumber(std::string_view bytes) { return CMapStm::ReadCode(Common::AsBytes(bytes)); }

void CMapStmParser::ParseCMap() {
    Advance();
    while (m_token != Lexer::e_end && !IsKeyword("endcmap"))
        ReadStatement();
    VNX_CHECK(m_has_mappings || m_cmap.mp_parent || m_fault.empty(), m_fault);

    for (const Source& code : m_void_codes)
        m_cmap.m_mappings[code.length - 1].singles.Add(code.low, code.high, {});
    for (CMapStm::Mappings& mappings : m_cmap.m_mappings) {
        mappings.singles.Finish();
        mappings.ranges.Finish();
    }
}

void CMapStmParser::Advance() {
    const auto read = [&] { m_token = m_syntax_faults < e_max_syntax_faults ? m_lexer.Next() : Lexer::e_end; };
    Common::SurviveDamage(read, [&](const Common::Exception& error) {
        NoteFault(error.GetMessage());
        ++m_syntax_faults;
        m_token = Lexer::e_dict_end;  // an operand that fits nowhere, so that the entries after it keep their places
    });
}

bool CMapStmParser::IsKeyword(std::string_view word) const {
    return m_token == Lexer::e_keyword && m_lexer.GetText() == word;
}

bool CMapStmParser::IsInSection() const { return m_token != Lexer::e_end && m_token != Lexer::e_keyword; }

void CMapStmParser::NoteFault(std::string_view message) {
    if (m_fault.empty())
        m_fault = message;
}

void CMapStmParser::ReadStatement() {
    static constexpr Section sections[] = {
        {"bfchar",   false, true },
        {"bfrange",  true,  true },
        {"cidchar",  false, false},
        {"cidrange", true,  false},
    };

    if (m_token == Lexer::e_name) {
        const std::string name(m_lexer.GetText());
        Advance();
        if (IsKeyword("usecmap"))
            m_cmap.mp_parent = CMap::GetPredefined(name);
        else if (name == "WMode" && m_token == Lexer::e_number && m_lexer.GetNumber() == 1)
            m_cmap.m_is_horizontal = false;
        return;
    }
    if (IsKeyword("begincodespacerange"))
        return ReadCodeSpaces();
    if (m_token == Lexer::e_keyword && m_lexer.GetText().starts_with("begin")) {
        for (const Section& section : sections)
            if (m_lexer.GetText().substr(5) == section.name)
                return ReadSection(section);
    }
    Advance();
}

void CMapStmParser::ReadCodeSpaces() {
    for (Advance(); m_token == Lexer::e_string; Advance()) {
        const std::string low(m_lexer.GetText());
        Advance();
        if (m_token != Lexer::e_string)
            return;
        const bool is_sound =
            !low.empty() && low.size() <= CMapStm::e_max_code_length && low.size() == m_lexer.GetText().size();
        if (is_sound && m_cmap.m_code_spaces.size() < e_max_code_spaces)
            m_cmap.m_code_spaces.push_back({low, std::string(m_lexer.GetText())});
    }
}

void CMapStmParser::ReadSection(const Section& section) {
    for (Advance(); IsInSection();) {
        const auto source = ReadSource(section.has_ranges);
        if (m_token == Lexer::e_array_begin) {
            ReadTargetArray(source);
        } else if (IsInSection()) {
            const auto target = ReadTarget(section.maps_to_unicode);
            if (source && target)
                Add(*source, *target);
        }
    }
    const std::string end = "end" + std::string(section.name);
    if (!IsKeyword(end))
        NoteFault("Invalid CMap: " + end + " expected");
}

std::optional<CMapStmParser::Source> CMapStmParser::ReadSource(bool is_range) {
    const size_t length = m_token == Lexer::e_string ? m_lexer.GetText().size() : 0;
    bool is_sound = length >= 1 && length <= CMapStm::e_max_code_length;
    const uint32_t low = is_sound ? ToNumber(m_lexer.GetText()) : 0;
    uint32_t high = low;
    Advance();
    if (is_range && IsInSection()) {
        is_sound = is_sound && m_token == Lexer::e_string;
        high = is_sound ? ToNumber(m_lexer.GetText().substr(0, length)) : 0;
        Advance();
    }
    if (!is_sound)
        NoteFault("Invalid CMap: invalid code size");
    return is_sound ? std::optional(Source{low, high, length}) : std::nullopt;
}

std::optional<CMapStm::Target> CMapStmParser::ReadTarget(bool is_unicode) {
    std::optional<CMapStm::Target> target;
    if (m_token == Lexer::e_number) {
        target = {Common::SaturateCast<uint32_t>(m_lexer.GetNumber())};
    } else if (is_unicode && m_token == Lexer::e_string && !m_lexer.GetText().empty()) {
        std::u16string& units = m_cmap.m_leading_units;
        const auto begin = static_cast<uint32_t>(units.size());
        std::string_view text = m_lexer.GetText();
        for (; text.size() > 2; text.remove_prefix(2))
            units += static_cast<char16_t>(ToNumber(text.substr(0, 2)));
        target = {ToNumber(text), begin, static_cast<uint32_t>(units.size() - begin)};
    } else {
        NoteFault("Bad CMap");
    }
    Advance();
    return target;
}

void CMapStmParser::ReadTargetArray(const std::optional<Source>& source) {
    uint64_t code = source ? source->low : 0;
    for (Advance(); IsInSection() && m_token != Lexer::e_array_end; ++code) {
        const auto target = ReadTarget(true);
        if (source && target && code <= source->high)
            Add({static_cast<uint32_t>(code), static_cast<uint32_t>(code), source->length}, *target);
    }
    if (m_token == Lexer::e_array_end)
        Advance();
    if (source && code != source->high + uint64_t{1})
        NoteFault("Invalid CMap: the array size does not match beginbfrange");
}

void CMapStmParser::Add(const Source& source, const CMapStm::Target& target) {
    CMapStm::Mappings& mappings = m_cmap.m_mappings[source.length - 1];
    if (source.low == source.high && target.last == 0 && target.leading_count == 0)
        m_void_codes.push_back(source);
    else
        (source.low == source.high ? mappings.singles : mappings.ranges).Add(source.low, source.high, target);
    m_has_mappings = true;
}

}  // namespace vnx::PDF::Fnt
