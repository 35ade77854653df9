#include "PDF/OCG/Context.h"

#include <string>

#include "PDF/OCG/OCMD.h"
#include "PDF/PDFDoc.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::OCG {

using SDF::Obj;

namespace {

/// What the group's usage says of the categories, for example /Print << /PrintState /OFF >>: one that is off decides.
std::optional<bool> FindUsage(const Obj* group, const Obj* categories) {
    std::optional<bool> state;
    for (const Obj* category : categories->Elements()) {
        if (!category->IsName())
            continue;
        const Obj* usage = FindEntry(group->FindDict("Usage"), category->GetNameView(), Obj::e_dict);
        const std::string_view value =
            usage ? usage->FindName(std::string(category->GetNameView()) + "State") : std::string_view();
        if (value == "ON" || value == "OFF")
            state = value == "ON" && state.value_or(true);
    }
    return state;
}

}  // namespace

Context::Context(const Config& config) : mp_auto_states(config.GetAutoStates()) {
    SDF::SDFDoc* doc = config.GetDict()->GetDoc();
    const bool base_state = config.IsOnByDefault();
    for (const Obj* group : ElementsOf(doc ? IMPL_VNX_PDFDocGetOCGs(*doc) : nullptr))
        if (group->IsDict())
            m_states[group] = base_state;
    for (Obj* group : ElementsOf(config.GetExceptions()))
        SetState(Group(group), !base_state);
}

bool Context::GetState(const Group& group) const {
    const auto found = m_states.find(SDF::Identity(group.GetSDFObj()));
    return found != m_states.end() && found->second;
}

void Context::SetState(const Group& group, bool state) {
    if (const auto found = m_states.find(SDF::Identity(group.GetSDFObj())); found != m_states.end())
        found->second = state;
}

void Context::ResetStates(bool all_on) {
    for (auto& [group, state] : m_states)
        state = all_on;
}

std::optional<bool> Context::FindState(Obj* group) const {
    if (const auto found = m_states.find(SDF::Identity(group)); found != m_states.end())
        return found->second;
    return Group(group).IsValid() ? std::optional(false) : std::nullopt;
}

void Context::ApplyAutoStates(uint32_t usage) {
    constexpr std::string_view events[] = {"View", "Print", "Export"};
    if (!mp_auto_states || !mp_auto_states->IsArray())
        return;
    m_last_usage = usage;
    if (usage >= std::size(events))
        return;
    for (const Obj* application : mp_auto_states->Elements()) {
        Obj* categories = application->FindArray("Category");
        Obj* groups = application->FindArray("OCGs");
        if (application->FindName("Event") == events[usage] && categories && !ElementsOf(groups).empty())
            return ApplyUsage(categories, groups);
    }
}

void Context::ApplyUsage(Obj* categories, Obj* groups) {
    for (Obj* group : groups->Elements())
        if (const std::optional<bool> state = FindUsage(group, categories))
            SetState(Group(group), *state);
}

void Context::SetNonOCDrawing(bool draw_non_OC) {
    m_draw_non_oc = draw_non_OC;
    if (m_stack.empty())
        m_visible = draw_non_OC;
}

Obj* Context::EvaluateOC(Obj* oc, bool& visible) const {
    const OCMD membership(oc);
    const std::optional<bool> state = membership.IsValid() ? membership.IsCurrentlyVisible(*this) : FindState(oc);
    visible = state.value_or(visible);
    return state ? oc : nullptr;
}

void Context::ResetOCStack() {
    m_stack.clear();
    m_inside_oc = false;
    m_visible = m_draw_non_oc;
}

void Context::PushOC(Obj* oc) {
    if (oc) {
        if (m_visible || m_stack.empty())  // what lies inside hidden content stays hidden
            oc = EvaluateOC(oc, m_visible);
        m_inside_oc = oc != nullptr;
    }
    m_stack.push_back({m_visible, oc || (!m_stack.empty() && m_stack.back().within_oc)});
}

void Context::PopOC() {
    if (m_stack.size() <= 1)
        return ResetOCStack();
    m_stack.pop_back();
    m_inside_oc = m_stack.back().within_oc;
    m_visible = m_visible || m_stack.back().visible;
}

}  // namespace vnx::PDF::OCG
