#pragma once

#include <wx/colour.h>
#include <wx/string.h>

#include <vector>

#include "PDF/Annot.h"

namespace vnx::PDF {

/// What the property dialogs show of an annotation, each its part.
struct AnnotDialogData {
    bool operator==(const AnnotDialogData&) const = default;

    // Colours that the annotation doesn't have aren't valid.

    wxColour m_color;
    wxColour m_interior_color;  ///< Of free text, the colour of its lines.
    wxColour m_text_color;
    bool m_transparent = false;  ///< Free text without `m_color`.
    int m_opacity = 100;         ///< In percent.

    /// The icon, the kind of a text markup from `e_Highlight` on, or the end of a line.
    int m_style = 0;
    int m_start_style = 0;  ///< Of a line.
    int m_font_size = 0;    ///< In `font_size_labels`.
    int m_border_width = 0;
    int m_dash_style = 0;      ///< In `dash_labels`.
    int m_line_style = 0;      ///< Of a link: an `Annot::BorderStyle::Style`.
    int m_highlight_mode = 0;  ///< Of a link: an `Annots::Widget::HighlightingMode`.

    wxString m_subject, m_author;
    wxString m_modified, m_created;  ///< Whole sentences.
};

inline constexpr const char* font_size_labels[] = {"Default", "Auto", "8",  "9",  "10", "11", "12", "14", "16",
                                                   "18",      "20",   "22", "24", "26", "28", "36", "48", "72"};
/// "Custom" leaves the dashes as they are.
inline constexpr const char* dash_labels[] = {"Solid",      "Dotted",    "Dashed", "Dash-dot",
                                              "Long-short", "Long dash", "Custom"};

/// None for a solid line.
const std::vector<double>& GetDashes(int dash_style);

/// Changes nothing in the annotation.
AnnotDialogData LoadAnnotDialogData(const Annot& annot);
/// Writes what differs from `loaded`, and the time of the change.
void StoreAnnotDialogData(const Annot& annot, const AnnotDialogData& data, const AnnotDialogData& loaded);

}  // namespace vnx::PDF
