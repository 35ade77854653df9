#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "Common/Unicode.h"
#include "DLA/Reading/PageElements.h"

namespace vnx::DLA {
namespace {

/// Finds the areas at a height of the page.
class AreaIndex {
public:
    explicit AreaIndex(const std::vector<OpaqueArea>& areas) : m_areas(areas), m_bands(e_band_count) {
        for (const OpaqueArea& area : areas) {
            m_bottom = std::min(m_bottom, area.box.y1);
            m_top = std::max(m_top, area.box.y2);
        }
        for (size_t i = 0; i < areas.size(); ++i)
            for (size_t band = GetBand(areas[i].box.y1); band <= GetBand(areas[i].box.y2); ++band)
                m_bands[band].push_back(i);
    }

    /// Those that overlap the box and were painted after so many words, in their order.
    std::vector<const OpaqueArea*> Find(const CommonRect& box, size_t text_position) const {
        std::vector<size_t> found;
        for (size_t band = GetBand(box.y1); band <= GetBand(box.y2); ++band)
            for (const size_t i : m_bands[band])
                if (m_areas[i].text_count > text_position && BoxesOverlap(m_areas[i].box, box))
                    found.push_back(i);
        std::ranges::sort(found);
        found.erase(std::ranges::unique(found).begin(), found.end());
        std::vector<const OpaqueArea*> areas;
        for (const size_t i : found)
            areas.push_back(&m_areas[i]);
        return areas;
    }

private:
    static constexpr size_t e_band_count = 128;

    size_t GetBand(double y) const {
        const double share = m_top > m_bottom ? (y - m_bottom) / (m_top - m_bottom) : 0;
        return static_cast<size_t>(std::clamp(share, 0.0, 1.0) * (e_band_count - 1));
    }

    const std::vector<OpaqueArea>& m_areas;
    std::vector<std::vector<size_t>> m_bands;
    double m_bottom = 1e30, m_top = -1e30;
};

/// Turns text at right angles so that it runs to the right. None for slanted text.
std::optional<Common::Matrix2D> GetReadingFrame(double angle) {
    const double quarters = angle / (std::numbers::pi / 2);
    if (std::abs(quarters - std::round(quarters)) > 1e-3)
        return std::nullopt;
    constexpr Common::Matrix2D frames[] = {
        {1,  0,  0,  1,  0, 0},
        {0,  -1, 1,  0,  0, 0},
        {-1, 0,  0,  -1, 0, 0},
        {0,  1,  -1, 0,  0, 0}
    };
    return frames[static_cast<int>(std::round(quarters)) & 3];
}

/// The part of a word that stands in a box, with so many of its characters.
TextNode MakePiece(const TextNode& node, const CommonRect& box, size_t start, size_t count) {
    TextNode piece = node;
    const auto cut = [&](Point p) { return Point{std::clamp(p.x, box.x1, box.x2), std::clamp(p.y, box.y1, box.y2)}; };
    piece.SetQuad({cut(node.m_quad.p1), cut(node.m_quad.p2), cut(node.m_quad.p3), cut(node.m_quad.p4)});
    piece.m_text = UString(node.m_text.View().substr(start, count));
    piece.m_rtl_count = CountRightToLeft(piece.m_text.View());
    piece.m_follows_blank = node.m_follows_blank && start == 0;
    return piece;
}

/// What an area leaves of a word: nothing, all of it, or a piece on one side or both.
std::vector<TextNode> Cut(const TextNode& node, const CommonRect& area) {
    const std::optional<Common::Matrix2D> frame = GetReadingFrame(node.m_angle);
    if (area.ContainsRect(node.m_bbox))
        return {};
    if (!frame)
        return {node};
    const CommonRect word = node.m_bbox.GetTransformedBBox(*frame);
    const CommonRect hidden = Intersection(word, area.GetTransformedBBox(*frame));
    if (hidden.Height() <= word.Height() / 2)
        return {node};

    const std::u16string_view text = node.m_text.View();
    const double units_per_width = double(text.size()) / word.Width();
    const auto count_units = [&](double width) {
        return std::min(text.size(), static_cast<size_t>(width * units_per_width + 0.5));
    };
    size_t left_count = count_units(hidden.x1 - word.x1), right_count = count_units(word.x2 - hidden.x2);
    right_count = std::min(right_count, text.size() - left_count);
    const auto splits_pair = [&](size_t place) {
        return place > 0 && place < text.size() && Uni::IsHighSurrogate(text[place - 1]);
    };
    left_count -= splits_pair(left_count);
    right_count -= splits_pair(text.size() - right_count);

    std::vector<TextNode> pieces;
    const Common::Matrix2D back = frame->Inverse();
    const auto add = [&](double x1, double x2, size_t start, size_t count) {
        if (count > 0)
            pieces.push_back(
                MakePiece(node, CommonRect(x1, word.y1, x2, word.y2).GetTransformedBBox(back), start, count));
    };
    add(word.x1, hidden.x1, 0, left_count);
    add(hidden.x2, word.x2, text.size() - right_count, right_count);
    return pieces;
}

}  // namespace

void RemoveCoveredText(std::vector<TextNode>& text_nodes, const std::vector<OpaqueArea>& areas) {
    if (areas.empty())
        return;
    const AreaIndex index(areas);
    std::vector<TextNode> visible;
    visible.reserve(text_nodes.size());
    for (size_t i = 0; i < text_nodes.size(); ++i) {
        const auto areas_above = index.Find(text_nodes[i].m_bbox, i);
        if (areas_above.empty()) {
            visible.push_back(std::move(text_nodes[i]));
            continue;
        }
        std::vector<TextNode> pieces = {std::move(text_nodes[i])};
        for (const OpaqueArea* area : areas_above) {
            std::vector<TextNode> rest;
            for (TextNode& piece : pieces) {
                if (BoxesOverlap(piece.m_bbox, area->box))
                    std::ranges::move(Cut(piece, area->box), std::back_inserter(rest));
                else
                    rest.push_back(std::move(piece));
            }
            pieces = std::move(rest);
        }
        std::ranges::move(pieces, std::back_inserter(visible));
    }
    for (size_t i = 0; i < visible.size(); ++i)
        visible[i].m_id = static_cast<uint32_t>(i);
    text_nodes = std::move(visible);
}

}  // namespace vnx::DLA
