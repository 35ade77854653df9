#include "PDF/BitmapCache/DocList.h"

#include <libdeflate.h>

#include <algorithm>
#include <array>
#include <charconv>

#include "Filters/Base64.h"
#include "Platform/Process.h"
#include "SDF/DocImpl.h"
#include "SDF/Parser/FileHeader.h"

namespace vnx::PDF {
namespace {

// An entry is six lines for each of its owners: the slot as one byte, the key, the state, the process, its start, 0.
using Lines = std::array<std::string_view, 6>;
constexpr std::string_view e_modified_state = "1", e_reusable_state = "2";

bool TakeLines(std::string_view& text, Lines& lines) {
    for (std::string_view& line : lines) {
        const size_t end = text.find('\n');
        if (end == std::string_view::npos)
            return false;
        line = text.substr(0, end);
        text.remove_prefix(end + 1);
    }
    return true;
}

template <class Number>
Number ToNumber(std::string_view text) {
    Number number = 0;
    std::from_chars(text.begin(), text.end(), number);
    return number;
}

/// White space doesn't read back from the first line of an entry.
bool IsUsableSlot(int slot) { return slot != ' ' && (slot < '\t' || slot > '\r'); }

}  // namespace

DocList::DocList(std::string_view text) {
    for (Lines lines; TakeLines(text, lines);) {
        const Owner owner{ToNumber<uint32_t>(lines[3]), ToNumber<uint64_t>(lines[4])};
        const bool is_live =
            owner.process_id != 0 && owner.start_time != 0 && Platform::GetProcessStartTime(owner.process_id) != 0;
        const bool is_reusable = lines[2] == e_reusable_state;
        if (lines[0].size() != 1 || (!is_live && !is_reusable))
            continue;
        const auto slot = static_cast<uint8_t>(lines[0].front());
        Entry* entry = FindSlot(slot);
        if (!entry)
            entry = &m_entries.emplace_back(Entry{slot, std::string(lines[1]), is_reusable, {}});
        if (is_live)
            entry->owners.push_back(owner);
    }
}

std::string DocList::ToText() const {
    std::string text;
    for (const Entry& entry : m_entries) {
        const std::string state(entry.is_reusable ? e_reusable_state : e_modified_state);
        for (const Owner& owner : entry.owners.empty() ? std::vector<Owner>(1) : entry.owners)
            text += static_cast<char>(entry.slot) + ('\n' + entry.key) + '\n' + state + '\n' +
                    std::to_string(owner.process_id) + '\n' + std::to_string(owner.start_time) + "\n0\n";
    }
    return text;
}

std::string DocList::GetKey(const SDF::SDFDoc& doc) {
    constexpr uint64_t e_tail_size = 2048;
    const uint64_t size = doc.GetImpl().GetInputSize();
    if (size == 0)
        return {};
    const std::string tail = SDF::ReadFilePart(doc.GetImpl(), size - std::min(size, e_tail_size), e_tail_size);
    std::string key = std::to_string(libdeflate_crc32(0, tail.data(), tail.size())) + ',' + std::to_string(size);

    const SDF::Obj* id = doc.GetTrailer()->FindArray("ID");
    if (id && id->Size() == 2 && id->GetAt(1)->IsString())
        if (const UString text = id->GetAt(1)->GetAsPDFText(); !text.Empty())
            key += ',' + Filters::EncodeBase64(std::vector<uint8_t>(text.begin(), text.end()));  // their low bytes
    return key;
}

DocList::Owner DocList::GetThisProcess() {
    const Platform::ProcessIdentity identity = Platform::GetProcessIdentity();
    return {identity.id, static_cast<uint64_t>(identity.start_time)};
}

DocList::Entry* DocList::FindSlot(int slot) {
    const auto entry = std::ranges::find(m_entries, slot, &Entry::slot);
    return entry != m_entries.end() ? &*entry : nullptr;
}

DocList::Entry* DocList::FindReusable(std::string_view key) {
    const auto entry = std::find_if(m_entries.rbegin(), m_entries.rend(),
                                    [key](const Entry& each) { return each.is_reusable && each.key == key; });
    return entry != m_entries.rend() ? &*entry : nullptr;
}

DocList::Entry& DocList::Add() {
    for (int slot = 0; slot <= UINT8_MAX; ++slot)
        if (IsUsableSlot(slot) && !FindSlot(slot))
            return m_entries.emplace_back(Entry{static_cast<uint8_t>(slot), {}, false, {}});
    Entry& reused = Touch(m_entries.front());
    return reused = {reused.slot, {}, false, {}};
}

DocList::Entry& DocList::Touch(Entry& entry) {
    const auto position = m_entries.begin() + (&entry - m_entries.data());
    std::rotate(position, position + 1, m_entries.end());
    return m_entries.back();
}

void DocList::Release(int slot) {
    if (Entry* entry = FindSlot(slot))
        if (const auto owner = std::ranges::find(entry->owners, GetThisProcess()); owner != entry->owners.end())
            entry->owners.erase(owner);
}

}  // namespace vnx::PDF
