#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "Common/Export.h"

namespace vnx::SDF {

class Name;

/// A place in the table of predefined names (`PredefinedNameTable`).
enum class NameId : uint32_t {};

/// The text of a name, borrowed for the time of a call. Write keys as literals, `FindObj("Type")`: the compiler folds
/// them into the integer that dictionaries compare, so nothing is hashed or copied.
class VNX_API DictKey {
public:
    constexpr DictKey(std::string_view text) : m_text(text), m_prefix(PrefixOf(text)) {}
    constexpr DictKey(const char* text) : DictKey(std::string_view(text)) {}
    DictKey(const std::string& text) : DictKey(std::string_view(text)) {}
    DictKey(const Name& name);
    DictKey(NameId id);

    constexpr std::string_view GetText() const { return m_text; }
    /// The first eight bytes as a big-endian number, which orders as the text does.
    constexpr uint64_t GetPrefix() const { return m_prefix; }

private:
    static constexpr uint64_t PrefixOf(std::string_view text) {
        uint64_t prefix = 0;
#pragma GCC unroll 8
        for (size_t i = 0; i < 8; ++i) {
            if (i >= text.size())
                break;
            prefix |= uint64_t{static_cast<uint8_t>(text[i])} << (56 - 8 * i);
        }
        return prefix;
    }

    std::string_view m_text;
    uint64_t m_prefix;
};

}  // namespace vnx::SDF
