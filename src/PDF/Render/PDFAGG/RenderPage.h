#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "Common/CancelFlag.h"
#include "PDF/Geometry/DeviceGeometry.h"
#include "PDF/Render/PDFAGG/Compositor/PixelBuffer.h"
#include "PDF/Render/PDFAGG/RenderOptions.h"

namespace vnx::PDF {

class ColorPt;
class IElementReader;
class Surface;

/// The margins of a buffer that are to be drawn after it was scrolled, in pixels.
struct BorderStrips {
    double left = 0, top = 0, right = 0, bottom = 0;
};

/// One rasterization.
struct RenderJob {
    enum Mode {
        e_direct,         ///< straight into the target
        e_direct_locked,  ///< likewise, on top of a finished page that another thread may be showing
        e_own_buffer,     ///< into a transparent buffer of the engine, which is then published over the background
    };

    PixelBuffer target = {.components = 4};  ///< see `PixelBuffer::Over`; CMYK targets hold ink amounts
    PixelBox whole;                          ///< the image that the target is a part of, if it isn't all of it
    int render_components = 4;               ///< of the own buffer: 4 or 5
    Mode mode = e_direct;
    bool straight_alpha = false;  ///< the target is not premultiplied; not for `e_direct`
    IElementReader* reader = nullptr;
    Common::Matrix2D device_mtx;
    CommonRect page_rect;  ///< in page space; nothing is drawn outside it
    std::optional<BorderStrips> strips;
    const Common::CancelFlag* cancel = nullptr;
    std::optional<PixelBox> clip_rect;  ///< drawing keeps to x1 + 1 <= x < x2 and y1 + 1 <= y < y2
    bool reuse = false;                 ///< publish the last drawing again, if it was made for the same target
    /// All rows of the target are alike, and nobody looks at it before the end or asks for `reuse`. Then it can serve
    /// as the own buffer itself, which halves the memory.
    bool target_is_blank = false;
};

/// How the border of a link is drawn.
struct LinkBorder {
    double width = 1;
    bool is_underline = false;
    std::span<const double> dashes;
};

/// The render engine: draws the elements of a reader into a buffer of pixels.
/// One thread drives it; another may call `LockOutput`, `UnlockOutput` and `UpdateOutput` meanwhile.
class RenderPage {
public:
    RenderPage();
    ~RenderPage();

    RenderOptions& GetOptions();
    /// Coverage is raised to this power. Values below 1e-8 change nothing.
    void SetGamma(double gamma);
    /// "legacy" (with any first letter), "parallel render", "threads" and "black images"; others are ignored.
    void SetOption(std::string_view name, int value);

    /// An element that fails is reported to the error procedure, and the rest is drawn.
    void Render(const RenderJob& job);

    /// The steps of `Render` for callers that paint by themselves, with `DrawElements` or `FillShading`.
    /// Null when nothing is visible. The surface is good until `EndRender`; a CMYK one holds 255 minus the ink.
    Surface* SetupRender(const RenderJob& job);
    void DrawElements();
    void EndRender();

    /// These paint on top of a finished page, within the job's clips; they need no reader.
    /// `color` is red, green, blue, opacity.
    void DrawBorder(const RenderJob& job, const CommonRect& rect, const ColorPt& color, const LinkBorder& border);
    void DrawHighlight(const RenderJob& job, const CommonRect& rect, const ColorPt& color);

    /// Keeps the engine from publishing while the caller reads the target.
    void LockOutput();
    void UnlockOutput();
    /// Publishes what is drawn so far, while a job draws into the own buffer. The caller does not hold the lock.
    void UpdateOutput(bool straight_alpha);

    /// After an overlap analysis: the element that painted a pixel last; 0xFFFFFFFF for none.
    uint32_t GetElementId(int x, int y) const;
    /// Its verdict on each element (`OverlapAnalysis::State`), by id, up to the last id given.
    std::span<int8_t> GetElementStates();

    /// Drops caches and buffers; the engine stays usable.
    void ReleaseMemory();

private:
    struct Impl;
    std::unique_ptr<Impl> mp_impl;
};

}  // namespace vnx::PDF
