#pragma once

#include <wx/string.h>

#include <string>
#include <vector>

#include "Common/UString.h"
#include "PDFCtrlWX/Dialogs/Actions/ActionList.h"

namespace vnx::PDF {

class PDFDoc;

/// What the editors show of an action, each its part.
struct ActionDialogData {
    bool operator==(const ActionDialogData&) const = default;

    // Go to a page, or to a place that the document names.
    bool m_use_page = true, m_use_name = false;
    wxString m_page = "1";
    int m_zoom = 0;  ///< In `zoom_labels`.
    wxString m_dest_name;
    std::string m_dest_key;  ///< The bytes of that name.

    wxString m_path;    ///< Of the file to open, or the form data to import.
    wxString m_script;  ///< JavaScript.
    wxString m_url;     ///< Of a web link, or where a form is sent.

    std::vector<int> m_field_indices;  ///< In `ListFieldNames`: the fields to hide, to reset or to send.

    // How a form is sent.
    bool m_format_fdf = true, m_format_html = false, m_format_xfdf = false, m_format_pdf = false;
    bool m_fdf_field_data = false, m_fdf_comments = false, m_fdf_incremental = false;
    bool m_xfdf_field_data = false, m_xfdf_comments = false;
    bool m_all_fields = true, m_only_these = false;
    bool m_include_empty = false, m_canonical_dates = false;
};

/// The fully qualified names, each once.
std::vector<UString> ListFieldNames(const PDFDoc& doc);

/// A place that a document names. There are two lists of them; the older one has names for keys, not strings.
struct NamedDest {
    std::string key;
    wxString text;
};
std::vector<NamedDest> ListNamedDests(const PDFDoc& doc);

ActionDialogData LoadActionData(const PDFDoc& doc, ActionKind kind, const SDF::Obj& action);
/// Writes what differs from `loaded`.
void StoreActionData(PDFDoc& doc, ActionKind kind, SDF::Obj& action, const ActionDialogData& data,
                     const ActionDialogData& loaded);
/// It is attached to nothing yet.
Action CreateAction(PDFDoc& doc, ActionKind kind, const ActionDialogData& data);

}  // namespace vnx::PDF
