#pragma once

#include "PDF/Render/PDFAGG/ImageRenderer.h"
#include "PDF/Render/PDFAGG/Images/ImageStore.h"

namespace vnx::PDF {

/// Draws an image in two steps, each on several threads if it is large: it is decoded into the mip levels that its
/// size on the device asks for, and then the device's rows are computed from those. For a large image the steps take
/// turns, band by band.
class ParallelImageRenderer : public ImageRenderer {
public:
    void Render(Surface& surface, Element& image) override;
    void ReleaseMemory() override { m_store.Clear(); }

private:
    void RenderColors(Surface& surface, Element& image, const ImagePlacement& placement);
    void RenderStencil(Surface& surface, Element& image, const ImagePlacement& placement);

    ImageStore m_store;
};

}  // namespace vnx::PDF
