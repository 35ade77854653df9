#pragma once

#include <map>
#include <memory>
#include <set>

#include "PDF/Render/PDFAGG/Images/DecodedImage.h"

namespace vnx::PDF {

class Element;

/// Provides the decoded pixels for drawing an image: the reader's, if it keeps any, or else just what that drawing
/// needs. The first small images stay for a while, since a page often shows one many times; others when they come
/// again.
class ImageStore {
public:
    /// `image` is the element itself or, as the format says, its mask.
    DecodedImage Get(RenderContext& context, Element& element, const ImageBase& image, const CachedImageFormat& format,
                     const ImagePlacement& placement);
    void Clear();

private:
    struct Kept {
        std::shared_ptr<CachedImage> image;
        ColorSpace color_space;  ///< Default colour spaces can give one image several.
    };

    std::shared_ptr<CachedImage> Find(const ImageBase& image, const CachedImageFormat& format,
                                      const ImagePlacement& placement, const RenderOptions& options) const;
    void Keep(const ImageBase& image, const std::shared_ptr<CachedImage>& pixels);

    std::multimap<const SDF::Obj*, Kept> m_kept;
    uint64_t m_kept_bytes = 0;
    std::set<const SDF::Obj*> m_drawn_before;  // and not kept then
};

}  // namespace vnx::PDF
