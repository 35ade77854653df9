#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

/// The operands before a content operator. They are plain values, not objects: nearly all of them are read once and
/// dropped, and an allocation for each would be most of the cost of reading a page.
class OperandStack {
public:
    using Type = SDF::Obj::Type;

    struct Operand {
        Type type;
        uint32_t first = 0;  ///< where its text or its items lie
        uint32_t size = 0;
        double number = 0;  ///< of a boolean: 0 or 1
    };

    void Clear() {
        m_operands.clear();
        m_items.clear();
        m_texts.clear();
        m_open.clear();
    }

    /// The items of a container that is still open count as operands.
    size_t Size() const { return m_operands.size(); }
    std::span<const Operand> All() const { return m_operands; }
    /// 0 is the last one.
    const Operand& FromTop(size_t index) const { return m_operands[m_operands.size() - 1 - index]; }

    void Push(const Operand& operand) {
        VNX_CHECK(m_operands.size() + m_items.size() < Common::Limits::e_max_operands, "Too many operands");
        m_operands.push_back(operand);
    }
    void PushText(Type type, std::string_view text) {
        Push({type, static_cast<uint32_t>(m_texts.size()), static_cast<uint32_t>(text.size())});
        m_texts.append(text);
    }

    /// What is pushed from now on belongs to a new array or dictionary.
    void Open(Type type);
    bool IsInContainer() const { return !m_open.empty(); }
    bool IsIn(Type type) const { return IsInContainer() && m_open.back().type == type; }
    /// Makes one operand of the innermost open container, and returns it.
    const Operand& Close();

    // These throw for an operand of another type, as objects do.

    static double GetNumber(const Operand& operand) { return Expect(operand, Type::e_number, "GetNumber").number; }
    std::string_view GetName(const Operand& operand) const { return GetText(Expect(operand, Type::e_name, "GetName")); }
    std::string_view GetString(const Operand& operand) const {
        return GetText(Expect(operand, Type::e_string, "GetBuffer"));
    }
    std::span<const Operand> GetElements(const Operand& operand) const {
        return GetItems(Expect(operand, Type::e_array, "GetAt"));
    }

    /// A direct object that belongs to no document.
    SDF::ObjPtr MakeObj(const Operand& operand) const;

private:
    static const Operand& Expect(const Operand& operand, Type type, const char* operation) {
        if (operand.type != type) [[unlikely]]
            SDF::Obj::IllegalFunctionException(operation);
        return operand;
    }
    std::string_view GetText(const Operand& operand) const { return {m_texts.data() + operand.first, operand.size}; }
    std::span<const Operand> GetItems(const Operand& operand) const {
        return {m_items.data() + operand.first, operand.size};
    }

    std::vector<Operand> m_operands;
    std::vector<Operand> m_items;  // of the closed containers
    std::string m_texts;
    std::vector<Operand> m_open;  // `first` is the place of the first item among the operands
};

}  // namespace vnx::PDF
