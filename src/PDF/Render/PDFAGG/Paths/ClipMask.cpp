/*
 * Turns scan-converted shapes into coverage masks and combines masks by multiplying their
 * coverage. Of and Difference pass each span to Add, which cuts it to an enclosing mask through
 * Clip and Multiply, and Append stores what is left.
 */
#include "PDF/Render/PDFAGG/Paths/ClipMask.h"

#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"

namespace vnx::PDF {
namespace {

/// The part of a span from x on.
CoverSpan Cut(const CoverSpan& span, int x, int length) {
    return {x, length, span.covers ? span.covers + (x - span.x) : nullptr, span.cover};
}

uint8_t CoverAt(const CoverSpan& span, int x) { return span.covers ? span.covers[x - span.x] : span.cover; }
bool IsFull(const CoverSpan& span) { return !span.covers && span.cover == 255; }

}  // namespace

ClipMask ClipMask::Of(ScanConverter& shape, const ClipMask* within) {
    ClipMask mask;
    shape.Rewind();
    for (CoverRow row; shape.NextRow(row);)
        for (const CoverSpan& span : row.spans)
            mask.Add(row.y, span, within);
    return mask;
}

ClipMask ClipMask::Difference(ScanConverter& shape, ScanConverter& hole, const ClipMask* within) {
    // The hole is not cut to `within`, since Add does that to the remainder. Otherwise a full hole
    // where `within` is 128 would leave 255 - 128 = 127, and 127 * 128 / 255, about 64, would stay
    // open.
    const ClipMask holes = Of(hole);
    ClipMask mask;
    std::vector<uint8_t> rest;
    shape.Rewind();
    for (CoverRow row; shape.NextRow(row);) {
        for (const CoverSpan& span : row.spans) {
            int x = span.x;
            holes.ForEachSpan(row.y, x, x + span.length, [&](const CoverSpan& cut) {
                mask.Add(row.y, Cut(span, x, cut.x - x), within);
                rest.resize(cut.length);
                // This moves the outer `x` past the hole, where the next uncut piece begins. A
                // shape of 200 under a hole of 51 keeps 200 * 204 / 255 = 160.
                for (x = cut.x; x < cut.x + cut.length; ++x)
                    rest[x - cut.x] = Mul255(CoverAt(span, x), 255 - CoverAt(cut, x));
                if (!IsFull(cut))
                    mask.Add(row.y, {cut.x, cut.length, rest.data(), 0}, within);
            });
            mask.Add(row.y, Cut(span, x, span.x + span.length - x), within);
        }
    }
    return mask;
}

CoverSpan ClipMask::Multiply(const CoverSpan& span, const CoverSpan& open, int x, uint8_t (&products)[e_chunk]) {
    const int length = open.x + open.length - x;
    if (IsFull(open))
        return Cut(span, x, length);
    if (IsFull(span))
        return Cut(open, x, length);
    if (!span.covers && !open.covers)
        return {x, length, nullptr, static_cast<uint8_t>(Mul255(span.cover, open.cover))};

    // The caller goes on after what was returned, so 600 pixels come out as 256, 256 and 88.
    const int count = std::min<int>(length, e_chunk);
    for (int i = 0; i < count; ++i)
        products[i] = Mul255(CoverAt(span, x + i), CoverAt(open, x + i));
    return {x, count, products, 0};
}

void ClipMask::Add(int y, const CoverSpan& span, const ClipMask* within) {
    if (span.length <= 0)
        return;
    if (within)
        within->Clip(y, span, [&](const CoverSpan& part) { Append(y, part); });
    else
        Append(y, span);
}

/// Rows come from the top, and their spans from the left.
void ClipMask::Append(int y, const CoverSpan& span) {
    // A run with cover 0 means one cover for each pixel, so a constant zero must not be stored.
    if (!span.covers && span.cover == 0)
        return;
    m_bounds = m_bounds.Union({span.x, y, span.x + span.length, y + 1});
    // Skipped rows get the present number of runs and so are empty. With one run in row 5 and the
    // next in row 8, the starts go from 0, 1 to 0, 1, 1, 1, 2.
    m_row_starts.resize(m_bounds.Height() + 1, static_cast<uint32_t>(m_runs.size()));

    m_runs.push_back(
        {span.x, span.x + span.length, static_cast<uint32_t>(m_covers.size()), span.covers ? uint8_t{0} : span.cover});
    if (span.covers)
        m_covers.insert(m_covers.end(), span.covers, span.covers + span.length);
    m_row_starts.back() = static_cast<uint32_t>(m_runs.size());
}

}  // namespace vnx::PDF
