#pragma once

#include <memory>

#include "PDF/Image/Levels/LockedCachedImage.h"
#include "PDF/Render/PDFAGG/Images/ImagePlacement.h"

namespace vnx::PDF {

class ImagePipeline;

/// The pixels of an image during one drawing: all of them at once or, for a large one that nobody keeps, those of one
/// band of the device after the other. Then a photo or a scan costs a megabyte, whatever its size.
class DecodedImage {
public:
    enum Extent { e_whole, e_in_bands };

    /// `source` is what `pixels` were made of. Bands need a single level, and sides that run along the device's axes.
    DecodedImage(RenderContext& context, std::shared_ptr<CachedImage> pixels, const ImageBase& source, Extent extent);
    DecodedImage(DecodedImage&&);
    ~DecodedImage();

    const CachedImage& GetPixels() const { return *m_pixels; }
    /// Into how many bands the drawing should be split.
    int GetBandCount() const { return m_band_count; }

    /// Decodes what the next band shows, and narrows it to the rows that the data reached. False when nothing is left.
    bool Prepare(ImagePlacement& band);

private:
    RenderContext& m_context;
    LockedCachedImage m_pixels;
    const ImageBase& m_source;
    std::unique_ptr<ImagePipeline> mp_bands;
    int m_band_count = 1;
    bool m_has_reported = false;
};

}  // namespace vnx::PDF
