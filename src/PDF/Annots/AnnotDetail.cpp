#include "PDF/Annots/AnnotDetail.h"

#include "Common/Exception.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Annots::annotdetail {
namespace {

constexpr size_t e_quad_size = 8;

}  // namespace

ColorSpace ColorSpaceFromCompNum(int comp_num) {
    return comp_num == 1   ? ColorSpace::CreateDeviceGray()
           : comp_num == 3 ? ColorSpace::CreateDeviceRGB()
                           : ColorSpace::CreateDeviceCMYK();
}

void SetDeviceColor(GState& state, GState::Side side, const ColorPt& color, int comp_num) {
    state.SetColorSpace(side, ColorSpaceFromCompNum(comp_num));
    state.SetColor(side, color);
}

ColorPt ReadColorArray(const SDF::Obj& array) {
    ColorPt color;
    for (int i = 0; i < color.GetColorantNum() && static_cast<size_t>(i) < array.Size(); ++i)
        color.Set(i, array.GetAt(i)->GetNumber());
    return color;
}

void WriteColorArray(SDF::Obj& array, const ColorPt& color, int comp_num) {
    array.EraseAt(0, array.Size());
    for (int i = 0; i < comp_num; ++i)
        array.PushBackNumber(color.Get(i));
}

SDF::Obj* FindOwnDict(SDF::Obj& dict, SDF::DictKey key) {
    SDF::Obj* const present = dict.FindDict(key);
    return present && present->IsIndirect() ? dict.Put(key, present->Resolve()->Clone()) : present;
}

Date ReadDate(const SDF::Obj& dict, SDF::DictKey key) {
    SDF::Obj* text = dict.FindString(key);
    return text ? Date(text) : Date();
}

void WriteDate(SDF::Obj& dict, SDF::DictKey key, Date date) { date.Update(dict.PutString(key, "")); }

SDF::SDFDoc& GetDocOf(const Annot& annot) {
    SDF::SDFDoc* doc = annot.GetSDFObj()->GetDoc();
    VNX_CHECK(doc, "Operation on invalid object");
    return *doc;
}

bool HasPageDict(const Annot& annot) { return annot.GetSDFObj()->FindDict("P") != nullptr; }

Page::Rotate GetPageRotation(const Annot& annot) {
    return HasPageDict(annot) ? annot.GetPage().GetRotation() : Page::e_0;
}

SDF::Obj& PadArray(SDF::Obj& array, size_t size) {
    while (array.Size() < size)
        array.PushBackNumber(0);
    return array;
}

Point ReadPoint(const SDF::Obj& array, size_t index) {
    return {array.GetAt(2 * index)->GetNumber(), array.GetAt(2 * index + 1)->GetNumber()};
}

std::vector<Point> ReadPoints(const SDF::Obj* array, size_t max_count) {
    const size_t count = array && array->IsArray() ? array->Size() / 2 : 0;
    VNX_CHECK(count <= max_count, "Annotation has too many points");
    std::vector<Point> points(count);
    for (size_t i = 0; i < count; ++i)
        points[i] = ReadPoint(*array, i);
    return points;
}

void WritePoint(SDF::Obj& array, size_t index, Point point) {
    VNX_CHECK(index < e_max_points, "index out of bounds.");
    PadArray(array, 2 * index + 2);
    array.GetAt(2 * index)->SetNumber(point.x);
    array.GetAt(2 * index + 1)->SetNumber(point.y);
}

int CountQuadPoints(const SDF::Obj& dict) {
    const SDF::Obj* array = dict.FindArray("QuadPoints");
    return array ? static_cast<int>(array->Size() / e_quad_size) : 1;
}

std::optional<QuadPoint> ReadQuadPoint(const SDF::Obj& dict, int index) {
    const SDF::Obj* array = dict.FindArray("QuadPoints");
    if (!array || array->Size() < e_quad_size)
        return std::nullopt;
    VNX_CHECK(index >= 0 && index < CountQuadPoints(dict), "index out of bounds.");
    const auto corner = [&](size_t i) { return ReadPoint(*array, 4 * size_t(index) + i); };
    return QuadPoint(corner(0), corner(1), corner(2), corner(3));
}

void WriteQuadPoint(SDF::Obj& dict, int index, const QuadPoint& quad) {
    VNX_CHECK(index >= 0, "index out of bounds.");
    size_t pos = 4 * size_t(index);
    for (const Point& point : {quad.p1, quad.p2, quad.p3, quad.p4})
        WritePoint(*dict.FindOrPutArray("QuadPoints"), pos++, point);
}

bool IsLargerThan(const CommonRect& rect, double size) { return rect.Width() > size && rect.Height() > size; }

Common::Matrix2D MakeFrame(Point origin, Point along) {
    return {along.x, along.y, -along.y, along.x, origin.x, origin.y};
}

Common::Matrix2D MapRect(const CommonRect& from, const CommonRect& to) {
    const double scale_x = from.Width() > 0 ? to.Width() / from.Width() : 1;
    const double scale_y = from.Height() > 0 ? to.Height() / from.Height() : 1;
    return {scale_x, 0, 0, scale_y, to.x1 - from.x1 * scale_x, to.y1 - from.y1 * scale_y};
}

}  // namespace vnx::PDF::Annots::annotdetail
