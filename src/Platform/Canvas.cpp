#include "Platform/Canvas.h"

namespace vnx::Platform {

Canvas::Path Canvas::Path::OfRect(const CommonRect& rect) {
    Path path;
    path.AddRect(rect);
    return path;
}

void Canvas::Path::AddRect(const CommonRect& rect) {
    Add(e_move, {
                    Point{rect.x1, rect.y1}
    });
    for (const Point corner : {
             Point{rect.x2, rect.y1},
             Point{rect.x2, rect.y2},
             Point{rect.x1, rect.y2}
    })
        Add(e_line, {corner});
    Add(e_close);
}

}  // namespace vnx::Platform
