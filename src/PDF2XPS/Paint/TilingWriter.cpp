#include "PDF2XPS/Paint/TilingWriter.h"

#include <cmath>

#include "Common/Boxes.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF2XPS/Paint/MarkupValues.h"
#include "SDF/Obj.h"

namespace vnx::pdf2xps {

using Common::Matrix2D;
using PDF::GState;
using PDF::TransformRectBBox;
using xps::VisualData;

namespace {

/// More would only show that the file is wrong.
constexpr double e_max_cells_in_tile = 10'000;
/// Of a cell's side. A cell that is larger than its step by less doesn't overlap the next one.
constexpr double e_rounding = 1e-6;
/// Not every reader follows references to dictionaries, so only larger tiles are kept in one.
constexpr size_t e_max_tile_elements = 200;

Matrix2D Shift(double x, double y) { return {1, 0, 0, 1, x, y}; }

/// Numbers of the cells that reach into a range along one axis.
struct Range {
    Range(double from, double to, double cell_start, double cell_end, double step)
        : first(std::ceil((from - cell_end) / step)), last(std::floor((to - cell_start) / step)) {}

    double first, last;
};

}  // namespace

struct TilingWriter::Cell {
    explicit Cell(const PDF::PatternColor& pattern)
        : box(pattern.GetBBox().Normalized()),
          x_step(std::abs(pattern.GetXStep())),
          y_step(std::abs(pattern.GetYStep())) {
        VNX_CHECK(x_step > 0, "Invalid XStep in Tiling pattern.");
        VNX_CHECK(y_step > 0, "Invalid YStep in Tiling pattern.");
        const double x_count = std::ceil(box.Width() / x_step - e_rounding);
        const double y_count = std::ceil(box.Height() / y_step - e_rounding);
        VNX_CHECK(x_count * y_count <= e_max_cells_in_tile, "A pattern has too many cells");
        columns = static_cast<int>(x_count);
        rows = static_cast<int>(y_count);
    }

    bool IsEmpty() const { return box.Width() < 1e-6 || box.Height() < 1e-6; }
    bool Overlaps() const { return columns > 1 || rows > 1; }

    CommonRect box;
    double x_step, y_step;
    int columns, rows;  ///< the cells that reach into one step
};

Paint TilingWriter::GetPaint(PDF::ContentWalker& walker, const GState& state, GState::Side side,
                             const Matrix2D& to_page, const Matrix2D& matrix, const CommonRect& area, double opacity) {
    const GState::Paint& paint = state.GetPaint(side);
    const Cell cell(paint.pattern);
    if (cell.IsEmpty() || to_page.Determinant() == 0)
        return {};

    auto brush = std::make_shared<xps::VisualBrush>();
    Matrix2D to_element = matrix.Inverse() * to_page;
    const CommonRect visible = TransformRectBBox(to_page.Inverse(), area);
    const Range x(visible.x1, visible.x2, cell.box.x1, cell.box.x2, cell.x_step);
    const Range y(visible.y1, visible.y2, cell.box.y1, cell.box.y2, cell.y_step);
    if (x.first > x.last || y.first > y.last)
        return {};
    if (x.first == x.last && y.first == y.last && !cell.Overlaps()) {
        const double dx = x.first * cell.x_step, dy = y.first * cell.y_step;
        to_element *= Shift(dx, dy);
        brush->viewbox = Intersection(cell.box, {visible.x1 - dx, visible.y1 - dy, visible.x2 - dx, visible.y2 - dy});
        if (!HasArea(brush->viewbox))
            return {};
    } else {
        brush->viewbox = {cell.box.x1, cell.box.y1, cell.box.x1 + cell.x_step, cell.box.y1 + cell.y_step};
        brush->tile_mode = xps::TileMode::e_tile;
    }
    brush->viewport = brush->viewbox;
    brush->transform = to_element;
    brush->opacity = opacity;

    Paint made;
    if (m_page.markup.IsInVisual()) {  // walked anew, so that patterns in patterns can't multiply unseen
        brush->visual = MakeTile(walker, state, side, to_page, cell);
    } else {
        const SharedPattern& pattern = GetPattern(walker, state, side, to_page, cell);
        m_page.parts.UseAgain(pattern.uses);
        brush->visual = pattern.tile;
        if (!pattern.dictionary.IsEmpty())
            made.dictionary = &pattern.dictionary;
    }
    if (!brush->visual->elements.empty())
        made.brush = std::move(brush);
    return made;
}

SharedPattern& TilingWriter::GetPattern(PDF::ContentWalker& walker, const GState& state, GState::Side side,
                                        const Matrix2D& to_page, const Cell& cell) {
    const GState::Paint& paint = state.GetPaint(side);
    std::string key =
        "pattern " + std::to_string(reinterpret_cast<uintptr_t>(SDF::Identity(paint.pattern.GetSDFObj())));
    if (paint.pattern.GetType() == PDF::PatternColor::e_uncolored_tiling_pattern) {
        const xps::Color color = MakeColor(paint.color, paint.color_space.GetBaseColorSpace(), false);
        for (int i = 0; i < 3; ++i)
            key += ' ' + std::to_string(color.components.Get(i));
    }
    std::shared_ptr<SharedPattern>& known = m_page.patterns[key];
    if (known)
        return *known;

    const auto pattern = std::make_shared<SharedPattern>();
    const size_t count_before = m_page.markup.GetKeptCount();
    m_page.parts.Record(pattern->uses, [&] { pattern->tile = MakeTile(walker, state, side, to_page, cell); });
    if (m_page.context.is_xps && m_page.markup.GetKeptCount() - count_before > e_max_tile_elements) {
        const std::string part = m_page.parts.Use("", xps::WriteContext::e_dictionary,
                                                  [pattern, &context = m_page.context](Filters::FilterWriter& out) {
                                                      out.WriteString("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n");
                                                      pattern->dictionary.Write(context, out);
                                                  });
        pattern->uses.insert(part);
        const size_t start = part.rfind('/') + 1;
        pattern->tile->SetKey("P" + part.substr(start, part.rfind('.') - start));
        pattern->dictionary.SetPartName(part);
        pattern->dictionary.Add(pattern->tile);
    }
    known = pattern;
    return *known;
}

std::shared_ptr<VisualData> TilingWriter::MakeTile(PDF::ContentWalker& walker, const GState& state, GState::Side side,
                                                   const Matrix2D& to_page, const Cell& cell) {
    PageMarkup& markup = m_page.markup;
    const CommonRect& box = cell.box;
    const bool is_clipped = cell.Overlaps() || box.Width() < cell.x_step * (1 - e_rounding) ||
                            box.Height() < cell.y_step * (1 - e_rounding);
    const auto write_cell = [&] {
        walker.Enter([&](PDF::IElementReader& reader) { reader.PatternBegin(&state, side == GState::e_fill); },
                     TransformRectBBox(to_page, box));
    };
    return markup.MakeVisual(to_page, [&] {
        if (!is_clipped)
            return write_cell();
        // The tile is as large as a step, and those cells show in it that begin before it, too.
        for (int row = cell.rows - 1; row >= 0; --row) {
            for (int column = cell.columns - 1; column >= 0; --column) {
                xps::Canvas canvas;
                canvas.transform = Shift(-column * cell.x_step, -row * cell.y_step);
                canvas.clip = MakeRect(box);
                markup.WithinLevel([&] {
                    markup.OpenForCopy(std::move(canvas), to_page);
                    write_cell();
                });
            }
        }
    });
}

}  // namespace vnx::pdf2xps
