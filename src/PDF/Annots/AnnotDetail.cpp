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

Date ReadDate(const SDF::Obj& dict, SDF::DictKey key) {
    SDF::Obj* text = dict.FindString(key);
    return text ? Date(text) : Date();
}

void WriteDate(SDF::Obj& dict, SDF::DictKey key, Date date) { date.Update(dict.PutString(key, "")); }

bool HasPageDict(const Annot& annot) { return annot.GetSDFObj()->FindDict("P") != nullptr; }

Page::Rotate GetPageRotation(const Annot& annot) { return annot.GetPage().GetRotation(); }

int CountQuadPoints(const SDF::Obj& dict) {
    const SDF::Obj* array = dict.FindArray("QuadPoints");
    return array ? static_cast<int>(array->Size() / e_quad_size) : 1;
}

std::optional<QuadPoint> ReadQuadPoint(const SDF::Obj& dict, int index) {
    const SDF::Obj* array = dict.FindArray("QuadPoints");
    if (!array || array->Size() < e_quad_size)
        return std::nullopt;
    VNX_CHECK(index >= 0 && index < CountQuadPoints(dict), "index out of bounds.");
    const std::span<SDF::Obj* const> numbers = array->Elements().subspan(index * e_quad_size);
    const auto point = [numbers](size_t i) {
        return Point{numbers[2 * i]->GetNumber(), numbers[2 * i + 1]->GetNumber()};
    };
    return QuadPoint(point(0), point(1), point(2), point(3));
}

void WriteQuadPoint(SDF::Obj& dict, int index, const QuadPoint& quad) {
    VNX_CHECK(index >= 0, "index out of bounds.");
    SDF::Obj* array = dict.FindOrPutArray("QuadPoints");
    size_t pos = index * e_quad_size;
    while (array->Size() < pos + e_quad_size)
        array->PushBackNumber(0);
    for (const Point& point : {quad.p1, quad.p2, quad.p3, quad.p4}) {
        array->GetAt(pos++)->SetNumber(point.x);
        array->GetAt(pos++)->SetNumber(point.y);
    }
}

Common::Matrix2D MapRect(const CommonRect& from, const CommonRect& to) {
    const double scale_x = from.Width() > 0 ? to.Width() / from.Width() : 1;
    const double scale_y = from.Height() > 0 ? to.Height() / from.Height() : 1;
    return {scale_x, 0, 0, scale_y, to.x1 - from.x1 * scale_x, to.y1 - from.y1 * scale_y};
}

}  // namespace vnx::PDF::Annots::annotdetail
