#pragma once

#include <cstdint>
#include <vector>

namespace vnx::PDF::Funct {

// clang-format off
/// The operators of the calculator language in alphabetical order, then what only the compiler makes.
enum class Opcode : uint8_t {
    e_abs, e_add, e_and, e_atan, e_bitshift, e_ceiling, e_copy, e_cos, e_cvi, e_cvr, e_div, e_dup, e_eq, e_exch, e_exp,
    e_false, e_floor, e_ge, e_gt, e_idiv, e_if, e_ifelse, e_index, e_le, e_ln, e_log, e_lt, e_mod, e_mul, e_ne, e_neg,
    e_not, e_or, e_pop, e_roll, e_round, e_sin, e_sqrt, e_sub, e_true, e_truncate, e_xor,
    e_expression, e_number, e_jump
};
// clang-format on

/// Procedures are flattened: `e_if` stands before one and skips it for false, `e_ifelse` stands before the first of two
/// and skips it for anything but true, and `e_jump` between the two skips the second. All jumps lead forward.
struct Instruction {
    Opcode opcode;
    uint32_t target = 0;  ///< of a jump
    double value = 0;     ///< of a number
};

using PostScriptProgram = std::vector<Instruction>;

}  // namespace vnx::PDF::Funct
