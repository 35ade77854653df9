#pragma once

#include <wx/menu.h>
#include <wx/panel.h>
#include <wx/toolbar.h>

#include <memory>
#include <optional>
#include <vector>

namespace vnx::PDF {

// The menus and the toolbar of a viewer. They send `FrameCommand`s to the frame, and ask it by wxEVT_UPDATE_UI which of
// them are checked and enabled.

/// The menu for a point of the page without an annotation. Others put their own items before it.
void AppendViewMenu(wxMenu& menu);

/// A row of buttons that open menus: the toolkit's own menu bar needs a window of the desktop's.
class MenuBar : public wxPanel {
public:
    explicit MenuBar(wxWindow* parent);

private:
    std::vector<std::unique_ptr<wxMenu>> m_menus;
};

class Toolbar : public wxToolBar {
public:
    static constexpr int e_window_id = 6009, e_page_field_id = 6001, e_zoom_field_id = 6002;

    explicit Toolbar(wxWindow* parent);

    // Nothing happens while the user types in them.
    void ShowPage(int page_num);
    void ShowZoom(double zoom);
    // What the user has typed, if that is a number.
    std::optional<int> GetTypedPage() const;
    std::optional<double> GetTypedZoom() const;
    void EditZoom();

private:
    wxTextCtrl* AddField(int id, const char* text, int width);
    /// Keeps the digits of what is typed, and `suffix` behind them.
    void FilterDigits(wxTextCtrl& field, const wxString& suffix);

    wxTextCtrl *mp_page_field, *mp_zoom_field;
    int m_width = 0;  ///< When its tools were laid out last.
};

}  // namespace vnx::PDF
