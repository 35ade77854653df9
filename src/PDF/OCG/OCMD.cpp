#include "PDF/OCG/OCMD.h"

#include <optional>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "PDF/OCG/Context.h"
#include "PDF/PDFDoc.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::OCG {

using SDF::Obj;

namespace {

constexpr const char* policy_names[] = {"AllOn", "AnyOn", "AnyOff", "AllOff"};

/// Evaluates a visibility expression: [/And ...], [/Or ...] or [/Not ...] over groups and further expressions.
class Expression {
public:
    explicit Expression(const Context& context) : m_context(context) {}

    /// Nothing for a malformed one.
    std::optional<bool> Evaluate(Obj* term, int depth = 0) {
        if (!term->IsArray())
            return m_context.FindState(term);
        // A count beside the depth, since expressions that share their parts double the work at each level.
        if (term->Size() < 2 || depth > Common::Limits::e_max_resource_nesting || ++m_operations > e_max_operations)
            return std::nullopt;

        const Obj* operation = term->GetAt(0);
        const auto operands = term->Elements().subspan(1);
        if (operation->IsName("Not")) {
            const std::optional<bool> value = Evaluate(operands[0], depth + 1);
            return value ? std::optional(!*value) : value;
        }
        if (!operation->IsName("And") && !operation->IsName("Or"))
            return std::nullopt;
        const bool undecided = operation->IsName("And");
        for (Obj* operand : operands)
            if (const std::optional<bool> value = Evaluate(operand, depth + 1); value != undecided)
                return value;
        return undecided;
    }

private:
    static constexpr int e_max_operations = 10'000;

    const Context& m_context;
    int m_operations = 0;
};

}  // namespace

OCMD OCMD::Create(PDFDoc& doc, Obj* ocgs, VisibilityPolicyType policy) {
    OCMD membership(doc.GetSDFDoc().CreateIndirectDict());
    membership.mp_dict->PutName("Type", "OCMD");
    // Of an array a copy: other programs read none that stands elsewhere.
    membership.mp_dict->Put("OCGs", ocgs && ocgs->IsArray() ? ocgs->Resolve() : ocgs);
    membership.SetVisibilityPolicy(policy);
    return membership;
}

bool OCMD::IsValid() const { return IsDict(mp_dict) && mp_dict->FindName("Type") == "OCMD"; }
Obj* OCMD::GetOCGs() const { return FindEntry(mp_dict, "OCGs"); }
Obj* OCMD::GetVisibilityExpression() const { return FindEntry(mp_dict, "VE"); }

OCMD::VisibilityPolicyType OCMD::GetVisibilityPolicy() const {
    return EnumOfName(FindEntry(mp_dict, "P"), policy_names, e_AnyOn);
}

void OCMD::SetVisibilityPolicy(VisibilityPolicyType policy) {
    VNX_CHECK(mp_dict, "Operation on invalid object");
    if (static_cast<unsigned>(policy) <= e_AllOff)
        mp_dict->PutName("P", policy_names[policy]);
}

bool OCMD::IsCurrentlyVisible(const Context& context) const {
    if (Obj* expression = GetVisibilityExpression(); expression && expression->IsArray())
        if (const std::optional<bool> visible = Expression(context).Evaluate(expression))
            return *visible;

    Obj* const groups = GetOCGs();
    bool any_on = false, any_off = false;
    for (Obj* group : OneOrMany(groups))
        if (const std::optional<bool> state = context.FindState(group))
            (*state ? any_on : any_off) = true;
    if (!any_on && !any_off && !(groups && groups->IsArray()))
        return true;

    const bool visible_by_policy[] = {!any_off, any_on, any_off, !any_on};
    return visible_by_policy[GetVisibilityPolicy()];
}

}  // namespace vnx::PDF::OCG
