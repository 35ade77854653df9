#pragma once

#include <memory>
#include <span>

#include "PDF/Content/GStateStack.h"
#include "PDF/Content/Operation.h"
#include "PDF/Element.h"

namespace vnx::PDF {

/// The element that is filled again and again: by a reader for each level of content, and by the element factory.
/// Each round is `BeginElement`, then any changes of state and path, then one call that makes the element ready.
class VNX_API ElementBuilderImpl final : public Element {
public:
    ElementBuilderImpl();
    ElementBuilderImpl(const ElementBuilderImpl&) = delete;

    /// Starts new content with a copy of the state, or with the default one.
    void Reset(const GStateImpl* state = nullptr, const Common::Matrix2D* ctm = nullptr);
    /// May itself make the element ready: with the next string of a text array, or the one a new line owes.
    void BeginElement();
    bool ElementReady() const { return m_is_ready; }

    GStateImpl& State() const { return *static_cast<GStateImpl*>(mp_state); }
    /// A save too many is ignored, and so is its restore.
    void PushState();
    /// Makes no element when no state was pushed.
    void PopState();
    /// Until the next `Reset`, the states that enclosing content has saved count against the limit too.
    void ShareStateLimit(const ElementBuilderImpl& enclosing);
    void DropSavedStates();

    void SetOCVisible(bool visible) { m_is_visible = visible; }
    void SetStructOwner(SDF::Obj* page_or_stream) { mp_struct_owner = page_or_stream; }

    // Colours. Device spaces give way to the default spaces, when there are any.

    const std::shared_ptr<DefaultColorSpaces>& GetDefaultColorSpaces() const { return mp_default_spaces; }
    /// Applies them to the current state too.
    void SetDefaultColorSpaces(std::shared_ptr<DefaultColorSpaces> spaces);
    /// `source` is the definition of a space that no document owns.
    void SetColorSpace(GState::Side side, const ColorSpace& space, std::shared_ptr<SDF::Obj> source = nullptr);
    /// Gray, RGB or CMYK by the number of components, which are clamped.
    void SetDeviceColor(GState::Side side, std::span<const double> components);
    /// In the current space. Missing components are 0.
    void SetColor(GState::Side side, std::span<const double> components);
    void SetPattern(GState::Side side, PatternColor pattern, std::span<const double> components);

    // Paths. A segment that comes first starts from the current point of the path before.

    void MoveTo(double x, double y);
    void LineTo(double x, double y);
    void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3);
    void Rect(double x, double y, double width, double height);
    void ClosePath();
    Point GetCurrentPoint() const { return m_current_point; }
    /// Makes the path ready, with the flags as they are.
    void EndPath() { Complete(e_path); }

    // Text. Without a font in the state, nothing is shown.

    void BeginText();
    void EndText();
    /// Unlike `SetTextMatrix`, takes the pen and the line back to the origin.
    void SetTextObjectMatrix(const Common::Matrix2D& matrix);
    void MoveTextLine(double tx, double ty);
    void NextTextLine() {
        MoveTextLine(0, -State().GetLeading());
        m_is_next_line = true;
    }
    /// Copies the text.
    void SetOwnedText(std::span<const uint8_t> text);
    /// These three borrow what they show until the last element made of it is done with.
    void SetTextElement(std::span<const uint8_t> text);
    void SetTextArray(std::span<const TextArrayItem> items);
    void NextLineShowText(std::span<const uint8_t> text);

    /// The width that a Type 3 glyph procedure declared with "d0" or "d1".
    Point GetGlyphWidth() const { return m_glyph_width; }
    void SetGlyphWidth(Point width) { m_glyph_width = width; }

    // Images, forms, shadings and marked content

    /// Makes no element of what is neither image nor form.
    void BindXObject(SDF::Obj* xobject) { m_is_ready = Element::BindXObject(xobject); }
    void SetXObject(SDF::Obj* xobject) override;
    void SetShading(SDF::Obj* shading);
    void SetInlineImage(std::shared_ptr<const InlineImage> image);

    /// `properties` is a dictionary of the document, or the one that `owner` keeps alive.
    void BeginMarkedContent(std::shared_ptr<SDF::Obj> tag, SDF::Obj* properties = nullptr,
                            std::shared_ptr<SDF::Obj> owner = nullptr);
    void MarkedContentPoint(std::shared_ptr<SDF::Obj> tag, SDF::Obj* properties = nullptr,
                            std::shared_ptr<SDF::Obj> owner = nullptr);
    void EndMarkedContent();

private:
    void Complete(Type type) {
        m_type = type;
        m_is_ready = true;
    }
    void EnsurePathStarted();
    void ShowText(std::span<const uint8_t> text);
    void ShowNextArrayItem();
    void ClearMarkedContent();
    ColorSpace MapToDefaultColorSpace(const ColorSpace& space) const;

    GStateStack m_states;
    size_t m_max_states = 0;
    size_t m_refused_pushes = 0;
    bool m_is_ready = false;

    Point m_current_point{0, 0};
    Point m_subpath_start{0, 0};

    Point m_line_offset{0, 0};                    // all line moves since the text matrix was set
    std::span<const TextArrayItem> m_text_items;  // what is still to be shown
    TextArrayItem m_line_text;                    // the only item, after ' and "
    Point m_glyph_width{0, 0};
};

}  // namespace vnx::PDF
