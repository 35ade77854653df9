/*
 * Paints a transparency group into buffers of its own and lays the result onto the parent surface
 * as one image. DrawGroup settles the kind of group and draws straight onto the parent where that
 * looks alike or room is lacking; otherwise it runs DrawContent and then Composite. If the
 * backdrop was fetched along the way, DrawContent takes it out again, so that Composite hands over
 * the group's own contribution alone.
 */
#include "PDF/Render/PDFAGG/Painters/TransparencyGroup.h"

#include <cstring>

#include "PDF/Render/PDFAGG/Compositor/RowBlending.h"
#include "PDF/Render/PDFAGG/Compositor/SpotPlateSet.h"
#include "PDF/Render/PDFAGG/OutputComposition.h"
#include "PDF/Render/PDFAGG/Painters/ContentPainter.h"
#include "PDF/Render/PDFAGG/Painters/PathPainter.h"

namespace vnx::PDF {
namespace {

struct GroupKind {
    bool isolated = false, knockout = false;
    int components = 0;
};

void BeginGroup(IElementReader& reader) { reader.TransparencyGroupBegin(); }

/// The buffers of a group over the clip box of its parent.
///
/// While all of its content blends normally, a group that is not isolated looks like one that is. So it starts out
/// transparent, and takes its backdrop in only when the content first asks for it.
class TransparencyGroup final : Surface::Backdrop {
public:
    TransparencyGroup(Surface& parent, const GroupKind& kind)
        : m_parent(parent),
          m_box(parent.GetClip().GetPixelBox()),
          m_pixels(m_box, kind.components),
          m_surface(parent.GetContext(), parent.GetHinter(), m_pixels.View(), parent.GetDeviceMatrix()) {
        m_surface.anti_aliasing = parent.anti_aliasing;
        m_surface.stroke_adjust = parent.stroke_adjust;
        m_surface.GetClip().IntersectRect(parent.GetClip().GetRect());

        if (parent.GetPixFmt().GetPlates())
            m_surface.GetPixFmt().SetPlates(&m_plates.emplace(m_pixels.View()));
        // A parent that records shape needs this group's shape as well: Composite passes it on as
        // `element_shape`.
        if (kind.knockout || parent.GetPixFmt().GetGroupBuffers().shape)
            m_shape = PixelStore(m_box, 1);
        if (kind.knockout) {
            m_knockout_result = PixelStore(m_box, kind.components);
            m_alpha = PixelStore(m_box, 1);
        }
        AttachBuffers();

        if (!kind.isolated)
            m_surface.SetPendingBackdrop(this);
        // These kinds take the backdrop before anything is painted, so this has to follow both
        // AttachBuffers and SetPendingBackdrop.
        if (kind.knockout || m_plates)
            m_surface.FetchBackdrop();
        // The destructor takes off the same number, which holds because the knockout result keeps
        // its size after construction.
        parent.GetContext().surface_pixels += CountSparePixels();
    }

    ~TransparencyGroup() { m_parent.GetContext().surface_pixels -= CountSparePixels(); }

    /// Returns the box in which the content has painted.
    PixelBox DrawContent() {
        ContentPainter(m_surface).DrawNested(BeginGroup);
        // The plates go into the result first, so that RemoveBackdrop works on the finished
        // colours.
        if (m_plates)
            m_plates->ApplyToBuffer(GetResult());
        if (m_has_backdrop)
            RemoveBackdrop(m_surface.GetPaintedBox());
        return m_surface.GetPaintedBox();
    }

    void Composite(const GState& state) {
        const PixelBox box = m_surface.GetPaintedBox();
        PixelBuffer result = GetResult();
        // Only the view shrinks to the painted box. The stride stays that of the whole buffer, so
        // the rows still line up.
        result = {result.At(box.x1, box.y1), result.stride, box, result.components};

        // Declared outside the block because `result` goes on viewing its pixels until PaintPixels
        // is done.
        PixelStore converted;
        if (const int components = m_parent.GetPixFmt().GetBuffer().components; components != result.components) {
            converted = PixelStore(box, components);
            ComposeBuffers(converted.View(), result, {.blend = false, .keep_inverted = true});
            result = converted.View();
        }

        PixFmt::State& compositing = m_parent.GetPixFmt().GetState();
        compositing.constant_alpha = ToByte(state.GetFillOpacity());
        compositing.alpha_is_in_color = false;
        compositing.alpha_is_shape = state.GetAISFlag();
        compositing.element_shape = {m_shape.View()};

        m_parent.PaintPixels(result);
    }

private:
    const PixelBuffer& GetResult() const { return m_knockout_result ? m_knockout_result.View() : m_pixels.View(); }

    /// What the further buffers of a knockout group amount to.
    size_t CountSparePixels() const { return 2 * m_knockout_result.View().box.Area(); }

    void AttachBuffers() {
        // The surface gets plain pointers, so this must run again after a buffer is allocated, as
        // Fetch does for `m_alpha`.
        m_surface.GetPixFmt().SetGroupBuffers({m_alpha.Data(), m_shape.Data(), m_knockout_result.View()});
    }

    /// Slides the backdrop under what is painted so far.
    void Fetch() override {
        // The parent may itself be a group whose backdrop is still pending. It must be complete
        // before its pixels are copied below.
        m_parent.FetchBackdrop();
        if (!m_alpha)
            m_alpha = PixelStore(m_box, 1);
        AttachBuffers();
        m_has_backdrop = true;

        const PixelBuffer& pixels = m_pixels.View();
        const PixelBox painted = m_surface.GetPaintedBox();
        const int size = pixels.components;
        std::vector<uint8_t> own(static_cast<size_t>(painted.Width()) * size);
        const RowSource own_row{own.data(), size, nullptr, 255};
        for (int y = m_box.y1; y < m_box.y2; ++y) {
            // This asks about the row only. While nothing is painted the box contains no point,
            // and the backdrop is just copied.
            const bool is_painted = painted.Contains(painted.x1, y);
            if (is_painted)
                std::memcpy(own.data(), pixels.At(painted.x1, y), own.size());
            // Copying whole rows of bytes needs the same number of components on both sides.
            // GetKind ensures that by changing the number for isolated groups only.
            std::memcpy(pixels.At(m_box.x1, y), m_parent.GetPixFmt().GetBuffer().At(m_box.x1, y), pixels.stride);
            if (is_painted) {
                // The group's own alpha is recorded apart, since the pixel's alpha will include
                // the backdrop from here on. RemoveBackdrop needs it to tell the two again.
                AccumulateAlphaRow(m_alpha.View().At(painted.x1, y), size, painted.Width(), own_row);
                SourceOverRow(pixels.At(painted.x1, y), size, painted.Width(), own_row);
            }
        }
        if (m_knockout_result)
            CopyVisiblePixels(pixels, m_knockout_result.Data());
    }

    /// A caller's buffer may hold any colour where it is transparent.
    static void CopyVisiblePixels(const PixelBuffer& from, uint8_t* to) {
        const size_t size = from.components;
        // Both buffers are walked as one unbroken run of pixels, so they must have the same size
        // and no gaps between rows.
        for (size_t at = 0; at < from.box.Area() * size; at += size)
            if (from.first_row[at + size - 1] != 0)
                std::memcpy(to + at, from.first_row + at, size);
    }

    /// Leaves what the group itself contributes, which the parent would otherwise get twice.
    void RemoveBackdrop(const PixelBox& box) const {
        const int channels = GetResult().components - 1;
        for (int y = box.y1; y < box.y2; ++y) {
            uint8_t* pixel = GetResult().At(box.x1, y);
            const uint8_t* backdrop = m_parent.GetPixFmt().GetBuffer().At(box.x1, y);
            const uint8_t* alphas = m_alpha.View().At(box.x1, y);
            for (int x = 0; x < box.Width(); ++x, pixel += channels + 1, backdrop += channels + 1) {
                const int alpha = alphas[x];
                // At alpha 255 nothing of the backdrop shows through, and over a transparent
                // backdrop there is nothing to subtract. Alpha 0 is handled whatever the backdrop,
                // and clears the pixel.
                if (alpha != 255 && (alpha == 0 || backdrop[channels] != 0)) {
                    // Colours are multiplied by alpha, which bounds the result. With alpha 128
                    // over an opaque backdrop of 255, a stored 227 becomes 227 - 127 = 100.
                    for (int i = 0; i < channels; ++i)
                        pixel[i] = std::clamp(pixel[i] - Mul255(backdrop[i], 255 - alpha), 0, alpha);
                    pixel[channels] = alpha;
                }
            }
        }
    }

    Surface& m_parent;
    const PixelBox m_box;
    PixelStore m_pixels, m_alpha, m_shape, m_knockout_result;
    std::optional<SpotPlateSet> m_plates;
    Surface m_surface;
    bool m_has_backdrop = false;
};

GroupKind GetKind(const Surface& parent, const FormXObj& form) {
    GroupKind kind{.components = parent.GetPixFmt().GetBuffer().components};
    if (parent.GetContext().options.blend_modes)
        form.IsTransparencyGroup(&kind.isolated, &kind.knockout);
    // Within RGB a group stays RGB: its RGB colours would not come back from CMYK as they were.
    const bool shows_inks = parent.GetPixFmt().GetPlates() && !parent.GetContext().options.stays_in_rgb;
    // Only an isolated group may differ from its parent here: Fetch and RemoveBackdrop go through
    // the pixels of both in equal steps.
    if (kind.isolated && (kind.components > 4 || (kind.components == 4 && shows_inks)))
        kind.components = form.GetGroupChannelCount(kind.components);
    return kind;
}

/// Whether the content, drawn straight onto the parent, looks the same but for rounding.
bool IsLikePlainForm(const Surface& parent, const GroupKind& kind, const GState& state) {
    const PixFmt& pixels = parent.GetPixFmt();
    // Opacity must act on the group as a whole. Where two opaque shapes overlap in a group at 0.5,
    // half of the backdrop shows through; drawn one by one at 0.5 they would leave a quarter. Soft
    // masks and the soft edges of a clip mask add up in the same way.
    return !kind.isolated && !kind.knockout && IsNormal(state.GetBlendMode()) && state.GetFillOpacity() >= 1 &&
           !state.GetSoftMask() && !parent.GetClip().GetMask() && !pixels.GetGroupBuffers().shape &&
           !pixels.GetPlates() && !pixels.GetAnalysis();
}

}  // namespace

void DrawGroup(ContentPainter& painter, Element& form) {
    Surface& parent = painter.GetSurface();
    if (parent.GetClip().IsEmpty() || parent.GetContext().reader->IsFormEmpty())
        return;

    const GroupKind kind = GetKind(parent, form.GetFormXObj());
    if (IsLikePlainForm(parent, kind, *form.GetGState()))
        return painter.DrawNested(BeginGroup);
    if (!parent.GetContext().HasRoomFor(parent.GetClip().GetPixelBox())) {
        // Each element then takes the group's opacity and blend mode for itself, which looks nearly the same.
        parent.GetContext().Report("Error: A group is nested too deeply to be composited as one");
        return painter.DrawNested([](IElementReader& reader) { reader.FormBegin(); });
    }

    const auto group = std::make_unique<TransparencyGroup>(parent, kind);
    const PixelBox painted = group->DrawContent();
    // PrepareCompositing needs the painted box, which is known only once the content is drawn. If
    // it declines, the group's pixels are dropped.
    if (!painted.IsEmpty() && painter.PrepareCompositing(*form.GetGState(), painted))
        group->Composite(*form.GetGState());
}

}  // namespace vnx::PDF
