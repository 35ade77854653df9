#include "PDF/View/PixelArea.h"

#include <numeric>

namespace vnx::PDF {
namespace {

/// Each box is one more walk through the page's content, so that beyond these it is faster to draw some pixels again.
constexpr size_t e_max_boxes = 6;

/// What is left of a box: at most a part above, one below, and one on each side.
void AppendRest(const PixelBox& box, const PixelBox& cut, std::vector<PixelBox>& rest) {
    const PixelBox hole = box.Intersection(cut);
    if (hole.IsEmpty())
        return rest.push_back(box);
    for (const PixelBox& part : {
             PixelBox{box.x1,  box.y1,  box.x2,  hole.y1},
             PixelBox{box.x1,  hole.y1, hole.x1, hole.y2},
             PixelBox{hole.x2, hole.y1, box.x2,  hole.y2},
             PixelBox{box.x1,  hole.y2, box.x2,  box.y2 }
    })
        if (!part.IsEmpty())
            rest.push_back(part);
}

}  // namespace

void PixelArea::Add(const PixelBox& box) {
    if (box.IsEmpty())
        return;
    Remove(box);
    m_boxes.push_back(box);
    if (m_boxes.size() > e_max_boxes)
        m_boxes = {std::accumulate(m_boxes.begin(), m_boxes.end(), PixelBox{},
                                   [](const PixelBox& all, const PixelBox& next) { return all.Union(next); })};
}

void PixelArea::Remove(const PixelBox& box) {
    std::vector<PixelBox> rest;
    for (const PixelBox& old : m_boxes)
        AppendRest(old, box, rest);
    m_boxes = std::move(rest);
}

void PixelArea::Shift(int dx, int dy, const PixelBox& limits) {
    for (PixelBox& box : m_boxes)
        box = PixelBox{box.x1 + dx, box.y1 + dy, box.x2 + dx, box.y2 + dy}.Intersection(limits);
    std::erase_if(m_boxes, [](const PixelBox& box) { return box.IsEmpty(); });
}

}  // namespace vnx::PDF
