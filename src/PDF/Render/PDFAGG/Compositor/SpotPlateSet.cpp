/*
 * Blends spot inks on plates of their own beside the pixels of a buffer, then folds them into
 * visible colour. For each paint `SetupSpotPlates` maps its colorants to plates and channels, and
 * `BlendColorants` uses that map at every pixel. Blending works on whiteness, the premultiplied
 * complement of ink, so that white behaves like an ordinary colour. Plates have no alpha and share
 * that of the pixel, which therefore must still be the old one while they are blended.
 */
#include "PDF/Render/PDFAGG/Compositor/SpotPlateSet.h"

#include "Common/Limits.h"
#include "PDF/Color/ColorSpaceImpl.h"
#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"

namespace vnx::PDF {
namespace {

/// The modes that don't keep white, or need a whole colour, are Normal for a single ink.
bool SpotUsesSrcOver(CompOp op) { return op == CompOp::e_src_over || op >= CompOp::e_difference; }

/// Blends the premultiplied whiteness of one ink.
int BlendInk(CompOp op, int below, int below_alpha, int source, int alpha) {
    if (below_alpha == 0)
        return source;
    uint8_t pixel[2] = {static_cast<uint8_t>(below), static_cast<uint8_t>(below_alpha)};
    const uint8_t paint[2] = {static_cast<uint8_t>(source), static_cast<uint8_t>(alpha)};
    // The ink is blended as a gray pixel of two bytes, one channel and alpha.
    FindBlendFunction(SpotUsesSrcOver(op) ? CompOp::e_src_over : op, 1)(pixel, paint, 1);
    // Premultiplied whiteness can't exceed the alpha of the result.
    return std::min<int>(pixel[0], UnionAlpha(alpha, below_alpha));
}

/// The same for an ink that the paint doesn't name. Overprinted, it only gains white where the page was transparent.
int BlendNoInk(const SpotPlateSet::Site& site, int below, int below_alpha, int alpha) {
    // With opaque paint over an opaque pixel of whiteness 100, this keeps 100. Without overprint
    // the paint counts as pure white, whiteness equal to alpha, and removes the ink.
    if (below_alpha != 0 && site.overprints && SpotUsesSrcOver(site.op))
        return std::min(below + Mul255(alpha, 255 - below_alpha), UnionAlpha(alpha, below_alpha));
    return BlendInk(site.op, below, below_alpha, alpha, alpha);
}

// Tint 0 means that no ink was painted, which is white at whatever alpha the pixel has.
int WhitenessOf(int tint, int alpha) { return tint == 0 ? alpha : 255 - tint; }

void BlendWhiteOnPlate(const SpotPlate& plate, const SpotPlateSet::Site& site, int below_alpha, int alpha) {
    // An untouched plate needs no write, since 0 goes on reading as white when the pixel's alpha
    // grows.
    if (uint8_t& tint = plate.TintAt(site.index); tint != 0)
        tint = 255 - BlendNoInk(site, 255 - tint, below_alpha, alpha);
}

}  // namespace

int SpotPlateSet::FindPlate(const std::string& name) const {
    const auto plate = std::ranges::find(m_plates, name, &SpotPlate::GetName);
    return plate == m_plates.end() ? -1 : static_cast<int>(plate - m_plates.begin());
}

bool SpotPlateSet::CanHold(const ColorSpace& space) const {
    // Process colorants need the channels of a CMYK buffer to land on.
    const int* process = space.GetImpl()->GetProcessColorantIndices();
    if (process && !IsCmyk())
        return false;

    const std::span<const std::string> names = space.GetImpl()->GetColorantNames();
    size_t plate_count = m_plates.size();
    // Counts just the plates that would be new: not process colorants, not "None", not already
    // there.
    for (size_t i = 0; i < names.size(); ++i)
        plate_count += (!process || process[i] < 0) && names[i] != "None" && FindPlate(names[i]) < 0;
    return plate_count <= Common::Limits::e_max_spot_plates;
}

void SpotPlateSet::SetupSpotPlates(const ColorSpace& space) {
    const int* process = space.GetImpl()->GetProcessColorantIndices();
    const std::span<const std::string> names = space.GetImpl()->GetColorantNames();
    // "None" gets no plate but still has its place in the source, so it counts; the alpha follows
    // at this index.
    m_colorant_count = static_cast<int>(names.size());
    m_channel_colorants.fill(-1);
    m_plate_colorants.assign(m_plates.size(), -1);

    for (int i = 0; i < m_colorant_count; ++i) {
        if (process && process[i] >= 0) {
            m_channel_colorants[process[i]] = i;
        } else if (const int plate = FindPlate(names[i]); plate >= 0) {
            m_plate_colorants[plate] = i;
        } else if (names[i] != "None") {
            // A plate can join after other paints: its zeros read as white under everything
            // painted so far. The two vectors must grow together, as they share their index.
            m_plates.emplace_back(space, i, m_buffer.box);
            m_plate_colorants.push_back(i);
        }
    }
}

void SpotPlateSet::BlendColorants(const Site& site, const uint8_t* source) const {
    // A reference into the pixel: it is updated last, because the plates and the process channels
    // all need the alpha from before the paint.
    uint8_t& below_alpha = site.pixel[m_buffer.components - 1];
    const int alpha = source[m_colorant_count];

    for (size_t i = 0; i < m_plates.size(); ++i) {
        if (const int colorant = m_plate_colorants[i]; colorant >= 0) {
            uint8_t& tint = m_plates[i].TintAt(site.index);
            tint = 255 - BlendInk(site.op, WhitenessOf(tint, below_alpha), below_alpha, source[colorant], alpha);
        } else {
            BlendWhiteOnPlate(m_plates[i], site, below_alpha, alpha);
        }
    }
    BlendProcessChannels(site, source);
    below_alpha = UnionAlpha(alpha, below_alpha);
}

void SpotPlateSet::BlendProcessChannels(const Site& site, const uint8_t* source) const {
    const int channels = m_buffer.components - 1;
    const int below_alpha = site.pixel[channels], alpha = source[m_colorant_count];
    for (int i = 0; i < channels; ++i) {
        const int colorant = m_channel_colorants[i];
        // Channels the paint doesn't name are treated like unnamed plates: kept under overprint,
        // otherwise painted white.
        site.pixel[i] = colorant >= 0 ? BlendInk(site.op, site.pixel[i], below_alpha, source[colorant], alpha)
                                      : BlendNoInk(site, site.pixel[i], below_alpha, alpha);
    }
}

void SpotPlateSet::BlendWhite(const Site& site, int alpha) const {
    for (const SpotPlate& plate : m_plates)
        BlendWhiteOnPlate(plate, site, site.pixel[m_buffer.components - 1], alpha);
}

// Plates made later have no tint table yet, so this must come after the last `SetupSpotPlates`.
void SpotPlateSet::SetMode(int channels) {
    m_mode = channels;
    for (SpotPlate& plate : m_plates)
        plate.InitTintTable(channels);
}

bool SpotPlateSet::CompositePixel(size_t index, int alpha, SpotPlate::Appearance& out) const {
    // Start values that change nothing: factors of 255 for RGB, no ink for CMYK.
    out.fill(m_mode == 3 ? 255 : 0);
    bool has_ink = false;
    for (const SpotPlate& plate : m_plates) {
        const int whiteness = WhitenessOf(plate.TintAt(index), alpha);
        // Also catches alpha 0, which would otherwise be a divisor below.
        if (whiteness >= alpha)
            continue;
        has_ink = true;
        // Undoes the premultiplication: whiteness 28 at alpha 128 is 55 at full alpha, so the tint
        // is 200.
        const SpotPlate::Appearance& color = plate.TintColor(255 - whiteness * 255 / alpha);
        for (int i = 0; i < m_mode; ++i)
            out[i] = m_mode == 3 ? Mul255(out[i], color[i]) : std::min(255, out[i] + color[i]);
    }
    return has_ink;
}

void SpotPlateSet::ApplyToPixel(uint8_t* pixel, const SpotPlate::Appearance& shown) const {
    // `shown` runs red, green, blue but the pixel blue, green, red, hence 2 - i. CMYK channels
    // hold 255 minus the ink, premultiplied, so the ink is scaled by alpha and subtracted.
    for (int i = 0; i < m_mode; ++i)
        pixel[i] = m_mode == 3 ? Mul255(pixel[i], shown[2 - i]) : std::max(0, pixel[i] - Mul255(shown[i], pixel[4]));
}

void SpotPlateSet::ApplyToBuffer(const PixelBuffer& target) {
    if (IsEmpty())
        return;
    // The channel count doubles as the index of alpha, which the loop below relies on.
    SetMode(target.components - 1);

    // `target` must cover this box, and the painter's `Site::index` must have counted pixels in
    // the same order. The plates aren't cleared, so a second call would add their ink again.
    const PixelBox& box = m_buffer.box;
    for (int y = box.y1; y < box.y2; ++y) {
        for (int x = box.x1; x < box.x2; ++x) {
            uint8_t* pixel = target.At(x, y);
            if (SpotPlate::Appearance shown; CompositePixel(box.IndexOf(x, y), pixel[m_mode], shown))
                ApplyToPixel(pixel, shown);
        }
    }
}

}  // namespace vnx::PDF
