#include "PDF/Render/PDFAGG/RenderContext.h"

#include <algorithm>

#include "PDF/Content/RepeatBudget.h"
#include "PDF/Font/GlyphOutlineCache.h"
#include "PDF/Render/PDFAGG/ImageRenderer.h"
#include "PDF/Render/PDFAGG/Painters/TileCache.h"
#include "PDF/Render/PDFAGG/Paths/PathOutliner.h"
#include "PDF/Render/PDFAGG/Text/GlyphBitmapCache.h"

namespace vnx::PDF {
namespace {

/// More than a page at 150 dpi. Larger bitmaps may take longer in proportion, so that they show no less.
constexpr uint64_t e_usual_page_area = 3 << 20;
/// Groups, masks and cells inside each other may have so many pixels or, if that is more, so many times the page's.
constexpr uint64_t e_max_nested_pixels = 64 << 20, e_max_nested_pages = 16;

template <class T>
T& Made(std::unique_ptr<T>& slot) {
    if (!slot)
        slot = std::make_unique<T>();
    return *slot;
}

}  // namespace

RenderContext::RenderContext() = default;
RenderContext::~RenderContext() = default;

void RenderContext::Spend(uint64_t count, Work kind) {
    if (budget && budget->IsCounting())
        budget->Spend(1 + count / (kind * (page_box.Area() / e_usual_page_area + 1)));
}

bool RenderContext::IsBudgetUsedUp() const { return budget && budget->IsUsedUp(); }

bool RenderContext::HasRoomFor(const PixelBox& box) const {
    return surface_pixels + box.Area() <= std::max(e_max_nested_pixels, e_max_nested_pages * page_box.Area());
}

void RenderContext::Report(const std::string& message) const { options.ReportError(message.c_str()); }

ImageRenderer& RenderContext::GetImageRenderer() {
    if (!mp_images)
        mp_images = CreateImageRenderer();
    return *mp_images;
}

GlyphOutlineCache& RenderContext::GetGlyphOutlines() { return Made(mp_glyph_outlines); }
GlyphBitmapCache& RenderContext::GetGlyphBitmaps() { return Made(mp_glyph_bitmaps); }
TileCache& RenderContext::GetTiles() { return Made(mp_tiles); }
PathOutliner& RenderContext::GetOutliner() { return Made(mp_outliner); }

void RenderContext::EndJob() {
    reader = nullptr;
    budget = nullptr;
    cancel = nullptr;
    analysis = nullptr;
    element_count = 0;
    mp_tiles.reset();
    if (mp_images)
        mp_images->ReleaseMemory();
    if (!options.caching)
        ReleaseGlyphs();
}

void RenderContext::ReleaseGlyphs() {
    mp_glyph_outlines.reset();
    mp_glyph_bitmaps.reset();
}

void RenderContext::ReleaseMemory() {
    ReleaseGlyphs();
    mp_outliner.reset();
    if (mp_images)
        mp_images->ReleaseMemory();
}

}  // namespace vnx::PDF
