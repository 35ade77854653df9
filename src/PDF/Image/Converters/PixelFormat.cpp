/*
 * Settles once what an image's samples mean and how its pixels are laid out, then offers the byte
 * steps that the row converters share. Arrange writes colours with full alpha and Hide clears the
 * alpha again, so Hide has to come after Arrange.
 */
#include "PDF/Image/Converters/PixelFormat.h"

#include <algorithm>

#include "Common/Exception.h"
#include "PDF/Color/SpaceQueries.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

namespace {

using Color::DeviceModel;
using enum PixelLayout;

constexpr int e_opaque = -1;

/// Each byte of a pixel is the channel that `order` names there.
template <int channels, int... order>
void Reorder(const uint8_t* colors, size_t count, uint8_t* out) {
    for (; count > 0; --count, colors += channels) {
        // The whole pixel is gathered before any byte is written, so swapping channels in place
        // works when both sizes are equal.
        const uint8_t pixel[] = {(order == e_opaque ? uint8_t{255} : colors[order])...};
        for (const uint8_t byte : pixel)
            *out++ = byte;
    }
}

}  // namespace

// These initializers read one another, so the struct must go on declaring space before components
// and layout before has_alpha.
PixelFormat::PixelFormat(PixelLayout pixel_layout, const ImageSamples& samples, bool clear_masked)
    : space(samples.is_image_mask ? ColorSpace::CreateDeviceGray() : samples.color_space),
      components(space.GetComponentNum()),
      layout(pixel_layout),
      has_alpha(layout == e_rgba || layout == e_bgra || layout == e_cmyka) {
    VNX_CHECK(components > 0 && (samples.is_image_mask || samples.components == components), "Bad cs");
    ReadDecode(samples.decode);
    if (has_alpha || layout == e_device_n)
        ReadColorKey(samples.color_key);
    if (clear_masked)
        hidden_value = 0;

    if (layout == e_device_n) {
        // An Indexed space counts by what it resolves to, since TableConverter copies this many
        // bytes from each palette entry.
        channels = ResolveIndexed(space).GetComponentNum();
        has_alpha = !color_key.empty();
    } else {
        target = layout == e_cmyk || layout == e_cmyka ? DeviceModel::e_cmyk : DeviceModel::e_rgb;
        channels = Channels(*target);
        // Samples that already are device colours need no conversion. The test reads *target, so
        // the reset can only follow it.
        if (has_alpha && !has_decode && IsInTargetSpace())
            target.reset();
        else if (clear_masked && layout == e_cmyka)
            hidden_value = 255;
    }
    // Gray is converted as RGB, so it has three channels but delivers one byte; RGBA has 3 + 1.
    pixel_bytes = layout == e_gray ? 1 : channels + has_alpha;
}

void PixelFormat::ReadDecode(const SDF::Obj* decode) {
    space.InitComponentRanges(decode_low, decode_range);
    has_decode = decode != nullptr;
    for (int i = 0; has_decode && i < components; ++i) {
        decode_low[i] = decode->GetAt(2 * i)->GetNumber();
        // Kept as a difference, which may be negative: [1 0] gives low 1 and range -1.
        decode_range[i] = decode->GetAt(2 * i + 1)->GetNumber() - decode_low[i];
    }
}

void PixelFormat::ReadColorKey(const SDF::Obj* mask) {
    // Anything but an array that is long enough leaves the key empty, and then IsHidden is false
    // for all pixels.
    if (mask && mask->IsArray() && mask->Size() >= 2 * size_t(components))
        for (int i = 0; i < 2 * components; ++i)
            color_key.push_back(mask->GetAt(i)->GetInt());
}

bool PixelFormat::IsInTargetSpace() const {
    const ColorSpace device = space.GetType() == ColorSpace::e_icc ? space.GetAlternateColorSpace() : space;
    return components == channels && device.GetType() == static_cast<ColorSpace::Type>(*target);
}

void PixelFormat::Arrange(const uint8_t* colors, size_t count, uint8_t* out) const {
    switch (layout) {
        case e_gray:
            return Reorder<3, 0>(colors, count, out);
        case e_bgr:
            return Reorder<3, 2, 1, 0>(colors, count, out);
        case e_rgba:
            return Reorder<3, 0, 1, 2, e_opaque>(colors, count, out);
        case e_bgra:
            return Reorder<3, 2, 1, 0, e_opaque>(colors, count, out);
        default:
            break;
    }
    if (has_alpha) {
        for (; count > 0; --count, colors += channels) {
            out = std::copy_n(colors, channels, out);
            *out++ = 255;
        }
    } else if (colors != out) {
        std::copy_n(colors, count * channels, out);
    }
}

void PixelFormat::Hide(uint8_t* pixel) const {
    if (hidden_value)
        std::fill_n(pixel, channels, *hidden_value);
    // The alpha byte follows the colour, so this needs a layout with alpha; in another it would
    // hit the next pixel.
    pixel[channels] = 0;
}

}  // namespace vnx::PDF
