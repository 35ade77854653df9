#pragma once

#include <memory>
#include <string>

#include "Common/CancelFlag.h"
#include "PDF/Render/PDFAGG/Paths/ScanConverter.h"
#include "PDF/Render/PDFAGG/RenderOptions.h"

namespace vnx::PDF {

class GlyphBitmapCache;
class GlyphOutlineCache;
class IElementReader;
class ImageRenderer;
class OverlapAnalysis;
class PathOutliner;
class RepeatBudget;
class TileCache;

/// What all the surfaces of one engine share: the page, its groups, soft masks and pattern cells.
class RenderContext {
public:
    RenderContext();
    ~RenderContext();

    RenderOptions options;
    PixelBox page_box;  ///< of the buffer that the job draws into
    IElementReader* reader = nullptr;
    RepeatBudget* budget = nullptr;  ///< the reader's, if it has one
    const Common::CancelFlag* cancel = nullptr;
    const CoverageTable* gamma = nullptr;  ///< null: the identity
    OverlapAnalysis* analysis = nullptr;   ///< null outside the overlap-analysis mode
    int depth = 0;                         ///< of the nested content being drawn
    uint64_t element_count = 0;            ///< so far
    uint64_t surface_pixels = 0;           ///< of all surfaces that are there now

    bool IsCancelled() const { return Common::IsCancelled(cancel); }

    /// How many of a thing take one step of the `RepeatBudget`.
    enum Work { e_triangles = 1, e_cells = 8, e_computed_pixels = 32, e_copied_pixels = 128, e_solid_pixels = 256 };
    void Spend(uint64_t count, Work kind);
    bool IsBudgetUsedUp() const;

    /// Whether one more surface of that size may lie on top of the others.
    bool HasRoomFor(const PixelBox& box) const;

    /// Tells the error procedure, when there is one.
    void Report(const std::string& message) const;

    /// These are made when first asked for.
    ImageRenderer& GetImageRenderer();
    GlyphOutlineCache& GetGlyphOutlines();
    GlyphBitmapCache& GetGlyphBitmaps();
    TileCache& GetTiles();
    PathOutliner& GetOutliner();

    /// Lets go of all that belongs to the document.
    void EndJob();
    void ReleaseGlyphs();
    void ReleaseMemory();

private:
    std::unique_ptr<ImageRenderer> mp_images;
    std::unique_ptr<GlyphOutlineCache> mp_glyph_outlines;
    std::unique_ptr<GlyphBitmapCache> mp_glyph_bitmaps;
    std::unique_ptr<TileCache> mp_tiles;
    std::unique_ptr<PathOutliner> mp_outliner;
};

}  // namespace vnx::PDF
