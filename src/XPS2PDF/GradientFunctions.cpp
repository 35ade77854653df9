#include "XPS2PDF/GradientFunctions.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "Common/ByteSpan.h"
#include "Common/NumberText.h"
#include "SDF/SDFDoc.h"

namespace vnx::xps2pdf {

using SDF::Obj;

namespace {

/// How wide a colour is that only shows beyond the ends of the gradient: bounds of functions must grow.
constexpr double e_sliver = 1e-5;

bool HasEqualColors(const GradientStop& a, const GradientStop& b) { return a.color == b.color; }

void PutRange(Obj& function, double domain_end, int component_num) {
    Obj* domain = function.PutArray("Domain");
    domain->PushBackNumber(0);
    domain->PushBackNumber(domain_end);
    Obj* range = function.PutArray("Range");
    for (int i = 0; i < component_num; ++i) {
        range->PushBackNumber(0);
        range->PushBackNumber(1);
    }
}

void PutInterpolation(Obj& function, const GradientStop& from, const GradientStop& to, int component_num) {
    PutRange(function, 1, component_num);
    function.PutNumber("FunctionType", 2);
    function.PutNumber("N", 1);
    PutColor(function, "C0", from.color, component_num);
    PutColor(function, "C1", to.color, component_num);
}

std::string Text(double value) { return Common::DoubleToAscii(value, Common::e_nine_digits) + ' '; }

std::string Text(const PDF::ColorPt& color, int component_num) {
    std::string text;
    for (int i = 0; i < component_num; ++i)
        text += Text(color.Get(i));
    return text;
}

/// Puts a segment's colour below the parameter, and drops that.
std::string GetSegmentProgram(const GradientStop& from, const GradientStop& to, int component_num) {
    std::string program;
    for (int i = 0; i < component_num; ++i) {
        const double a = from.color.Get(i), b = to.color.Get(i), slope = (b - a) / (to.offset - from.offset);
        if (std::abs(slope) >= 1e-6)
            program += "dup " + Text(slope) + "mul " + Text(a - slope * from.offset) + "add exch\n";
        else
            program += Text(b) + "exch\n";
    }
    return program + "pop ";
}

}  // namespace

void Simplify(GradientStops& gradient) {
    std::vector<GradientStop>& stops = gradient.stops;
    std::vector<GradientStop> kept;
    for (size_t i = 0; i < stops.size(); ++i)
        if (i == 0 || i + 1 == stops.size() || !HasEqualColors(stops[i - 1], stops[i]) ||
            !HasEqualColors(stops[i], stops[i + 1]))
            kept.push_back(stops[i]);
    stops = std::move(kept);
}

GradientStops Mirror(const GradientStops& gradient) {
    GradientStops mirrored = gradient;
    std::ranges::reverse(mirrored.stops);
    for (GradientStop& stop : mirrored.stops)
        stop.offset = 1 - stop.offset;
    return mirrored;
}

void PutColor(Obj& dict, const char* key, const PDF::ColorPt& color, int component_num) {
    Obj* components = dict.PutArray(key);
    for (int i = 0; i < component_num; ++i)
        components->PushBackNumber(color.Get(i));
}

void PutStopsFunction(Obj& function, const GradientStops& gradient) {
    const std::vector<GradientStop>& stops = gradient.stops;
    if (stops.size() == 2)
        return PutInterpolation(function, stops[0], stops[1], gradient.component_num);

    PutRange(function, 1, gradient.component_num);
    function.PutNumber("FunctionType", 3);
    Obj *functions = function.PutArray("Functions"), *bounds = function.PutArray("Bounds"),
        *encode = function.PutArray("Encode");
    double reached = 0;
    for (size_t i = 1; i < stops.size(); ++i) {
        const bool is_last = i + 1 == stops.size();
        const double end = is_last ? 1 : std::clamp(stops[i].offset, i == 1 ? e_sliver : 0, 1 - e_sliver);
        if (end <= reached)
            continue;
        if (functions->Size() > 0)
            bounds->PushBackNumber(reached);
        PutInterpolation(*functions->PushBackDict(), stops[i - 1], stops[i], gradient.component_num);
        encode->PushBackNumber(0);
        encode->PushBackNumber(1);
        reached = end;
    }
}

void PutReflectingFunction(Obj& function, const GradientStops& gradient) {
    PutRange(function, 2, gradient.component_num);
    function.PutNumber("FunctionType", 3);
    function.PutArray("Bounds")->PushBackNumber(1);
    Obj *functions = function.PutArray("Functions"), *encode = function.PutArray("Encode");
    PutStopsFunction(*functions->PushBackDict(), gradient);
    PutStopsFunction(*functions->PushBackDict(), Mirror(gradient));
    for (const double end : {0, 1, 0, 1})
        encode->PushBackNumber(end);
}

Obj* CreateRadialSpreadFunction(SDF::SDFDoc& doc, const RadialSpread& spread, const GradientStops& gradient,
                                const CommonRect& domain) {
    const double fx = spread.origin.x - spread.center.x, fy = spread.origin.y - spread.center.y;
    const std::vector<GradientStop>& stops = gradient.stops;
    const std::string outer_color = Text(stops.back().color, gradient.component_num);

    // With d from the origin to the point: how far along the ray from the origin to the circle the point lies, which is
    // d^2 / (sqrt(r^2 d^2 - (d x f)^2) - d f). What no ray to the circle meets has the outer colour.
    std::string program = "{ " + Text(spread.origin.y) + "sub exch " + Text(spread.origin.x) + "sub\n";
    program += "dup " + Text(fy) + "mul 2 index " + Text(fx) + "mul sub\n";
    program += "dup mul neg 2 index dup mul 2 index dup mul add dup 5 1 roll\n";
    program += Text(spread.radius * spread.radius) + "mul add\n";
    program += "dup 0 lt { pop pop pop pop " + outer_color + "} {\n";
    program += "sqrt exch " + Text(fx) + "mul neg add exch " + Text(fy) + "mul neg add\n";
    program += "dup 0 eq { pop 0 gt { -1 } { 0 } ifelse } { div } ifelse\n";
    program += "dup 0 lt { pop " + outer_color + "} {\n";
    program += spread.reflects ? "dup 2 div floor 2 mul sub dup 1 ge { 2 exch sub } if\n" : "dup floor sub\n";

    std::string ends = "} ifelse } ifelse }";
    for (size_t i = 1; i < stops.size(); ++i) {
        if (stops[i].offset <= stops[i - 1].offset)
            continue;
        program += "dup " + Text(stops[i].offset) + "le { " +
                   GetSegmentProgram(stops[i - 1], stops[i], gradient.component_num) + "}\n{ ";
        ends = "} ifelse " + ends;
    }
    program += "pop " + outer_color + ends;

    Obj* function = doc.CreateIndirectStream(Common::AsBytes(program));
    function->PutNumber("FunctionType", 4);
    Obj *domains = function->PutArray("Domain"), *range = function->PutArray("Range");
    for (const double end : {domain.x1, domain.x2, domain.y1, domain.y2})
        domains->PushBackNumber(end);
    for (int i = 0; i < gradient.component_num; ++i) {
        range->PushBackNumber(0);
        range->PushBackNumber(1);
    }
    return function;
}

}  // namespace vnx::xps2pdf
