#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "PDF/Render/PDFAGG/Geometry/ScanConverter.h"
#include "PDF/Render/PDFAGG/RenderOptions.h"

namespace vnx::PDF {

class GlyphOutlineCache;
class IElementReader;
class ImageRenderer;
class OverlapAnalysis;
class PathOutliner;

/// What all the surfaces of one engine share: the page, its groups, soft masks and pattern cells.
class RenderContext {
public:
    RenderContext();
    ~RenderContext();

    RenderOptions options;
    IElementReader* reader = nullptr;
    const std::atomic<bool>* abort = nullptr;
    const CoverageTable* gamma = nullptr;  ///< null: the identity
    OverlapAnalysis* analysis = nullptr;   ///< null outside the overlap-analysis mode
    int depth = 0;                         ///< of the nested content being drawn

    bool IsAborted() const { return abort && abort->load(std::memory_order_relaxed); }

    /// Tells the error procedure, when there is one.
    void Report(const std::string& message) const;

    /// These are made when first asked for.
    ImageRenderer& GetImageRenderer();
    GlyphOutlineCache& GetGlyphCache();
    PathOutliner& GetOutliner();

    void ReleaseGlyphs();
    void ReleaseMemory();

private:
    std::unique_ptr<ImageRenderer> mp_images;
    std::unique_ptr<GlyphOutlineCache> mp_glyphs;
    std::unique_ptr<PathOutliner> mp_outliner;
};

}  // namespace vnx::PDF
