#include "SDF/Parser/Parser.h"

#include "Common/NestingGuard.h"
#include "Common/Numeric.h"
#include "Common/ScopeExit.h"
#include "SDF/Array.h"
#include "SDF/Bool.h"
#include "SDF/Dict.h"
#include "SDF/Null.h"
#include "SDF/Number.h"
#include "SDF/PDFA/PDFAErrorCode.h"
#include "SDF/Parser/PDFASyntax.h"
#include "SDF/Str.h"

namespace vnx::SDF {

bool Parser::ReadOperands() {
    while (GetObj()) {
    }
    return !GetToken().empty();
}

bool Parser::IsNumberOperand(size_t index) const {
    const ObjPtr& obj = m_stack.at(index).obj;
    return !obj || (!obj->IsIndirect() && obj->IsNumber());
}

double Parser::GetNumberOperand(size_t index) const {
    const Operand& operand = m_stack.at(index);
    return operand.obj ? operand.obj->GetNumber() : operand.number;
}

Obj* Parser::GetOperand(size_t index) {
    Operand& operand = m_stack.at(index);
    if (!operand.obj)
        operand.obj = std::make_unique<Number>(std::exchange(operand.number, 0), Common::e_all_digits);
    return operand.obj.get();
}

ObjPtr Parser::TakeOperand(size_t index) {
    GetOperand(index);
    return std::move(m_stack[index].obj);
}

void Parser::PopAndDelete() {
    if (m_stack.size() > m_floor)
        m_stack.pop_back();
}

bool Parser::ContainerOperator(std::string_view) { return false; }

bool Parser::PopReference(int64_t& obj_num) {
    const size_t size = m_stack.size();
    if (size < m_floor + 2 || !IsNumberOperand(size - 2) || !IsNumberOperand(size - 1))
        return false;
    obj_num = Common::SaturateCast<int64_t>(GetNumberOperand(size - 2));
    m_stack.resize(size - 2);
    return true;
}

bool Parser::PushObject(Lexer::Token token) {
    switch (token) {
        case Lexer::e_number:
            PushNumber(m_lexer.GetNumber());
            return true;
        case Lexer::e_name:
            Push(std::make_unique<Name>(m_lexer.GetText()));
            return true;
        case Lexer::e_string: {
            auto string = std::make_unique<Str>(m_lexer.GetText());
            string->m_is_as_in_file = true;
            Push(std::move(string));
            return true;
        }
        case Lexer::e_array_begin:
            return LexContainer(Lexer::e_array_end);
        case Lexer::e_dict_begin:
            return LexContainer(Lexer::e_dict_end);
        case Lexer::e_keyword:
            return PushKeyword(m_lexer.GetText());
        default:
            return false;
    }
}

bool Parser::PushKeyword(std::string_view keyword) {
    if (keyword == "true" || keyword == "false")
        Push(std::make_unique<Bool>(keyword == "true"));
    else if (keyword == "null")
        Push(std::make_unique<Null>());
    else
        return false;
    return true;
}

bool Parser::LexContainer(Lexer::Token closing) {
    const Common::NestingGuard guard(m_depth, Common::Limits::e_max_syntax_nesting);
    const Common::ScopeExit restore([this, outer = std::exchange(m_floor, m_stack.size())] { m_floor = outer; });

    const bool is_complete = ReadContent(closing);
    m_floor = std::min(m_floor, m_stack.size());
    ObjPtr container = closing == Lexer::e_array_end ? MakeArray() : MakeDict();
    m_stack.resize(m_floor);
    Push(std::move(container));
    return is_complete;
}

bool Parser::ReadContent(Lexer::Token closing) {
    for (;;) {
        const Lexer::Token token = m_lexer.Next();
        if (token == closing)
            return true;
        if (token == Lexer::e_name && closing == Lexer::e_dict_end && (m_stack.size() - m_floor) % 2 == 0) {
            Push(Name::MakeKey(m_lexer.GetText()));
            continue;
        }
        if (PushObject(token))
            continue;

        // The operator may be one that has cut an inner container short: ">>" after an array without its "]".
        const std::string_view text = GetToken();
        if (text == (closing == Lexer::e_array_end ? "]" : ">>"))
            return true;
        VNX_CHECK(closing != Lexer::e_dict_end || text != ">" || m_lexer.IsForgiving(), "'<<' is not matched");
        if (!ContainerOperator(text) || text.empty()) {
            m_lexer.Report(PDFA::e_PDFA0_1_1);
            return false;
        }
    }
}

ObjPtr Parser::MakeArray() {
    const size_t count = m_stack.size() - m_floor;
    PDFA::CheckContainerSize(m_lexer, Obj::e_array, count);
    auto array = std::make_unique<Array>(count);
    for (size_t i = m_floor; i < m_stack.size(); ++i)
        array->m_elements.push_back(TakeOperand(i).release());
    return array;
}

ObjPtr Parser::MakeDict() {
    const size_t count = m_stack.size() - m_floor;
    VNX_CHECK(count % 2 == 0 || m_lexer.IsForgiving(), "the number of key-value elements should be even");
    auto dict = std::make_unique<Dict>();
    dict->m_slots.reserve(count / 2);
    for (size_t i = m_floor; i < m_stack.size(); ++i) {
        ObjPtr& key = m_stack[i].obj;
        if (!key || key->IsIndirect() || !key->IsName() || i + 1 == m_stack.size()) {
            VNX_CHECK(m_lexer.IsForgiving(), "Bad key");
            m_lexer.Report(PDFA::e_PDFA0_1_1);
            continue;
        }
        ObjPtr value = TakeOperand(++i);
        if (const Name* name = value->IsIndirect() ? nullptr : value->As<Name>(); name && name->IsShared())
            value = name->Clone();  // it stood where a key was due
        dict->AppendEntry(std::unique_ptr<Name>(static_cast<Name*>(key.release())), std::move(value));
    }
    dict->SortEntries();
    PDFA::CheckContainerSize(m_lexer, Obj::e_dict, dict->Size());
    return dict;
}

}  // namespace vnx::SDF
