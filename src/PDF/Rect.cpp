#include "PDF/Rect.h"

#include "PDF/Utility/Entries.h"

namespace vnx::PDF {

void Rect::Attach(SDF::Obj* array) {
    if (!array) {
        Set(0, 0, 0, 0);
        return;
    }
    const auto at = [array](size_t index) { return array->GetAt(index)->GetNumber(); };
    Set(at(0), at(1), at(2), at(3));
    mp_rect = array;
}

bool Rect::Update(SDF::Obj* array) {
    if (array)
        mp_rect = array;
    const auto elements = ElementsOf(mp_rect);
    if (elements.size() != 4)
        return false;
    elements[0]->SetNumber(x1);
    elements[1]->SetNumber(y1);
    elements[2]->SetNumber(x2);
    elements[3]->SetNumber(y2);
    return true;
}

Common::Matrix2D MatrixFromArray(SDF::Obj* array) {
    const auto elements = ElementsOf(array);
    if (elements.size() < 6)
        return {};
    const auto at = [elements](size_t index) { return elements[index]->GetNumber(); };
    return {at(0), at(1), at(2), at(3), at(4), at(5)};
}

}  // namespace vnx::PDF
