#include "Platform/Canvas.h"

namespace vnx::Platform {

Canvas::Path Canvas::Path::OfRect(const CommonRect& rect) {
    Path path;
    path.AddRect(rect);
    return path;
}

void Canvas::Path::AddRect(const CommonRect& rect) {
    const Point first{rect.x1, rect.y1}, second{rect.x2, rect.y1}, third{rect.x2, rect.y2}, fourth{rect.x1, rect.y2};
    Add(e_move, {first});
    for (const Point corner : {second, third, fourth})
        Add(e_line, {corner});
    Add(e_close);
}

}  // namespace vnx::Platform
