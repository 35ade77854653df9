#pragma once

#include <span>
#include <vector>

#include "Common/ColorPt.h"
#include "Common/CommonRect.h"
#include "Common/Point.h"
#include "SDF/Obj.h"

namespace vnx::xps2pdf {

/// Where a gradient has a colour of its own.
struct GradientStop {
    double offset;
    PDF::ColorPt color;
};

/// What a gradient's functions return: the components of a colour, or the one value of a mask. There are at least two
/// stops; they go from 0 to 1 in order, and only what lies between them is interpolated.
struct GradientStops {
    std::vector<GradientStop> stops;
    int component_num;
};

/// Leaves out stops that change nothing.
void Simplify(GradientStops& gradient);
/// Runs the other way.
GradientStops Mirror(const GradientStops& gradient);

void PutColor(SDF::Obj& dict, const char* key, const PDF::ColorPt& color, int component_num);

/// Makes the dictionary a function from [0, 1] to the gradient's colours.
void PutStopsFunction(SDF::Obj& function, const GradientStops& gradient);
/// The same from [0, 2]: there and back again.
void PutReflectingFunction(SDF::Obj& function, const GradientStops& gradient);

/// Ever larger circles around the first, on which the colours start anew or turn back.
struct RadialSpread {
    Point origin;  ///< where all circles begin; it may lie anywhere
    Point center;
    double radius;
    bool reflects;
};

/// A new function of the points in `domain`, in the language of PostScript calculators.
SDF::Obj* CreateRadialSpreadFunction(SDF::SDFDoc& doc, const RadialSpread& spread, const GradientStops& gradient,
                                     const CommonRect& domain);

}  // namespace vnx::xps2pdf
