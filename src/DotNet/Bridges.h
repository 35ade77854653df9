#pragma once

#include "DotNet/Calls.h"
#include "PDF/ElementReader.h"
#include "PDF/PDFDoc.h"
#include "PDF/PDFDraw.h"
#include "PDF/TextExtractor.h"

/// What members of C# do beyond passing a call on.
namespace vnx::DotNet {

/// An iterator of C#'s knows where it ends.
struct PageWalk {
    PDF::PageIterator current, end;

    bool HasNext() const { return !current.equal(end); }
    PDF::Page GetPage() const { return HasNext() ? current.dereference() : PDF::Page(); }
};

/// An invalid page where the document has none of that number.
inline PDF::Page FindPage(const PDF::PDFDoc& doc, int number) {
    return PageWalk{doc.PageFind(number), doc.PageEnd()}.GetPage();
}

struct FieldWalk {
    PDF::FieldIterator current;

    bool HasNext() const { return !current.equal({}); }
    PDF::Field GetField() const { return HasNext() ? current.dereference() : PDF::Field(); }
};

/// A null name is an empty one.
inline std::string_view GetName(const char* name) { return name ? name : std::string_view(); }

/// For fonts with that encoding; "?" stands for what it lacks.
std::string ToWindows1252(const UString& text);

/// Elements of the level that the reader leaves or enters are gone, and so is the last one when there is no next.
inline PDF::Element* NextElement(PDF::ElementReader& reader, const Ref& ref) {
    PDF::Element* element = reader.Next();
    if (!element)
        RenewResults(ref);
    return element;
}
inline bool EndLevel(PDF::ElementReader& reader, const Ref& ref) {
    RenewResults(ref);
    return reader.End();
}

inline bool FindBBox(const PDF::Element& element, double& x1, double& y1, double& x2, double& y2) {
    CommonRect box;
    const bool has_box = element.GetBBox(box);
    if (has_box)
        box.Get(x1, y1, x2, y2);
    return has_box;
}

/// The document keeps the bytes until it is saved again.
inline Data SaveToMemory(PDF::PDFDoc& doc, unsigned flags) {
    const char* bytes = nullptr;
    size_t size = 0;
    doc.Save(bytes, size, flags);
    return {bytes, static_cast<int64_t>(size)};
}

inline std::vector<double> GetCorners(const PDF::TextQuad& quad) {
    std::vector<double> corners;
    for (const Point& corner : quad)
        corners.insert(corners.end(), {corner.x, corner.y});
    return corners;
}

inline int GetRGB(const PDF::TextExtractor::Style& style) {
    uint8_t rgb[3];
    style.GetColor(rgb);
    return rgb[0] << 16 | rgb[1] << 8 | rgb[2];
}

/// The pixels are the tool's, until it draws again.
inline Data DrawPage(PDF::PDFDraw& draw, const PDF::Page& page, bool with_alpha, int& width, int& height, int& stride,
                     double& dpi) {
    const auto bitmap = draw.GetBitmap(page, with_alpha ? PDF::PDFDraw::e_bgra : PDF::PDFDraw::e_bgr);
    width = bitmap.width;
    height = bitmap.height;
    stride = static_cast<int>(bitmap.stride);
    dpi = bitmap.dpi;
    return {bitmap.pixels, static_cast<int64_t>(bitmap.stride) * bitmap.height};
}

}  // namespace vnx::DotNet
