#pragma once

namespace vnx::Filters {

class Filter;

/// What JPEG or JPEG 2000 data says of its own picture. Only the header is read; an unreadable one throws.
struct CodedGeometry {
    /// `fallback_height`, if above 0, takes the place of an impossible one.
    static CodedGeometry OfJPEG(Filter& data, int fallback_height);
    static CodedGeometry OfJPX(Filter& data);

    int width = 0;
    int height = 0;
    int colors = 0;         ///< The components without alpha.
    bool has_inks = false;  ///< JPEG 2000 data say that they are CMYK, and bring no profile.
};

}  // namespace vnx::Filters
