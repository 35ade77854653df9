#pragma once

#include <algorithm>
#include <optional>
#include <span>

#include "PDF/Annot.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/QuadPoint.h"

// What the kinds of annotation share.
namespace vnx::PDF::Annots::annotdetail {

/// DeviceGray for 1, DeviceRGB for 3, else DeviceCMYK.
ColorSpace ColorSpaceFromCompNum(int comp_num);
/// Components after the fourth are left out.
ColorPt ReadColorArray(const SDF::Obj& array);
void WriteColorArray(SDF::Obj& array, const ColorPt& color, int comp_num);

Date ReadDate(const SDF::Obj& dict, SDF::DictKey key);
void WriteDate(SDF::Obj& dict, SDF::DictKey key, Date date);

bool HasPageDict(const Annot& annot);
Page::Rotate GetPageRotation(const Annot& annot);

/// `names` lists an enumeration from 0. What it lacks counts as the first.
template <class Enum>
Enum ReadEnumName(std::span<const std::string_view> names, std::string_view name) {
    const auto found = std::ranges::find(names, name);
    return static_cast<Enum>(found == names.end() ? 0 : found - names.begin());
}
inline std::string_view GetEnumName(std::span<const std::string_view> names, size_t value) {
    return names[value < names.size() ? value : 0];
}

/// Without /QuadPoints, the rectangle stands for one.
int CountQuadPoints(const SDF::Obj& dict);
/// As stored. None when /QuadPoints doesn't hold even one; throws for an index beyond those that it holds.
std::optional<QuadPoint> ReadQuadPoint(const SDF::Obj& dict, int index);
/// Those that are missing before it become zeros.
void WriteQuadPoint(SDF::Obj& dict, int index, const QuadPoint& quad);

/// Maps one normalised rectangle onto another. An axis on which `from` has no extent is only shifted.
Common::Matrix2D MapRect(const CommonRect& from, const CommonRect& to);

}  // namespace vnx::PDF::Annots::annotdetail
