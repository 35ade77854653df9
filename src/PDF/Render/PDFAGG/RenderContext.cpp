#include "PDF/Render/PDFAGG/RenderContext.h"

#include "PDF/Render/PDFAGG/Geometry/PathOutliner.h"
#include "PDF/Render/PDFAGG/ImageRenderer.h"
#include "PDF/Render/PDFAGG/Painters/TileCache.h"
#include "PDF/Render/PDFAGG/Text/GlyphBitmapCache.h"
#include "PDF/Render/PDFAGG/Text/GlyphOutlineCache.h"

namespace vnx::PDF {
namespace {

template <class T>
T& Made(std::unique_ptr<T>& slot) {
    if (!slot)
        slot = std::make_unique<T>();
    return *slot;
}

}  // namespace

RenderContext::RenderContext() = default;
RenderContext::~RenderContext() = default;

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
