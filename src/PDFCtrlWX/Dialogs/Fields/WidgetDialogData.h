#pragma once

#include <wx/colour.h>
#include <wx/dynarray.h>
#include <wx/font.h>
#include <wx/string.h>

namespace vnx::PDF {

class Annot;

/// What the dialogs let a user change about a form field and one of its widgets. Numbers are positions in their lists.
struct WidgetDialogData {
    wxString m_name;  ///< The last part of the full one.
    wxString m_tooltip;
    int m_visibility = 0;   ///< Visible, hidden, not printed, printed only.
    int m_orientation = 0;  ///< In quarter turns.
    wxColour m_border_color, m_fill_color;
    int m_line_thickness = 0;
    int m_line_style = 0;  ///< Annot::BorderStyle::Style
    wxFont m_font;         ///< To look at only.

    // ---- Push buttons

    int m_icon_caption_relation = 0;  ///< Annots::Widget::IconCaptionRelation
    int m_highlighting_mode = 0;      ///< Annots::Widget::HighlightingMode
    wxString m_caption;

    // ---- Check boxes and radio buttons

    int m_check_style = 0;
    wxString m_export_value;  ///< The name of the state for on.
    bool m_checked_by_default = false;
    bool m_radios_in_unison = false;

    // ---- Text fields

    int m_justification = 0;
    wxString m_default_value;
    bool m_multiline = false, m_scroll_long_text = false, m_rich_text = false, m_password = false;
    bool m_file_select = false;
    bool m_check_spelling = false;  ///< Also of combo boxes.
    bool m_limit_length = false;
    wxString m_max_length;
    bool m_comb = false;
    wxString m_comb_length;

    // ---- List boxes and combo boxes

    bool m_sort_items = false, m_multiple_selection = false, m_commit_immediately = false;
    wxArrayInt m_selected_items;
    bool m_allow_custom_text = false;
    bool m_no_selection_script = true, m_has_selection_script = false;
    wxString m_selection_script;

    // ---- Scripts of text fields and combo boxes

    enum FormatCategory : int { e_none, e_number, e_percentage, e_date, e_time, e_special, e_custom };
    int m_format_category = e_none;
    int m_number_decimals = 2, m_number_separator = 0, m_currency = 0;
    bool m_is_currency_in_front = false;
    bool m_negative_parentheses = false, m_negative_red = false;
    int m_percent_decimals = 2, m_percent_separator = 0;
    int m_date_format = 0, m_time_format = 0, m_special_format = 0;
    wxString m_own_date, m_own_time, m_own_mask;  ///< Where the last of the list is chosen.
    wxString m_custom_format_script, m_custom_keystroke_script;

    // Of each group the first that is true counts.
    bool m_not_validated = true, m_validate_range = false;
    wxString m_range_from, m_range_to;
    bool m_custom_validation = false;
    wxString m_validation_script;

    bool m_not_calculated = true, m_simple_calculation = false;
    int m_calculation_operation = 0;
    wxString m_calculation_fields;  ///< Full names, joined by ", ".
    bool m_simplified_notation = false;
    wxString m_notation;
    bool m_custom_calculation = false;
    wxString m_calculation_script;
};

/// False, with the record as it was, for a widget without a field.
bool LoadWidgetDialogData(const Annot& widget, WidgetDialogData& data);

/// Writes what the user has changed since it was loaded, and nothing else. Returns whether that was anything. The name
/// comes first, so that one which isn't possible throws before anything has changed.
bool StoreWidgetDialogData(const Annot& widget, const WidgetDialogData& edited, const WidgetDialogData& loaded);

/// Draws the widget anew if the user has changed what shows. Call it after storing.
void RefreshWidgetLook(Annot& widget, const WidgetDialogData& edited, const WidgetDialogData& loaded);

}  // namespace vnx::PDF
