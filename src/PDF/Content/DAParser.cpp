#include "PDF/Content/DAParser.h"

#include <algorithm>

#include "PDF/Content/ContentParser.h"
#include "PDF/Content/RunOperation.h"

namespace vnx::PDF {
namespace {

using SDF::Obj;

constexpr std::string_view e_whole_names[] = {"d", "g", "sc", "SC"};
constexpr struct {
    std::string_view start, name;
} e_name_starts[] = {
    {"C",   "CS" },
    {"G",   "G"  },
    {"i",   "i"  },
    {"j",   "j"  },
    {"J",   "J"  },
    {"k",   "k"  },
    {"K",   "K"  },
    {"R",   "RG" },
    {"w",   "w"  },
    {"cs",  "cs" },
    {"gs",  "gs" },
    {"rg",  "rg" },
    {"ri",  "ri" },
    {"Tc",  "Tc" },
    {"Tw",  "Tw" },
    {"Tz",  "Tz" },
    {"TL",  "TL" },
    {"Ts",  "Ts" },
    {"Tr",  "Tr" },
    {"Tm",  "Tm" },
    {"Tf",  "Tf" },
    {"scn", "scn"},
    {"SCN", "SCN"},
};

/// Most operators are known by how they start.
const OperatorSyntax* FindAppearanceOperator(std::string_view token) {
    if (std::ranges::find(e_whole_names, token) != std::end(e_whole_names))
        return FindOperator(token);
    for (const auto& [start, name] : e_name_starts)
        if (token.starts_with(start))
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
        try {
            const Operation* operation = Next();
            if (!operation)
                return false;
            RunOperation(*operation, element, m_cache, 0);
        } catch (const Common::Exception&) {
            if (!m_has_operator && !m_operands.IsInContainer())
                throw;
        }
        return true;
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
    element.BeginText();
    element.BeginElement();

    ContentResources resources;
    resources.Push(resources1);
    resources.Push(resources2);
    AppearanceParser parser(resources, *this);
    parser.Open(default_appearance.GetBytes(), nullptr);
    while (parser.RunNext(element)) {
    }
}

}  // namespace vnx::PDF
