#pragma once

#include <string_view>
#include <vector>

#include "PDF/Function/PostScriptProgram.h"
#include "SDF/Parser/Lexer.h"

namespace vnx::PDF::Funct {

/// Compiles the text of a calculator function. A procedure ends at its "if"; what follows the last brace is ignored.
class PostScriptFunctionParser {
public:
    explicit PostScriptFunctionParser(Filters::Filter& text) : m_lexer(text) {}

    PostScriptProgram ParseExpression();

private:
    /// False at the end of the text.
    bool OprDispatch();
    void AppendOperator(std::string_view name);
    /// Turns the opening of the innermost procedure into a jump, and returns where that stands.
    uint32_t CloseProcedure(Opcode jump, size_t target);

    SDF::Lexer m_lexer;
    PostScriptProgram m_program;
    int m_open_braces = 0;
    std::vector<uint32_t> m_cur_expr;  // openings that no "if" or "ifelse" has claimed yet
};

}  // namespace vnx::PDF::Funct
