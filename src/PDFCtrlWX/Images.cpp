#include "PDFCtrlWX/Images.h"

#include <wx/mstream.h>

#include <algorithm>
#include <string_view>

#include "Common/Exception.h"

namespace vnx::PDF {

namespace {

const struct NamedImage {
    std::string_view name;
    int hot_x, hot_y;
    std::string_view file;
} images[] = {
#include "ViewerImages.inc"
};

const NamedImage& FindImage(const char* name) {
    const auto* const found = std::ranges::find(images, std::string_view(name), &NamedImage::name);
    VNX_CHECK(found != std::end(images), "The viewer has no such image");
    return *found;
}

wxImage ReadImage(const NamedImage& image) {
    wxMemoryInputStream file(image.file.data(), image.file.size());
    return wxImage(file, wxBITMAP_TYPE_PNG);
}

}  // namespace

wxBitmap GetViewerImage(const char* name) { return wxBitmap(ReadImage(FindImage(name))); }

wxCursor GetViewerCursor(const char* name) {
    const NamedImage& found = FindImage(name);
    wxImage image = ReadImage(found);
    image.SetOption(wxIMAGE_OPTION_CUR_HOTSPOT_X, found.hot_x);
    image.SetOption(wxIMAGE_OPTION_CUR_HOTSPOT_Y, found.hot_y);
    return wxCursor(image);
}

}  // namespace vnx::PDF
