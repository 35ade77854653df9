#include "EMF2PDF/Text/EMF_TextRequest.h"

#include <algorithm>

#include "icu/ArabicLetters.h"
#include "icu/BIDIwrap.h"
#include "icu/CodePages.h"

namespace vnx::PDF::EMF {
namespace {

std::u16string ReadCharacters(Common::ByteSpan bytes, bool is_wide) {
    std::u16string text;
    for (size_t i = 0; i < bytes.size(); i += is_wide ? 2 : 1)
        text += static_cast<char16_t>(Common::ReadLittleEndian(bytes, i, is_wide ? 2 : 1));
    return text;
}

/// The code page of the bytes that programs give to fonts of a character set.
const char* GetCodePage(uint8_t char_set) {
    constexpr std::pair<uint8_t, const char*> pages[] = {
        {128, "windows-932" },
        {129, "windows-949" },
        {134, "windows-936" },
        {136, "windows-950" },
        {161, "windows-1253"},
        {162, "windows-1254"},
        {163, "windows-1258"},
        {177, "windows-1255"},
        {178, "windows-1256"},
        {186, "windows-1257"},
        {204, "windows-1251"},
        {222, "windows-874" },
        {238, "windows-1250"},
    };
    const auto* const page = std::ranges::find(pages, char_set, &std::pair<uint8_t, const char*>::first);
    return page != std::end(pages) ? page->second : "windows-1252";
}

/// What all records of texts have.
EMF_TextRequest ReadPlace(const MetafileRecord& record, uint64_t reference_at, uint32_t options, uint64_t rect_at) {
    constexpr uint32_t e_advanced_mode = 2;
    EMF_TextRequest request;
    request.reference = record.GetPoint(reference_at);
    request.options = options;
    request.is_advanced = record.GetUnsigned(24) == e_advanced_mode;
    if (options & EMF_TextRequest::e_fills_box)
        request.box = record.GetRect(rect_at);
    if (options & EMF_TextRequest::e_clipped)
        request.clip = record.GetRect(rect_at);
    return request;
}

}  // namespace

EMF_TextRequest EMF_TextRequest::Read(const MetafileRecord& record, uint64_t offset, bool is_wide) {
    EMF_TextRequest request = ReadPlace(record, offset, record.GetUnsigned(offset + 16), offset + 20);
    request.is_wide = is_wide;
    const uint64_t count = record.GetUnsigned(offset + 8);
    request.text =
        ReadCharacters(record.GetBytes(record.GetUnsigned(offset + 12), is_wide ? 2 * count : count), is_wide);
    if (const uint64_t spacing_at = record.GetUnsigned(offset + 36); spacing_at > 0) {
        const uint64_t step = request.options & e_spacing_pairs ? 8 : 4;
        record.GetBytes(spacing_at, count * step);  // throws when it isn't there
        for (uint64_t i = 0; i < count; ++i)
            request.spacing.push_back(record.GetInt(spacing_at + i * step));
    }
    return request;
}

EMF_TextRequest EMF_TextRequest::ReadSmall(const MetafileRecord& record) {
    constexpr uint64_t e_rect_at = 36;
    uint32_t options = record.GetUnsigned(20);
    const bool has_rect = !(options & e_no_rect);
    if (!has_rect)
        options &= ~(e_fills_box | e_clipped);
    EMF_TextRequest request = ReadPlace(record, 8, options, e_rect_at);
    request.is_wide = !(options & e_small_chars);
    const uint64_t count = record.GetUnsigned(16);
    request.text = ReadCharacters(
        record.GetBytes(has_rect ? e_rect_at + 16 : e_rect_at, request.is_wide ? 2 * count : count), request.is_wide);
    return request;
}

void EMF_TextRequest::DecodeBytes(uint8_t char_set) {
    const ICU::DecodedText decoded = ICU::DecodeCodePage(std::string(text.begin(), text.end()), GetCodePage(char_set));
    std::vector<double> new_spacing(spacing.empty() ? 0 : decoded.text.size());
    for (size_t unit = 0, byte = 0; unit < new_spacing.size(); ++unit)
        for (const size_t end = decoded.ends[unit]; byte < end; ++byte)
            new_spacing[unit] += spacing[byte];
    text = decoded.text;
    spacing = std::move(new_spacing);
}

void EMF_TextRequest::JoinLetters() {
    const std::u16string joined(ICU::JoinLetters(UString(text)).View());
    constexpr char16_t e_lam = 0x644, e_first_lam_alef = 0xFEF5, e_last_lam_alef = 0xFEFC;
    std::vector<double> new_spacing;
    for (size_t i = 0, unit = 0; i < joined.size() && unit < spacing.size(); ++i, ++unit) {
        new_spacing.push_back(spacing[unit]);
        const bool is_pair = joined[i] >= e_first_lam_alef && joined[i] <= e_last_lam_alef && text[unit] == e_lam;
        if (is_pair && unit + 1 < spacing.size())
            new_spacing.back() += spacing[++unit];
    }
    if (!spacing.empty() && new_spacing.size() != joined.size())
        return;
    text = joined;
    spacing = std::move(new_spacing);
}

void EMF_TextRequest::ArrangeFromLeftToRight() {
    constexpr char16_t e_first_hebrew = 0x590;
    if (std::ranges::none_of(text, [](char16_t unit) { return unit >= e_first_hebrew; }))
        return;
    JoinLetters();
    const bool is_right_to_left = options & e_right_to_left;
    std::vector<double> new_spacing;
    if (!spacing.empty())
        for (const int32_t unit : ICU::FindVisualOrder(text, is_right_to_left))
            new_spacing.push_back(spacing[unit]);
    text = ICU::TransformBidi(text, is_right_to_left).View();
    spacing = std::move(new_spacing);
}

}  // namespace vnx::PDF::EMF
