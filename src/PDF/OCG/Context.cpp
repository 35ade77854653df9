#include "PDF/OCG/Context.h"

#include <algorithm>
#include <string>
#include <utility>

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
    States states;
    for (const Obj* group : ElementsOf(doc ? IMPL_VNX_PDFDocGetOCGs(*doc) : nullptr))
        if (group->IsDict())
            states[group] = base_state;
    mp_states = std::make_shared<const States>(std::move(states));
    for (Obj* group : ElementsOf(config.GetExceptions()))
        SetState(Group(group), !base_state);
    ShareChanges();
}

void Context::ShareChanges() {
    if (m_changes.empty())
        return;
    m_changes.insert(mp_states->begin(), mp_states->end());
    mp_states = std::make_shared<const States>(std::exchange(m_changes, {}));
}

const bool* Context::FindKnown(const Obj* group) const {
    for (const States* states : {&m_changes, mp_states.get()})
        if (const auto found = states->find(SDF::Identity(group)); found != states->end())
            return &found->second;
    return nullptr;
}

bool Context::IsLike(const Context& other) const {
    const auto has_same_state = [&](const auto& entry) {
        const bool *own = FindKnown(entry.first), *others = other.FindKnown(entry.first);
        return own && others && *own == *others;
    };
    return m_draw_mode == other.m_draw_mode && m_draw_non_oc == other.m_draw_non_oc &&
           std::ranges::all_of(m_changes, has_same_state) && std::ranges::all_of(other.m_changes, has_same_state) &&
           (mp_states == other.mp_states || std::ranges::all_of(*mp_states, has_same_state));
}

bool Context::GetState(const Group& group) const {
    const bool* state = FindKnown(group.GetSDFObj());
    return state && *state;
}

void Context::SetState(const Group& group, bool state) {
    if (const bool* known = FindKnown(group.GetSDFObj()); known && *known != state)
        m_changes[SDF::Identity(group.GetSDFObj())] = state;
}

void Context::ResetStates(bool all_on) {
    for (const auto& [group, state] : *mp_states)
        m_changes[group] = all_on;
    ShareChanges();
}

std::optional<bool> Context::FindState(Obj* group) const {
    if (const bool* state = FindKnown(group))
        return *state;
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
            ApplyUsage(categories, groups);
    }
}

void Context::ApplyUsage(Obj* categories, Obj* groups) {
    for (Obj* group : groups->Elements())
        if (const std::optional<bool> state = FindUsage(group, categories))
            SetState(Group(group), *state);
    ShareChanges();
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
