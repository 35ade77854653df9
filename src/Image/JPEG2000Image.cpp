#include "Image/JPEG2000Image.h"

#include "Common/Exception.h"
#include "Filters/FilterReader.h"
#include "Filters/JP2Header.h"
#include "Filters/JPXFrame.h"

namespace vnx::Img {
namespace {

using Filters::JP2Header;

/// By the file's own colour space, or else by the number of channels.
ColorModel ModelOf(const JP2Header& header) {
    const int colors = header.channels - header.alpha_channels;
    switch (header.color_space) {
        case JP2Header::e_gray:
            return e_gray;
        case JP2Header::e_srgb:
        case JP2Header::e_sycc:
        case JP2Header::e_lab:
            return colors >= 3 ? e_rgb : e_gray;
        default:
            return colors == 1 ? e_gray : colors == 3 ? e_rgb : colors == 4 ? e_cmyk : e_none;
    }
}

}  // namespace

JPEG2000Image::JPEG2000Image(Filters::Filter& file) : Image(e_jpeg2000) {
    m_file_data = Filters::ReadAll(file);
    if (!JP2Header::HasSignature(m_file_data))
        m_file_data = Filters::WrapCodestream(m_file_data);
    const std::optional<JP2Header> header = JP2Header::Read(m_file_data);
    VNX_CHECK(header && header->channels > 0 && header->height > 0 && (header->width | header->height) <= INT32_MAX,
              "JPEG2000: failed to get image parameters");
    m_width = header->width;
    m_height = header->height;
    m_bpc = static_cast<uint16_t>(header->bits_per_component);
    m_comps = static_cast<uint16_t>(header->channels);
    m_color = ModelOf(*header);
    // Some programs write opacities without saying so: a channel that the colour space doesn't know.
    m_has_alpha =
        header->alpha_channels > 0 || (m_color == e_gray && m_comps == 2) || (m_color == e_rgb && m_comps == 4);
}

}  // namespace vnx::Img
