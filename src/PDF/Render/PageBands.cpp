#include "PDF/Render/PageBands.h"

#include <cmath>

#include "PDF/Content/ContentWalker.h"
#include "PDF/ElementReader.h"
#include "PDF/Geometry/PathBounds.h"
#include "SDF/Damage.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

constexpr uint64_t e_few_elements = 5000, e_few_pixels = 100'000;
/// Glyphs of this height are drawn apart, and copied.
constexpr double e_small_text = 100;

/// Looks for what stands against bands.
class ObstacleFinder final : public ContentVisitor {
public:
    ObstacleFinder(const Common::Matrix2D& to_pixels, int band_height)
        : m_to_pixels(to_pixels), m_band_height(band_height) {}

private:
    void Visit(ContentWalker& walker, Element& element) override {
        const std::optional<CommonRect> box = walker.GetVisibleBox(element);
        if (box && IsObstacle(element, box->GetTransformedBBox(m_to_pixels)))
            walker.Stop();
    }

    bool IsObstacle(const Element& element, const CommonRect& pixels) const {
        switch (element.GetType()) {
            case Element::e_image:
            case Element::e_inline_image:
                return uint64_t(element.GetImageWidth()) * element.GetImageHeight() > e_few_pixels;
            case Element::e_text:
                return IsCut(pixels) && (pixels.Height() > e_small_text || element.IsStroked());
            case Element::e_path:
                return IsCut(pixels) && !HasUprightEdges(element);
            default:
                return IsCut(pixels);
        }
    }

    bool HasUprightEdges(const Element& element) const {
        const Common::Matrix2D mtx = m_to_pixels * element.GetCTM();
        const PathData& path = element.GetPathData();
        return ((mtx.m_b == 0 && mtx.m_c == 0) || (mtx.m_a == 0 && mtx.m_d == 0)) &&
               IsAxisAlignedPath(path.points, path.operators);
    }

    /// Slanted and curved edges are rounded a little otherwise where a band ends.
    bool IsCut(const CommonRect& pixels) const {
        return std::floor((pixels.y1 - 2) / m_band_height) != std::floor((pixels.y2 + 2) / m_band_height);
    }

    const Common::Matrix2D& m_to_pixels;
    const int m_band_height;
};

}  // namespace

bool CanDrawInBands(const Page& page, OCG::Context* layers, const Common::Matrix2D& to_pixels, int band_height) {
    bool has_no_obstacle = false;
    SDF::SurviveDamage([&] {
        for (size_t i = 0; i < page.GetNumAnnots(); ++i)
            if (page.GetAnnot(i)->FindName("Subtype") != "Link")
                return;
        ElementReader reader;
        reader.Begin(page, layers);
        ObstacleFinder finder(to_pixels, band_height);
        ContentWalker walker(reader, finder, nullptr, e_few_elements);
        walker.Walk(page.GetCropBox().Normalized());
        has_no_obstacle = walker.IsComplete();
    });
    return has_no_obstacle;
}

}  // namespace vnx::PDF
