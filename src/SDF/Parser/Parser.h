#pragma once

#include <vector>

#include "SDF/Obj.h"
#include "SDF/Parser/Lexer.h"

namespace vnx::SDF {

/// Builds objects from tokens. PDF syntax is postfix: operands pile up on a stack until an operator says what they are
/// for.
///
///     while (parser.ReadOperands()) {
///         Run(parser.GetToken());
///         parser.ClearStack();
///     }
class Parser {
public:
    Parser() = default;
    explicit Parser(std::span<const uint8_t> input) : m_lexer(input) {}
    explicit Parser(Filters::Filter& input) : m_lexer(input) {}
    virtual ~Parser() = default;

    Lexer& GetLexer() { return m_lexer; }

    /// Pushes the next object. False: an operator or the end came instead, or cut short a container, which is pushed
    /// as far as it was read.
    bool GetObj() { return PushObject(m_lexer.Next()); }
    /// Pushes objects up to the next operator. False at the end of the input.
    bool ReadOperands();
    /// The operator that stopped the reading; empty at the end of the input.
    std::string_view GetToken() const { return m_lexer.GetText(); }

    /// Operands are counted from the bottom of the stack.
    size_t GetOperandCount() const { return m_stack.size(); }
    bool IsNumberOperand(size_t index) const;
    /// Unlike `GetOperand`, makes no object. Throws for another kind.
    double GetNumberOperand(size_t index) const;
    Obj* GetOperand(size_t index);
    /// Leaves the number 0 in its place.
    ObjPtr TakeOperand(size_t index);

    void Push(ObjPtr obj) { m_stack.push_back({std::move(obj), 0}); }
    void PushNumber(double value) { m_stack.push_back({nullptr, value}); }
    void PopAndDelete();
    void ClearStack() { m_stack.clear(); }

protected:
    /// An operator, or the end, was met inside an array or dictionary. True: it is dealt with; false: it ends them.
    virtual bool ContainerOperator(std::string_view token);

    /// For the operator "R": pops the object number and the generation, if the open container ends with two plain
    /// numbers.
    bool PopReference(int64_t& obj_num);

    Lexer m_lexer;

private:
    /// Most numbers are operands of "R" and never need an object.
    struct Operand {
        ObjPtr obj;
        double number;
    };

    bool PushObject(Lexer::Token token);
    bool PushKeyword(std::string_view keyword);
    bool LexContainer(Lexer::Token closing);
    bool ReadContent(Lexer::Token closing);
    ObjPtr MakeArray();
    ObjPtr MakeDict();

    std::vector<Operand> m_stack;
    size_t m_floor = 0;  ///< Where the operands of the open container begin.
    int m_depth = 0;
};

}  // namespace vnx::SDF
