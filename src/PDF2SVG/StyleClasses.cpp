#include "PDF2SVG/StyleClasses.h"

#include <algorithm>

#include "PDF/GState.h"
#include "PDF2SVG/SvgMarkup.h"

namespace vnx::pdf2svg {

const std::string& StyleClasses::Get(Kind kind, const std::string& style) {
    auto& names = m_names[kind];
    const auto [entry, is_new] = names.try_emplace(style);
    if (is_new)
        entry->second = m_prefix + "ps" + std::to_string(kind) + std::to_string(names.size() - 1);
    return entry->second;
}

std::string StyleClasses::MakeRules() const {
    std::string rules;
    for (const auto& names : m_names)
        for (const auto& [style, name] : names)
            rules += "." + name + " { " + style + " }\n";
    return rules;
}

std::string MakeStrokeStyle(const PDF::GState& state, double page_scale, bool is_in_points) {
    constexpr double e_least_width = 0.5;  // browsers hardly show less
    std::string style;
    const auto add = [&style](std::string_view name, double value) {
        style.append(name).append(1, ':');
        AppendNumber(value, style);
        style += ';';
    };

    const bool is_thin = !(state.GetLineWidth() * page_scale >= e_least_width);
    const double unit =
        is_thin || is_in_points ? page_scale : 1;  // a line that doesn't scale has dashes in points, too
    add("stroke-width", is_thin ? e_least_width : state.GetLineWidth() * unit);
    if (is_thin)
        style += "vector-effect:non-scaling-stroke;";
    if (state.GetLineCap() != PDF::GState::e_butt_cap)
        style += state.GetLineCap() == PDF::GState::e_round_cap ? "stroke-linecap:round;" : "stroke-linecap:square;";
    if (state.GetLineJoin() != PDF::GState::e_miter_join)
        style += state.GetLineJoin() == PDF::GState::e_round_join ? "stroke-linejoin:round;" : "stroke-linejoin:bevel;";
    else
        add("stroke-miterlimit", std::max(state.GetMiterLimit(), 1.0));

    if (const std::span<const double> dashes = state.GetDashes(); !dashes.empty()) {
        const char* separator = "stroke-dasharray:";
        for (const double dash : dashes) {
            style += separator;
            AppendNumber(dash * unit, style);
            separator = ",";
        }
        style += ';';
        if (state.GetPhase() != 0)
            add("stroke-dashoffset", state.GetPhase() * unit);
    }
    return style;
}

}  // namespace vnx::pdf2svg
