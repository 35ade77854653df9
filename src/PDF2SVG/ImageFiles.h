#pragma once

#include <map>
#include <string>
#include <vector>

#include "PDF/Image/ImageBase.h"
#include "PDF2SVG/ShadingMarkup.h"
#include "PDF2SVG/SvgOptions.h"

namespace vnx::pdf2svg {

/// The pictures and masks that the pages of a conversion show, each in a file of its own or within the pages.
class ImageFiles {
public:
    /// One image can serve as each.
    enum Kind {
        e_picture,
        e_stencil,    ///< transparent where it doesn't paint
        e_soft_mask,  ///< as light as it is opaque
    };

    /// Whether a picture's file is as transparent as the picture. All other masks are images of their own.
    static bool HoldsMask(const PDF::ImageBase& image);

    /// The files are named "`base_name`_img1.png" and so on.
    ImageFiles(const PDF::SVGOutputOptions& options, std::string folder, std::string base_name)
        : m_options(options), m_folder(std::move(folder)), m_base_name(std::move(base_name)) {}

    /// What an `xlink:href` holds. `color` is that of a stencil's paint. An image that can't be read becomes a pixel
    /// without effect, and is noted.
    std::string GetAddress(const PDF::ImageBase& image, Kind kind, const Rgb& color = {255, 255, 255});

private:
    const PDF::SVGOutputOptions& m_options;
    const std::string m_folder, m_base_name;
    std::map<std::tuple<const SDF::Obj*, Kind, Rgb>, std::string> m_addresses;
};

/// "data:image/png;base64,..."
std::string MakeDataAddress(std::string_view type, std::span<const uint8_t> content);

}  // namespace vnx::pdf2svg
