#pragma once

#include <optional>

#include "PDF/Render/PDFAGG/Compositor/BlendFunctions.h"
#include "PDF/Render/PDFAGG/Compositor/PixelBuffer.h"
#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"

namespace vnx::PDF {

class ColorPt;
class ColorSpace;
class OverlapAnalysis;
class SpotPlateSet;
struct RowSource;

/// The compositor: every painted pixel arrives here, with a colour and a coverage, and is combined with a buffer of
/// premultiplied BGRA, gray plus alpha, or CMYK (stored as 255 minus the ink) plus alpha.
///
/// Positions are device pixels and must lie within the buffer's box: clipping is the business of `Surface`.
/// The `Blend` calls change nothing but pixels, so threads may share one `PixFmt` while they write different rows
/// (except under overlap analysis).
class PixFmt {
public:
    /// What the content sets anew for each element.
    struct State {
        std::optional<MaskView> soft_mask;
        uint8_t constant_alpha = 255;
        bool alpha_is_in_color = true;  ///< the source already carries `constant_alpha`
        bool alpha_is_shape = false;    ///< mask and constant alpha also count towards the shape of a group
        MaskView element_shape;         ///< while a group is composited into a knockout group: its shape
    };

    /// Side buffers of a transparency group, over the same box as the pixels; each may be missing.
    struct GroupBuffers {
        uint8_t* alpha = nullptr;     ///< what the group alone has painted, without its backdrop
        uint8_t* shape = nullptr;     ///< where it has painted, whatever the opacity
        PixelBuffer knockout_result;  ///< receives the paint, while the pixels stay the backdrop; needs `alpha`
    };

    /// Only the current colour of a path or glyph honours overprint mode 1.
    enum PaintKind { e_sampled_color, e_current_color };

    /// Puts the `State` back when it goes.
    class StateScope {
    public:
        explicit StateScope(PixFmt& pixels) : m_pixels(pixels), m_saved(pixels.m_state) {}
        StateScope(const StateScope&) = delete;
        ~StateScope() { m_pixels.m_state = m_saved; }

    private:
        PixFmt& m_pixels;
        State m_saved;
    };

    /// Overprint and spot colours for one paint in `space`. Open it before the colours of that paint are made: it
    /// decides what a source pixel looks like. Without one, sources are plain and don't overprint.
    class PaintScope {
    public:
        PaintScope(PixFmt& pixels, const ColorSpace& space, bool overprint, int overprint_mode, PaintKind kind);
        PaintScope(const PaintScope&) = delete;
        ~PaintScope() { m_pixels.m_paint = {}; }

    private:
        PixFmt& m_pixels;
    };

    explicit PixFmt(const PixelBuffer& buffer = {});

    const PixelBuffer& GetBuffer() const { return m_buffer; }
    /// Colour channels of the output: 1, 3 or 4.
    int GetChannelCount() const { return m_buffer.components - 1; }

    State& GetState() { return m_state; }
    const State& GetState() const { return m_state; }
    void SetFillAlpha(bool alpha_is_shape, double opacity, bool is_in_color);

    CompOp GetCompOp() const { return m_op; }
    void SetCompOp(CompOp op);

    const GroupBuffers& GetGroupBuffers() const { return m_group; }
    void SetGroupBuffers(const GroupBuffers& buffers) { m_group = buffers; }

    /// With plates, overprint and spot colours are simulated.
    void SetPlates(SpotPlateSet* plates) { mp_plates = plates; }
    SpotPlateSet* GetPlates() const { return mp_plates; }
    bool SimulatesOverprint() const { return mp_plates && !m_group.knockout_result; }

    /// With an analysis, colours are no longer blended and every painted pixel is reported to it.
    void SetAnalysis(OverlapAnalysis* analysis);
    OverlapAnalysis* GetAnalysis() const { return mp_analysis; }

    /// How many colorants a paint in `space` would put on plates; 0 when it is converted like any other colour.
    int GetSpotColorantCount(const ColorSpace& space) const;

    /// True when the source pixels of the present paint hold the tints of its colorants, not output channels.
    bool IsColorantSource() const { return m_paint.colorant_count > 0; }
    /// Where a source pixel of the present paint has its alpha. The pixel is one byte longer.
    int GetSourceAlphaIndex() const { return IsColorantSource() ? m_paint.colorant_count : GetChannelCount(); }

    /// A colour as a source pixel of the present paint.
    SpanColor PrepareSourceColorSpace(const ColorSpace& space, const ColorPt& color, double alpha = 1) const;

    /// One colour over `length` pixels from (x, y). Their coverages are `covers` or, when that is null, all `cover`.
    void BlendSolidSpan(int x, int y, int length, const SpanColor& color, const uint8_t* covers,
                        uint8_t cover = 255) const;

    /// The same with a colour for each pixel; `colors` are packed, `GetSourceAlphaIndex() + 1` bytes each.
    void BlendColorSpan(int x, int y, int length, const uint8_t* colors, const uint8_t* covers = nullptr,
                        uint8_t cover = 255) const;

    /// One pixel by the general rules. The span calls give the same bytes, faster.
    void BlendPix(int x, int y, const uint8_t* color, uint8_t cover) const;

private:
    struct Paint {
        bool overprints = false;
        bool is_device_cmyk = false;  ///< the current colour, unconverted on a CMYK output
        bool keeps_zero_inks = false;
        bool is_blank = false;  ///< all its colorants are None
        int colorant_count = 0;
    };

    bool CanBlendRows() const;
    void BlendSpan(int x, int y, int length, const RowSource& source) const;
    void BlendFadedSpan(int x, int y, int length, const RowSource& source) const;
    void BlendRow(int x, int y, int length, const RowSource& source) const;
    void BlendOrdinary(int x, int y, uint8_t* source, int cover, int mask) const;
    void BlendKnockout(int x, int y, uint8_t* source, int cover, int mask) const;
    void Composite(uint8_t* pixel, size_t index, const uint8_t* source) const;
    int ShapeAt(int x, int y, int cover, int mask) const;
    int GetPendingAlpha() const { return m_state.alpha_is_in_color ? 255 : m_state.constant_alpha; }

    PixelBuffer m_buffer;
    CompOp m_op = CompOp::e_src_over;
    BlendFunction mp_blend = nullptr;
    State m_state;
    Paint m_paint;
    GroupBuffers m_group;
    SpotPlateSet* mp_plates = nullptr;
    OverlapAnalysis* mp_analysis = nullptr;
};

}  // namespace vnx::PDF
