#pragma once

#include <wx/bitmap.h>
#include <wx/cursor.h>

namespace vnx::PDF {

// The viewer's own images, such as "icon_zoom_in". resources/viewer/make_images.py draws them. Both throw where there
// is none of that name.

wxBitmap GetViewerImage(const char* name);
/// With the hot spot that belongs to the image.
wxCursor GetViewerCursor(const char* name);

}  // namespace vnx::PDF
