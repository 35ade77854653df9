#pragma once

#include <wx/panel.h>
#include <wx/splitter.h>

#include <vector>

class wxBitmapButton;
class wxStaticText;

namespace vnx::PDF {

class Panel;
class PDFViewWX;

/// Between the pane with a panel, on the left, and the view.
class SplitterWX : public wxSplitterWindow {
public:
    static constexpr int e_window_id = 6000;

    explicit SplitterWX(wxWindow* parent);

    void Split(wxWindow& pane, PDFViewWX& view);
    /// Where the user wants the sash, also while there is none. 0: anywhere.
    int GetPosition() const { return m_position; }
    /// Ignores one that leaves no room for the pane.
    void SetPosition(int position);

    void SizeWindows() override;

private:
    /// Leaves room for the view, and closes a pane that has none.
    void FitSash(wxSize size);

    int m_position = 0;
};

/// Holds the open panel, under a title with a button that closes the pane.
class NavPaneViewWX : public wxPanel {
public:
    static constexpr int e_window_id = 6007;

    explicit NavPaneViewWX(wxWindow* parent);

    /// The panel's window moves into the pane, and is shown and hidden with it. Null: the pane is empty.
    void SetContent(const wxString& title, Panel* panel);
    Panel* GetContent() const { return mp_content; }

private:
    void LayOut();

    Panel* mp_content = nullptr;
    wxStaticText* mp_title;
    wxBitmapButton* mp_close_button;
};

/// The buttons at the left edge, one for each panel. They and the menu send `FrameCommand`s to the parent.
class NavPaneToolbarWX : public wxPanel {
public:
    static constexpr int e_window_id = 6008;

    explicit NavPaneToolbarWX(wxWindow* parent);

    /// `command`: `e_cmd_thumbnails`, `e_cmd_bookmarks` or `e_cmd_layers`.
    void SetToolPressed(int command, bool is_pressed);

private:
    struct Tool {
        int command;
        int top;
        bool is_pressed;
    };

    void Paint();
    void ShowMenu();

    std::vector<Tool> m_tools;
};

}  // namespace vnx::PDF
