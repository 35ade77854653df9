/*
 * Builds nested operands in flat storage, and makes objects of them on request. `Open` notes how
 * many operands there are, `Close` moves those pushed since into `m_items` and leaves one operand
 * that refers to them, and `MakeObj` follows these references recursively.
 */
#include "PDF/Content/OperandStack.h"

#include "SDF/Array.h"
#include "SDF/Bool.h"
#include "SDF/Dict.h"
#include "SDF/Null.h"
#include "SDF/Number.h"
#include "SDF/Str.h"

namespace vnx::PDF {

void OperandStack::Open(Type type) {
    // This limit also bounds the recursion in `MakeObj`.
    VNX_CHECK(m_open.size() < Common::Limits::e_max_nesting, "Exceeds maximum nesting level");
    m_open.push_back({type, static_cast<uint32_t>(m_operands.size())});
}

// Needs an open container. With 5 [1 2] and no items yet, `open.first` is 1; 1 and 2 move to
// `m_items`, and 5 and an array with `first` 0 and `size` 2 remain. Inner containers close first,
// so the outer one moves just the operand that refers to their items.
const OperandStack::Operand& OperandStack::Close() {
    const Operand open = m_open.back();
    const auto items = m_operands.begin() + open.first;
    const Operand closed{open.type, static_cast<uint32_t>(m_items.size()),
                         static_cast<uint32_t>(m_operands.end() - items)};
    m_items.insert(m_items.end(), items, m_operands.end());
    m_operands.erase(items, m_operands.end());
    m_open.pop_back();
    Push(closed);
    return m_operands.back();
}

SDF::ObjPtr OperandStack::MakeObj(const Operand& operand) const {
    switch (operand.type) {
        case Type::e_bool:
            return std::make_unique<SDF::Bool>(operand.number != 0);
        case Type::e_number:
            return std::make_unique<SDF::Number>(operand.number);
        case Type::e_name:
            return std::make_unique<SDF::Name>(GetText(operand));
        case Type::e_string:
            return std::make_unique<SDF::Str>(GetText(operand));
        case Type::e_array: {
            auto array = std::make_unique<SDF::Array>(operand.size);
            for (const Operand& item : GetItems(operand))
                array->PushBack(MakeObj(item));
            return array;
        }
        case Type::e_dict: {
            // A pair that is none is left out: losing the operator over it would unbalance marked content.
            auto dict = std::make_unique<SDF::Dict>();
            const std::span<const Operand> items = GetItems(operand);
            // An odd item at the end has no value and is dropped: /A 1 /B gives only A.
            for (size_t i = 0; i + 1 < items.size(); i += 2)
                if (items[i].type == Type::e_name)
                    dict->Put(GetText(items[i]), MakeObj(items[i + 1]));
            return dict;
        }
        default:
            return std::make_unique<SDF::Null>();
    }
}

}  // namespace vnx::PDF
