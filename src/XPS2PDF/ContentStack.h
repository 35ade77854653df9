#pragma once

#include <memory>
#include <vector>

#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"

namespace vnx::xps2pdf {

/// The content being written: a page, and inside it the groups and pattern cells under way, each a stream of its own.
///
/// Groups are drawn in whatever state the content around them has. So who draws sets all that matters to it, also where
/// that is the default.
class ContentStack {
public:
    /// How much is open, for `Unwind`.
    struct Place {
        size_t streams = 0;
        size_t saves = 0;
        bool has_text = false;
    };

    explicit ContentStack(SDF::SDFDoc& doc) : m_doc(doc) {}

    SDF::SDFDoc& GetDoc() const { return m_doc; }

    /// Replaces the page's content. `visible` is in its space.
    void BeginPage(const PDF::Page& page, const CommonRect& visible);
    void EndPage();

    /// A new stream. `to_page` leads from its space to that of the page.
    void BeginForm(const Common::Matrix2D& to_page, const CommonRect& visible);
    /// Returns the form with its subtype and /BBox.
    SDF::Obj* EndForm();

    Place GetPlace() const;
    /// Ends what was begun since then. Whole streams are thrown away: those are left over only when the work failed.
    void Unwind(const Place& place);

    // Of the innermost stream

    PDF::ElementBuilder& GetBuilder() { return Top().builder; }
    PDF::GState& GetState() { return *Top().element->GetGState(); }
    void Write(const PDF::Element* element) { Top().writer.WriteElement(element); }
    /// Writes what was set in the state. Any element that is written does that too.
    void WriteState() { Top().writer.WriteGStateChanges(Top().element); }

    void Save();
    void Restore();
    /// Stays in force until `Restore`. Throws when nothing would be left to see.
    void Transform(const Common::Matrix2D& matrix);
    void BeginText(const PDF::Font& font, double size);
    void EndText();
    void ContinueText(double adjustment, std::span<const uint8_t> text_data) {
        Top().writer.ContinueText(adjustment, text_data);
    }
    /// For the next text; the pen goes back to the origin.
    void SetTextMatrix(const Common::Matrix2D& matrix);

    /// From the space of the next element to that of the stream.
    const Common::Matrix2D& GetCTM() { return GetState().GetCTM(); }
    /// From the space of the stream to that of the page.
    const Common::Matrix2D& GetPageMatrix() const { return m_streams.back()->to_page; }
    /// What can show, in the space of the stream.
    const CommonRect& GetVisibleArea() const { return m_streams.back()->visible.back(); }
    /// For a clip, until `Restore`.
    void NarrowVisibleArea(const CommonRect& clip);

private:
    struct Stream {
        PDF::ElementBuilder builder;
        PDF::ElementWriter writer;
        PDF::Element* element = nullptr;  ///< the builder's one and only
        Common::Matrix2D to_page;
        std::vector<CommonRect> visible;  ///< one more than there are saved states
        bool has_text = false;
    };

    Stream& Top() { return *m_streams.back(); }
    void Push(const Common::Matrix2D& to_page, const CommonRect& visible);

    SDF::SDFDoc& m_doc;
    std::vector<std::unique_ptr<Stream>> m_streams;
};

/// Makes a page or form a transparency group, so that its content is painted as one.
void PutTransparencyGroup(SDF::Obj& dict, const char* color_space);

}  // namespace vnx::xps2pdf
