#include "PDF/Function/PostScriptFunctionParser.h"

#include <algorithm>
#include <string>

#include "Common/Exception.h"
#include "Common/Limits.h"

namespace vnx::PDF::Funct {

namespace {

/// In the order of Opcode.
constexpr const char* e_operator_names[] = {
    "abs",   "add",  "and",   "atan", "bitshift", "ceiling", "copy", "cos",      "cvi",  "cvr", "div",
    "dup",   "eq",   "exch",  "exp",  "false",    "floor",   "ge",   "gt",       "idiv", "if",  "ifelse",
    "index", "le",   "ln",    "log",  "lt",       "mod",     "mul",  "ne",       "neg",  "not", "or",
    "pop",   "roll", "round", "sin",  "sqrt",     "sub",     "true", "truncate", "xor",
};
static_assert(std::size(e_operator_names) == size_t(Opcode::e_expression));

constexpr const char* e_invalid = "Invalid PostScript function";

}  // namespace

PostScriptProgram PostScriptFunctionParser::ParseExpression() {
    OprDispatch();
    VNX_CHECK(m_program.size() == 1 && m_cur_expr.size() == 1, e_invalid);
    while (m_open_braces > 0 && OprDispatch()) {
    }
    VNX_CHECK(m_cur_expr.size() == 1,
              "Invalid PostScript function. if/ifelse statements don't match the procedure brackets.");
    return std::move(m_program);
}

bool PostScriptFunctionParser::OprDispatch() {
    const size_t size_before = m_program.size();
    bool are_operands_valid = true;
    for (SDF::Lexer::Token token; (token = m_lexer.Next()) != SDF::Lexer::e_end;) {
        VNX_CHECK(m_program.size() < Common::Limits::e_max_calculator_instructions, e_invalid);
        const std::string_view word = token == SDF::Lexer::e_keyword ? m_lexer.GetText() : "";
        if (token == SDF::Lexer::e_number) {
            m_program.push_back({.opcode = Opcode::e_number, .value = m_lexer.GetNumber()});
        } else if (word == "true" || word == "false") {
            AppendOperator(word);
        } else if (word.empty() || word == "null") {
            are_operands_valid = false;
        } else {
            VNX_CHECK(are_operands_valid, "Invalid operand to a PostScript function");
            AppendOperator(word);
            return true;
        }
    }
    m_program.resize(size_before);  // operands without an operator
    return false;
}

void PostScriptFunctionParser::AppendOperator(std::string_view name) {
    if (name == "{") {
        ++m_open_braces;
        m_cur_expr.push_back(m_program.size());
        m_program.push_back({Opcode::e_expression});
    } else if (name == "}") {
        --m_open_braces;
    } else if (name == "if") {
        CloseProcedure(Opcode::e_if, m_program.size());
    } else if (name == "ifelse") {
        const uint32_t second = CloseProcedure(Opcode::e_jump, m_program.size());
        CloseProcedure(Opcode::e_ifelse, second + 1);
    } else {
        const auto found = std::lower_bound(std::begin(e_operator_names), std::end(e_operator_names), name);
        VNX_CHECK(found != std::end(e_operator_names) && *found == name,
                  "Unknown operator: " + std::string(name) + " encountered in a PostScript function");
        m_program.push_back({static_cast<Opcode>(found - e_operator_names)});
    }
}

uint32_t PostScriptFunctionParser::CloseProcedure(Opcode jump, size_t target) {
    VNX_CHECK(!m_cur_expr.empty(), e_invalid);
    const uint32_t opening = m_cur_expr.back();
    m_cur_expr.pop_back();
    m_program[opening] = {jump, static_cast<uint32_t>(target)};
    return opening;
}

}  // namespace vnx::PDF::Funct
