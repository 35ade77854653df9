#pragma once

#include <memory>

#include "Common/ColorPt.h"
#include "Common/Export.h"
#include "Common/UString.h"
#include "PDF/Font/Font.h"
#include "PDF/Page.h"

namespace vnx::Common {
class ProgressMonitor;
}

namespace vnx::PDF {

class Image;
class PageSet;
class PDFDoc;

/// Puts a text, a picture or a page onto pages, as a watermark:
///
///     Stamper stamper(Stamper::e_relative_scale, 0.5, 0.5);
///     stamper.SetOpacity(0.3);
///     stamper.StampText(doc, u"DRAFT", PageSet(1, doc.GetPageCount()));
///
/// Sizes and places are those of the page as displayed, its lower left corner being the origin. They count in the
/// page's units, which nearly always are points (`Page::GetUserUnitSize`). One stamper serves any number of documents.
/// Each stamping gets a layer of its own, named "Watermark".
class VNX_API Stamper {
public:
    // Callers store the values of these enumerations: never renumber them.

    /// What `SetSize` takes: shares of the page's width and height; width and height; or a font size, for text only.
    /// The stamp keeps its proportions and fits in; 0 leaves one of the two free.
    enum SizeType { e_relative_scale = 1, e_absolute_size, e_font_size };
    enum HorizontalAlignment { e_horizontal_left = -1, e_horizontal_center, e_horizontal_right };
    enum VerticalAlignment { e_vertical_bottom = -1, e_vertical_center, e_vertical_top };
    /// Of the lines of a text to each other.
    enum TextAlignment { e_align_left = -1, e_align_center, e_align_right };

    explicit Stamper(SizeType size_type, double a, double b = 0);
    ~Stamper();

    /// An empty text gives no stamp, and pages that the document hasn't are passed over.
    void StampText(PDFDoc& dest_doc, const UString& txt, const PageSet& dest_pages,
                   Common::ProgressMonitor* monitor = nullptr) const;
    void StampImage(PDFDoc& dest_doc, const Image& src_img, const PageSet& dest_pages,
                    Common::ProgressMonitor* monitor = nullptr) const;
    /// The page may belong to any document.
    void StampPage(PDFDoc& dest_doc, const Page& src_page, const PageSet& dest_pages,
                   Common::ProgressMonitor* monitor = nullptr) const;

    void SetSize(SizeType size_type, double a, double b = 0);
    /// Copies the font. Without one, text is set in a plain installed font that has its characters.
    void SetFont(const Font& font);
    void SetFontColor(const ColorPt& rgb) { m_font_color = rgb; }
    void SetOpacity(double opacity) { m_opacity = opacity; }
    /// In degrees, clockwise.
    void SetRotation(double rotation);
    /// Under the page's content.
    void SetAsBackground(bool background) { m_as_background = background; }
    /// As stamp annotations, which `HasStamps` and `DeleteStamps` pass over.
    void SetAsAnnotation(bool annotation) { m_as_annotation = annotation; }
    /// Inwards from the edges that `SetAlignment` names; right and up from the centre. With `percentage` these are
    /// shares of the crop box before the page's rotation, 1 being all of it.
    void SetPosition(double horizontal_distance, double vertical_distance, bool percentage = false);
    /// At first both are centred.
    void SetAlignment(HorizontalAlignment horizontal_alignment, VerticalAlignment vertical_alignment);
    void SetTextAlignment(TextAlignment text_alignment);
    void ShowsOnScreen(bool on_screen) { m_shows_on_screen = on_screen; }
    void ShowsOnPrint(bool on_print) { m_shows_on_print = on_print; }

    static bool HasStamps(const PDFDoc& doc, const PageSet& page_set);
    /// The monitor advances by one for each page with content, or with `step_every_page` for each page.
    static void DeleteStamps(PDFDoc& doc, const PageSet& page_set, Common::ProgressMonitor* monitor = nullptr,
                             bool step_every_page = false);

private:
    struct Size {
        double width, height;
    };

    struct Content;
    struct Placement;

    void Stamp(PDFDoc& doc, const Content& content, const PageSet& pages, Common::ProgressMonitor* monitor) const;
    double ChooseFormFontSize(const PDFDoc& doc, const CommonRect& unit_box) const;
    Placement Place(const Content& content, const Page& page) const;
    Common::Matrix2D GetRotation() const;

    SizeType m_size_type = e_relative_scale;
    Size m_size{0, 0};  // the font size is a width
    std::unique_ptr<SDF::SDFDoc> mp_font_doc;
    Font m_font;
    ColorPt m_font_color;
    TextAlignment m_text_alignment = e_align_left;
    double m_opacity = 1;
    double m_rotation = 0;
    HorizontalAlignment m_horizontal_alignment = e_horizontal_center;
    VerticalAlignment m_vertical_alignment = e_vertical_center;
    double m_horizontal_distance = 0, m_vertical_distance = 0;
    bool m_percentage = false;
    bool m_as_background = false, m_as_annotation = false;
    bool m_shows_on_screen = true, m_shows_on_print = true;
};

}  // namespace vnx::PDF
