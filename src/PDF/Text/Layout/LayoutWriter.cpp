#include "PDF/Text/Layout/LayoutWriter.h"

#include <algorithm>

#include "Common/Unicode.h"
#include "PDF/PathBounds.h"

namespace vnx::PDF {
namespace {

TextQuad GetQuad(const TRun& run) { return MapBoxToQuad(run.text_box, run.matrix); }

bool IsCombiningAccent(char16_t c) { return c >= 0x300 && c <= 0x36F; }

bool AreUpright(std::span<TRun* const> runs) { return std::ranges::all_of(runs, &TRun::is_upright); }

/// The occluders from the first on that covers the quadrilateral; none if there is no such.
std::span<const OccluderRect> FindCovering(const TextQuad& quad, std::span<const OccluderRect> occluders) {
    const CommonRect box = GetQuadBBox(quad);
    return {std::ranges::find_if(occluders, [&](const OccluderRect& image) { return image.box.ContainsRect(box); }),
            occluders.end()};
}

}  // namespace

TextQuad GetRunsQuad(std::span<TRun* const> runs) {
    if (AreUpright(runs)) {
        CommonRect box = GetQuadBBox(GetQuad(*runs[0]));
        for (const TRun* run : runs.subspan(1))
            box = UniteBoxes(box, GetQuadBBox(GetQuad(*run)));
        return BoxToQuad(box);
    }
    std::vector<TextQuad> quads;
    for (const TRun* run : runs)
        quads.push_back(GetQuad(*run));
    return UnionQuadAligned(quads);
}

void LayoutWriter::WriteFlow(const TextBlockList& flow) {
    ++m_flow_count;
    for (Block* block : flow.blocks) {
        if (block->kind == Block::e_run) {
            TRun* const run = static_cast<TRun*>(block);
            WriteLine({&run, 1}, 0);
        } else if (block->kind == Block::e_line) {
            WriteLine(static_cast<TLine*>(block)->runs, 0);
        } else {
            ++m_paragraph_count;
            for (const TLine* line : static_cast<TPara*>(block)->lines)
                WriteLine(line->runs, m_paragraph_count);
        }
    }
}

void LayoutWriter::WriteLine(std::span<TRun* const> runs, int paragraph) {
    m_store.BeginLine(GetRunsQuad(runs), AreUpright(runs), m_flow_count, paragraph);
    for (size_t i = 0; i < runs.size(); ++i) {
        if (i > 0 && StartsWord(*runs[i - 1], *runs[i]))
            m_store.EndWord();
        WriteRun(*runs[i]);
    }
    m_store.EndLine();
}

bool LayoutWriter::StartsWord(const TRun& before, const TRun& run) const {
    if (run.has_blank_before || (run.previous == &before && before.has_blank_after))
        return true;
    if (m_is_right_to_left &&
        (Common::IsUnicodeSpace(before.glyphs.back().unit) || Common::IsUnicodeSpace(run.glyphs.front().unit)))
        return true;
    if (IsCombiningAccent(run.glyphs.front().unit))
        return false;  // its ink lies left of its origin, which may well be beyond its letter
    const double glyph_width = (before.GetGlyphWidth() + run.GetGlyphWidth()) / 2;
    if (m_is_right_to_left)
        return run.box.x1 - before.box.x2 > 0.75 * glyph_width;
    // A thin or squeezed blank has a sixth of an em, beside ideographs as beside narrow letters.
    const double by_glyphs = 0.3 * std::min(glyph_width, 0.5 * std::max(before.size, run.size));
    return run.start - before.end > std::max(by_glyphs, 0.145 * std::min(before.em_width, run.em_width));
}

/// From the first later image that covers the whole run on; none when there is no such image.
std::span<const OccluderRect> LayoutWriter::FindOccluders(const TRun& run) const {
    const auto later = std::ranges::upper_bound(m_occluders, run.element_index, {}, &OccluderRect::element_index);
    return later != m_occluders.end() ? FindCovering(GetQuad(run), {later, m_occluders.end()})
                                      : std::span<const OccluderRect>();
}

void LayoutWriter::WriteRun(const TRun& run) {
    const std::span<const OccluderRect> occluders = FindOccluders(run);
    // All characters of a font are equally high, so that marks over them look even.
    const CommonRect font_box = TransformRectBBox(run.format->glyph_matrix, *run.format->font_box);
    m_store.SetStyle(run.format->style);
    for (const TextGlyph& glyph : run.glyphs) {
        if (glyph.starts_word)
            m_store.EndWord();
        if (!occluders.empty() && !FindCovering(MapBoxToQuad(glyph.GetBox(), run.matrix), occluders).empty())
            continue;
        const CommonRect box = font_box.y1 == font_box.y2 ? glyph.GetBox()
                                                          : CommonRect(glyph.left, glyph.origin_y + font_box.y1,
                                                                       glyph.right, glyph.origin_y + font_box.y2);
        m_store.AddChar(glyph.unit, glyph.source_offset, box, run.matrix);
    }
}

}  // namespace vnx::PDF
