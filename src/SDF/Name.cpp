#include "SDF/Name.h"

#include <array>
#include <cstring>

#include "Common/Exception.h"
#include "SDF/ObjArena.h"
#include "SDF/PredefinedNameTable.h"

namespace vnx::SDF {
namespace {

static_assert(std::ranges::is_sorted(PredefinedNameTable));

constexpr size_t e_longest_predefined = 25;
constexpr int e_hash_bits = 12;
constexpr uint16_t e_empty_slot = UINT16_MAX;

/// Looks at four bytes and the length, and needs no loop.
constexpr size_t Hash(std::string_view text) {
    const size_t size = text.size();
    const auto at = [text](size_t i) { return uint64_t{static_cast<uint8_t>(text[i])}; };
    const uint64_t sample = size | at(0) << 8 | at(size / 4) << 16 | at(size / 2) << 24 | at(size - 1) << 32;
    return sample * 0x9E3779B97F4A7C15 >> (64 - e_hash_bits);
}

constexpr size_t NextSlot(size_t slot) { return (slot + 1) % (1 << e_hash_bits); }

/// Open addressing, a seventh full: nearly every search ends at its first slot.
constexpr auto e_slots = [] {
    std::array<uint16_t, 1 << e_hash_bits> slots{};
    slots.fill(e_empty_slot);
    for (uint16_t id = 0; id < std::size(PredefinedNameTable); ++id) {
        size_t slot = Hash(PredefinedNameTable[id]);
        while (slots[slot] != e_empty_slot)
            slot = NextSlot(slot);
        slots[slot] = id;
    }
    return slots;
}();

std::string_view GetPredefined(NameId id) {
    VNX_CHECK(static_cast<size_t>(id) < std::size(PredefinedNameTable), "Bad name id");
    return PredefinedNameTable[static_cast<size_t>(id)];
}

}  // namespace

DictKey::DictKey(const Name& name) : DictKey(name.GetText()) {}

DictKey::DictKey(NameId id) : DictKey(GetPredefined(id)) {}

Name::Name(NameId id) : Name(GetPredefined(id)) {}

std::optional<NameId> Name::FindPredefined(std::string_view text) {
    if (text.empty() || text.size() > e_longest_predefined)
        return std::nullopt;
    for (size_t slot = Hash(text); e_slots[slot] != e_empty_slot; slot = NextSlot(slot))
        if (PredefinedNameTable[e_slots[slot]] == text)
            return NameId{e_slots[slot]};
    return std::nullopt;
}

std::unique_ptr<Name> Name::MakeKey(std::string_view text) {
    static Name* const shared_keys = MakeSharedKeys();
    const std::optional<NameId> id = FindPredefined(text);
    return std::unique_ptr<Name>(id ? shared_keys + static_cast<size_t>(*id) : new Name(text));
}

/// They are never destroyed: a document may end after the static objects have.
Name* Name::MakeSharedKeys() {
    alignas(Name) static std::byte memory[sizeof(Name) * std::size(PredefinedNameTable)];
    Name* const keys = reinterpret_cast<Name*>(memory);
    for (size_t i = 0; i < std::size(PredefinedNameTable); ++i)
        (::new (keys + i) Name(PredefinedNameTable[i]))->m_is_shared = true;
    return keys;
}

void Name::SetText(std::string_view text) {
    if (m_is_shared)
        IllegalFunctionException("SetName");
    Name other(text);  // `text` may lie in this name
    std::swap(m_is_copy, other.m_is_copy);
    std::swap(m_size, other.m_size);
    std::swap(mp_text, other.mp_text);
    NotifyModified(true);
}

void Name::InitName(std::string_view text) {
    if (const std::optional<NameId> id = FindPredefined(text)) {
        mp_text = PredefinedNameTable[static_cast<size_t>(*id)].data();
    } else {
        text = text.substr(0, text.find('\0'));
        char* copy = static_cast<char*>(ObjArena::Allocate(text.size() + 1));
        *std::ranges::copy(text, copy).out = '\0';
        mp_text = copy;
        m_is_copy = true;
    }
    m_size = static_cast<uint32_t>(text.size());
}

void Name::Release() {
    if (m_is_copy)
        ObjArena::Free(const_cast<char*>(mp_text));
}

}  // namespace vnx::SDF
