#pragma once

#include "PDF/Annots/Markup.h"

namespace vnx::PDF::Annots {

class AppearanceWriter;

/// A straight line, perhaps with shapes at its ends, leader lines, and its contents as a caption.
/// Without a colour or a length it gets no appearance.
class VNX_API Line : public Markup {
public:
    /// Callers store the values of these enumerations: never renumber them.
    enum EndingStyle : int {
        e_Square,
        e_Circle,
        e_Diamond,
        e_OpenArrow,
        e_ClosedArrow,
        e_Butt,
        e_ROpenArrow,
        e_RClosedArrow,
        e_Slash,
        e_None,
        e_Unknown,
    };
    enum IntentType : int { e_LineArrow, e_LineDimension, e_null };
    enum CapPos : int { e_Inline, e_Top };

    /// Gives a line that lacks its points two at the origin.
    explicit Line(SDF::Obj* dict = nullptr);
    /// In red, from (x1, y1) to (x2, y2).
    static Line Create(SDF::SDFDoc& doc, const Rect& pos);

    /// The setters grow the rectangle over the point. Where /L is too short, the start is (-1, -1) and the end throws.
    Point GetStartPoint() const;
    void SetStartPoint(Point point);
    Point GetEndPoint() const;
    void SetEndPoint(Point point);

    EndingStyle GetStartStyle() const;
    void SetStartStyle(EndingStyle style);
    EndingStyle GetEndStyle() const;
    void SetEndStyle(EndingStyle style);

    /// Leader lines cross the line at its ends: the length reaches to its right, the extension to its left, and the
    /// offset moves them outwards along it.
    double GetLeaderLineLength() const;
    void SetLeaderLineLength(double length);
    double GetLeaderLineExtensionLength() const;
    void SetLeaderLineExtensionLength(double length);
    double GetLeaderLineOffset() const;
    void SetLeaderLineOffset(double offset);

    IntentType GetIntentType() const;
    /// `e_null` changes nothing.
    void SetIntentType(IntentType intent);

    bool GetShowCaption() const;
    void SetShowCaption(bool show);
    CapPos GetCaptionPosition() const;
    void SetCaptionPosition(CapPos position);
    /// How far the caption is moved along the line, and across it.
    double GetTextHOffset() const;
    void SetTextHOffset(double offset);
    double GetTextVOffset() const;
    void SetTextVOffset(double offset);

protected:
    void RefreshAppearanceImpl() override;
    void ChangeRectImpl(const Rect& new_rect) override;

    /// Writes the state in which the line is stroked and its endings are filled.
    void WriteLineState(AppearanceWriter& writer) const;
    /// Draws the last stretch of the line with its ending, and grows the rectangle over them.
    void DrawEnd(AppearanceWriter& writer, Point from, Point to, EndingStyle style);

private:
    double DrawCaption(AppearanceWriter& writer, Point start, Point end);
    void DrawLeaderLines(AppearanceWriter& writer, Point start, Point end);
};

}  // namespace vnx::PDF::Annots
