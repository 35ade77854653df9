#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "PDF/Annot.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/GState.h"
#include "PDF/QuadPoint.h"

// What the kinds of annotation share.
namespace vnx::PDF::Annots::annotdetail {

/// DeviceGray for 1, DeviceRGB for 3, else DeviceCMYK.
VNX_API ColorSpace ColorSpaceFromCompNum(int comp_num);
void SetDeviceColor(GState& state, GState::Side side, const ColorPt& color, int comp_num);
/// Components after the fourth are left out.
ColorPt ReadColorArray(const SDF::Obj& array);
void WriteColorArray(SDF::Obj& array, const ColorPt& color, int comp_num);

/// Of `Annot::SetBorderStyle`, without what that does to the picture.
void WriteBorderStyle(SDF::Obj& annot, const Annot::BorderStyle& border, bool border_only);

/// A dictionary within `dict` that can be changed: others may share an indirect one, so that gives way to a copy. Null
/// where there is none.
SDF::Obj* FindOwnDict(SDF::Obj& dict, SDF::DictKey key);

Date ReadDate(const SDF::Obj& dict, SDF::DictKey key);
void WriteDate(SDF::Obj& dict, SDF::DictKey key, Date date);

/// Throws for an annotation that belongs to none.
SDF::SDFDoc& GetDocOf(const Annot& annot);
bool HasPageDict(const Annot& annot);
/// Without /P, none.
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

/// For tables whose rows have a `name`, list an enumeration from 0, and end with the one for all that they lack.
template <class Enum, class Row, size_t count>
Enum FindRowByName(const Row (&rows)[count], std::string_view name) {
    return static_cast<Enum>(std::ranges::find(rows, rows + count - 1, name, &Row::name) - rows);
}
template <class Row, size_t count>
const Row& GetRow(const Row (&rows)[count], size_t value) {
    return rows[std::min(value, count - 1)];
}

/// Points of one annotation. A page of handwriting has a tenth of it.
inline constexpr size_t e_max_points = 1 << 18;

/// Appends zeros until the array has that size.
SDF::Obj& PadArray(SDF::Obj& array, size_t size);
/// These take an array for a list of points: x0 y0 x1 y1...
Point ReadPoint(const SDF::Obj& array, size_t index);
/// None for anything but an array. Throws when there are more than `max_count`.
std::vector<Point> ReadPoints(const SDF::Obj* array, size_t max_count = e_max_points);
/// Those that are missing before it become zeros.
void WritePoint(SDF::Obj& array, size_t index, Point point);

/// Without /QuadPoints, the rectangle stands for one.
int CountQuadPoints(const SDF::Obj& dict);
/// As stored. None when /QuadPoints doesn't hold even one; throws for an index beyond those that it holds.
std::optional<QuadPoint> ReadQuadPoint(const SDF::Obj& dict, int index);
/// Those that are missing before it become zeros.
void WriteQuadPoint(SDF::Obj& dict, int index, const QuadPoint& quad);

/// Whether it is both wider and taller.
bool IsLargerThan(const CommonRect& rect, double size);
/// The map that takes (0, 0) to `origin` and (1, 0) to `origin + along`, with y to the left of that.
Common::Matrix2D MakeFrame(Point origin, Point along);
/// Maps one normalised rectangle onto another. An axis on which `from` has no extent is only shifted.
Common::Matrix2D MapRect(const CommonRect& from, const CommonRect& to);

}  // namespace vnx::PDF::Annots::annotdetail
