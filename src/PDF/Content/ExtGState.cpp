/*
 * Applies a dictionary of graphics parameters to a state. `LoadExtGState` walks the entries, finds
 * each key in a sorted table by binary search, and hands the setter there an `Entry` with the
 * state, the value, the whole dictionary and the resource cache. Keys without a setter are passed
 * over. A setter that throws doesn't stop the walk: its exception is held until the end, so the
 * state may be partly changed when the call fails.
 */
#include "PDF/Content/ExtGState.h"

#include <algorithm>
#include <exception>

#include "Common/Damage.h"
#include "PDF/Utility/Entries.h"
#include "SDF/PDFA/PDFAComplianceImpl.h"

namespace vnx::PDF {
namespace {

using SDF::Obj;

struct Entry {
    GStateImpl& state;
    Obj& value;
    const Obj& dict;
    ResourceCache& cache;
};

// Values out of range are pulled in, not refused: 1.5 gives 1 and -0.2 gives 0.
double GetOpacity(const Obj& value) { return std::clamp(value.GetNumber(), 0.0, 1.0); }

// For [[3 2] 1] the dashes are 3 and 2, and the phase is 1. Both parts are read before the state
// is touched, so a wrong type in either leaves the old pattern.
void SetDash(const Entry& e) {
    std::vector<double> dashes;
    for (const Obj* dash : e.value.GetAt(0)->Elements())
        dashes.push_back(dash->GetNumber());
    e.state.SetDashPattern(std::move(dashes), e.value.GetAt(1)->GetNumber());
}

void SetIntent(const Entry& e) {
    if (e.value.IsName())
        e.state.SetRenderingIntent(GState::GetRenderingIntentType(e.value.GetNameView()));
}

// Sets the fill side too when the dictionary has no "op"; otherwise that entry's own setter
// decides.
void SetOverprint(const Entry& e) {
    e.state.SetStrokeOverprint(e.value.GetBool());
    if (!e.dict.FindObj("op"))
        e.state.SetFillOverprint(e.value.GetBool());
}

/// The first known name of a list counts.
void SetBlendMode(const Entry& e) {
    if (!e.value.IsName() && !e.value.IsArray())
        return;
    SDF::PDFAComplianceImpl* errors = SDF::PDFA::GetErrors(e.dict.GetDoc());
    Obj* const value = &e.value;
    int mode = -1;
    std::vector<Obj*> unknown;
    for (Obj* name : OneOrMany(value)) {
        const int named = GState::GetBlendModeType(name->GetNameView());
        if (mode < 0)
            mode = named;
        // Without a PDF/A check the first known name ends the search; with one, the rest is still
        // read to collect the unknown names.
        if (!errors && mode >= 0)
            break;
        if (named < 0)
            unknown.push_back(name);
    }
    // Renaming waits for the end of the loop because the replacement is the mode found: in [Foo
    // Multiply Bar] both unknown names become Multiply. With no known name they become Normal.
    if (errors && !errors->IsPDFA1()) {
        for (Obj* name : unknown) {
            errors->AddError(SDF::PDFA::e_PDFA2_10_21);
            name->SetName(mode < 0 ? "Normal" : GState::GetBlendModeName(GState::BlendMode{mode}));
        }
    }
    e.state.SetBlendMode(mode < 0 ? GState::e_bl_compatible : GState::BlendMode{mode});
}

void SetSoftMask(const Entry& e) {
    if (!e.value.IsDict() && !e.value.IsName())
        return;
    // Any name, not just "None", gives a mask without a dictionary.
    const SoftMask mask(e.value.IsDict() ? &e.value : nullptr);
    e.state.SetSoftMask(&mask);
    // The mask keeps a copy of the CTM as it is at this point.
    e.state.SetSoftMaskTransform(e.value.IsDict() ? e.state.GetCTM() : Common::Matrix2D());
}

void SetFont(const Entry& e) { e.state.SetFont(e.cache.GetFont(e.value.GetAt(0)), e.value.GetAt(1)->GetNumber()); }

// Entries come in the order of their keys, so /BG2, /TR2 and /UCR2 win over the older forms.
// clang-format off
constexpr struct Setter {
    std::string_view key;
    void (*apply)(const Entry&);
} e_setters[] = {
    {"AIS",   [](const Entry& e) { e.state.SetAISFlag(e.value.GetBool()); }},
    {"BG",    [](const Entry& e) { e.state.SetBlackGenFunct(&e.value); }},
    {"BG2",   [](const Entry& e) { e.state.SetBlackGenFunct(&e.value); }},
    {"BM",    SetBlendMode},
    {"CA",    [](const Entry& e) { e.state.SetStrokeOpacity(GetOpacity(e.value)); }},
    {"D",     SetDash},
    {"FL",    [](const Entry& e) { e.state.SetFlatness(e.value.GetNumber()); }},
    {"Font",  SetFont},
    {"HT",    [](const Entry& e) { e.state.SetHalftone(&e.value); }},
    {"LC",    [](const Entry& e) { e.state.SetLineCap(GState::LineCap{e.value.GetInt()}); }},
    {"LJ",    [](const Entry& e) { e.state.SetLineJoin(GState::LineJoin{e.value.GetInt()}); }},
    {"LW",    [](const Entry& e) { e.state.SetLineWidth(e.value.GetNumber()); }},
    {"ML",    [](const Entry& e) { e.state.SetMiterLimit(e.value.GetNumber()); }},
    {"OP",    SetOverprint},
    {"OPM",   [](const Entry& e) { e.state.SetOverprintMode(e.value.GetInt()); }},
    {"RI",    SetIntent},
    {"SA",    [](const Entry& e) { e.state.SetAutoStrokeAdjust(e.value.GetBool()); }},
    {"SM",    [](const Entry& e) { e.state.SetSmoothnessTolerance(e.value.GetNumber()); }},
    {"SMask", SetSoftMask},
    {"TK",    [](const Entry& e) { e.state.SetTextKnockout(e.value.GetBool()); }},
    {"TR",    [](const Entry& e) { e.state.SetTransferFunct(&e.value); }},
    {"TR2",   [](const Entry& e) { e.state.SetTransferFunct(&e.value); }},
    {"UCR",   [](const Entry& e) { e.state.SetUCRFunct(&e.value); }},
    {"UCR2",  [](const Entry& e) { e.state.SetUCRFunct(&e.value); }},
    {"ca",    [](const Entry& e) { e.state.SetFillOpacity(GetOpacity(e.value)); }},
    {"op",    [](const Entry& e) { e.state.SetFillOverprint(e.value.GetBool()); }},
};
// clang-format on
static_assert(std::ranges::is_sorted(e_setters, {}, &Setter::key));

const Setter* FindSetter(std::string_view key) {
    // Longer keys with these beginnings count as the short ones: "SA1" finds "SA".
    if (key.starts_with("SA") || key.starts_with("TK"))
        key = key.substr(0, 2);
    // The bound may be the next greater key, as "D" is for "CB", or the end, so equality is
    // checked as well.
    const Setter* setter = std::ranges::lower_bound(e_setters, key, {}, &Setter::key);
    return setter != std::end(e_setters) && setter->key == key ? setter : nullptr;
}

}  // namespace

void LoadExtGState(GStateImpl& state, Obj& dict, ResourceCache& cache) {
    std::exception_ptr failure;
    for (const auto [key, value] : dict.Entries()) {
        const Setter* setter = FindSetter(key->GetNameView());
        const auto apply = [&] {
            if (setter && !value->IsNull())
                setter->apply({state, *value, dict, cache});
        };
        // A later failure replaces an earlier one, so the caller gets the last.
        Common::SurviveDamage(apply, [&](const Common::Exception&) { failure = std::current_exception(); });
    }
    if (failure)
        std::rethrow_exception(failure);
}

}  // namespace vnx::PDF
