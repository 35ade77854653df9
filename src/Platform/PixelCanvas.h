#pragma once

#include <memory>
#include <vector>

#include "Platform/Canvas.h"

struct _cairo;

namespace vnx::Platform {

/// A canvas over the caller's pixels: the bytes B, G, R and A, premultiplied. Its units are pixels, with y downward.
class VNX_API PixelCanvas final : public Canvas {
public:
    static constexpr int e_max_side = 32'767;

    /// Rows lie `4 * width` bytes apart.
    PixelCanvas(uint8_t* pixels, int width, int height);
    ~PixelCanvas() override;

    /// Completes the pixels. False when the drawing library has failed, and has drawn nothing since.
    bool Finish();

    void SetAntiAliasing(bool enabled) override;
    void Save() override;
    void Restore() override;
    void Clip(const Path& path, const Common::Matrix2D& matrix, FillRule rule) override;
    void ClipToStroke(const Path& path, const Common::Matrix2D& matrix, const Pen& pen) override;
    CommonRect GetClipBounds() const override;
    void Fill(const Path& path, const Common::Matrix2D& matrix, FillRule rule, Color color) override;
    void Stroke(const Path& path, const Common::Matrix2D& matrix, const Pen& pen, Color color) override;
    void DrawBitmap(const Bitmap& bitmap, const Common::Matrix2D& matrix, bool interpolate) override;

private:
    /// Cairo can't clip to a stroke. What follows is drawn aside, and in the end the path is stroked with it.
    struct StrokeClip {
        size_t save_depth;
        Path path;
        Common::Matrix2D matrix;
        Pen pen;
        std::vector<double> dashes;
    };

    void SetPath(const Path& path, const Common::Matrix2D& matrix);
    bool SetPen(const Pen& pen, const Common::Matrix2D& matrix);
    void SetDashes(const Pen& pen, double pixel_size);
    void SetColor(Color color);
    void StrokeWithSource(const Path& path, const Common::Matrix2D& matrix, const Pen& pen);

    _cairo* mp_context;
    size_t m_save_depth = 0;
    std::vector<StrokeClip> m_stroke_clips;
};

}  // namespace vnx::Platform
