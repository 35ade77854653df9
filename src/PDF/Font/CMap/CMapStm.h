#pragma once

#include <array>
#include <optional>
#include <string>

#include "Common/ByteOrder.h"
#include "PDF/Font/CMap/CMap.h"
#include "PDF/Font/RangeMap.h"

namespace vnx::PDF::Fnt {

/// A CMap that is read from its program text. Faulty entries are left out; the constructors throw only when no sound
/// one is left.
class CMapStm final : public CMap {
public:
    CMapStm(const SDF::Obj& stream, int depth);
    CMapStm(std::string_view name, std::span<const uint8_t> program);

    static std::vector<uint8_t> ReadProgram(const SDF::Obj& stream);

    uint32_t MapToCID(uint32_t char_code) const override;
    Code MapToCID(std::span<const uint8_t> text) const override;
    size_t MapToUnicode(uint32_t char_code, std::span<char16_t> out) const override;
    const SDF::Obj* GetStream() const override { return mp_stream; }
    const char* GetName() const override { return m_name.c_str(); }

private:
    friend class CMapStmParser;

    static constexpr size_t e_max_code_length = 4;

    /// Of up to four bytes, the highest first.
    static uint32_t ReadCode(std::span<const uint8_t> bytes) {
        return static_cast<uint32_t>(Common::ReadBigEndian(bytes, 0, bytes.size()));
    }

    /// What the first code of a range maps to: a CID, or UTF-16 units. The last value grows along the range.
    struct Target {
        uint32_t last;
        uint32_t leading_begin = 0;  ///< the units before it, in `m_leading_units`
        uint32_t leading_count = 0;
    };

    /// The mappings of the codes of one length. Single codes go before ranges.
    struct Mappings {
        RangeMap<Target> singles, ranges;
    };

    /// The codes of one length whose every byte lies between those of two codes.
    struct CodeSpace {
        bool Begins(std::span<const uint8_t> text) const;

        std::string low, high;
    };

    std::optional<Target> Find(uint32_t char_code, size_t length) const;
    std::optional<Target> Find(uint32_t char_code) const;
    uint32_t GetCID(const Target& target) const;

    std::array<Mappings, e_max_code_length> m_mappings;
    std::u16string m_leading_units;
    std::vector<CodeSpace> m_code_spaces;
    const SDF::Obj* mp_stream = nullptr;
    std::string m_name;
    Ptr mp_parent;  ///< answers for what this one doesn't map
};

}  // namespace vnx::PDF::Fnt
