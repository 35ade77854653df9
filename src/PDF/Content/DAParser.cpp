#include "PDF/Content/DAParser.h"

#include "Common/Damage.h"
#include "PDF/Content/ContentParser.h"
#include "PDF/Content/RunOperation.h"

namespace vnx::PDF {
namespace {

using SDF::Obj;

/// Most operators are known by so many of their first letters; 0 asks for the whole name.
constexpr struct {
    std::string_view name;
    size_t letters;
} e_appearance_operators[] = {
  // clang-format off
    {"d", 0},  {"g", 0},  {"sc", 0}, {"SC", 0}, {"scn", 3}, {"SCN", 3},
    {"CS", 1}, {"G", 1},  {"i", 1},  {"j", 1},  {"J", 1},   {"k", 1},  {"K", 1},  {"RG", 1}, {"w", 1},
    {"cs", 2}, {"gs", 2}, {"rg", 2}, {"ri", 2},
    {"Tc", 2}, {"Tw", 2}, {"Tz", 2}, {"TL", 2}, {"Ts", 2},  {"Tr", 2}, {"Tm", 2}, {"Tf", 2},
  // clang-format on
};

const OperatorSyntax* FindAppearanceOperator(std::string_view token) {
    for (const auto& [name, letters] : e_appearance_operators)
        if (letters == 0 ? token == name : token.starts_with(name.substr(0, letters)))
            return FindOperator(name);
    return nullptr;
}

bool TakesOperands(const OperatorSyntax& syntax, size_t count) {
    if (syntax.name == "sc" || syntax.name == "SC")
        return count == 1 || count == 3 || count == 4;
    if (syntax.name == "scn" || syntax.name == "SCN" || syntax.name == "ri")
        return count >= 1;
    return count == syntax.operand_count;
}

class AppearanceParser final : public ContentParser {
public:
    AppearanceParser(const ContentResources& resources, DAParser& result)
        : ContentParser(resources), m_resources(resources), m_result(result) {}

    /// False at the end.
    bool RunNext(ElementBuilderImpl& element) {
        m_has_operator = false;
        bool has_ended = false;
        const auto run_next = [&] {
            const Operation* operation = Next();
            has_ended = !operation;
            if (operation)
                RunOperation(*operation, element, m_cache, 0);
        };
        Common::SurviveDamage(run_next, [&](const Common::Exception&) {
            if (!m_has_operator && !m_operands.IsInContainer())
                throw;
        });
        return !has_ended;
    }

private:
    const OperatorSyntax* Recognize(std::string_view token) override {
        while (m_operands.IsInContainer())
            m_operands.Close();
        const OperatorSyntax* syntax = FindAppearanceOperator(token);
        m_has_operator =
            syntax && TakesOperands(*syntax, m_operands.Size()) && (syntax->op != Operator::e_font || NoteFont());
        return m_has_operator ? syntax : nullptr;
    }

    /// Tells whether the resources have the font.
    bool NoteFont() {
        if (m_operands.FromTop(1).type != Obj::e_name || m_operands.FromTop(0).type != Obj::e_number)
            return false;
        m_result.m_font_name = m_operands.GetName(m_operands.FromTop(1));
        m_result.m_font_size = m_operands.FromTop(0).number;
        return m_resources.FindResource("Font", m_result.m_font_name) != nullptr;
    }

    const ContentResources& m_resources;
    DAParser& m_result;
    ResourceCache m_cache;
    bool m_has_operator = false;  // so that a failure is the operator's, and not one of syntax
};

}  // namespace

void DAParser::Parse(ElementBuilderImpl& element, const Obj& default_appearance, Obj* resources1, Obj* resources2) {
    m_font_name.clear();
    m_font_size = 0;
    element.Reset();

    ContentResources resources;
    resources.Push(resources1);
    resources.Push(resources2);
    AppearanceParser parser(resources, *this);
    parser.Open(default_appearance.GetBytes(), nullptr);
    while (parser.RunNext(element)) {
    }
}

}  // namespace vnx::PDF
