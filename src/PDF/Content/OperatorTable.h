#pragma once

#include <cstdint>
#include <string_view>

#include "PDF/Content/Operation.h"

namespace vnx::PDF {

/// How one content operator is written.
struct OperatorSyntax {
    enum Trait : uint8_t {
        e_makes_element = 1,    ///< so it can't stand inside an array or dictionary
        e_takes_container = 2,  ///< it closes those that are still open, and takes the outermost as its operand
        e_has_objects = 4,      ///< its operands are not simply `operand_count` numbers
    };

    std::string_view name;
    Operator op;
    uint8_t operand_count;  ///< the least
    uint8_t traits = 0;
};

/// Null for a token that is no operator.
const OperatorSyntax* FindOperator(std::string_view token);

/// Whether a token that is no operator starts as only one of them does. PDF/A tells that from an illegal operator.
bool IsMisspeltOperator(std::string_view token);

}  // namespace vnx::PDF
