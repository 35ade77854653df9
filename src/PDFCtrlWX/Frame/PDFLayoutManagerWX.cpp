#include "PDFCtrlWX/Frame/PDFLayoutManagerWX.h"

#include <wx/statusbr.h>

namespace vnx::PDF {

PDFLayoutManagerWX::PDFLayoutManagerWX(wxWindow* parent)
    : wxPanel(parent, e_window_id, wxDefaultPosition, wxDefaultSize, wxTAB_TRAVERSAL | wxNO_BORDER),
      mp_status_bar(new wxStatusBar(this)) {
    mp_status_bar->Hide();
}

void PDFLayoutManagerWX::SetStatusText(const wxString& text) { mp_status_bar->SetStatusText(text); }

void PDFLayoutManagerWX::Execute(int /*command*/, bool /*is_checked*/) {}
void PDFLayoutManagerWX::ShowNavPane(bool /*show*/) {}
bool PDFLayoutManagerWX::IsNavPaneShown() const { return false; }
bool PDFLayoutManagerWX::IsNavToolbarShown() const { return false; }
void PDFLayoutManagerWX::UpdateUI() {}
void PDFLayoutManagerWX::UpdatePageDisplay() {}
void PDFLayoutManagerWX::UpdateZoomDisplay() {}
void PDFLayoutManagerWX::RefreshBookmarks() {}
void PDFLayoutManagerWX::InvalidateThumbnail(int /*page_num*/) {}

PDFLayoutManagerWX* FindLayoutManager(const wxWindow& window) {
    for (wxWindow* parent = window.GetParent(); parent; parent = parent->GetParent())
        if (auto* const frame = dynamic_cast<PDFLayoutManagerWX*>(parent))
            return frame;
    return nullptr;
}

void SetFrameStatusText(const wxWindow& window, const wxString& text) {
    if (PDFLayoutManagerWX* const frame = FindLayoutManager(window))
        frame->SetStatusText(text);
}

}  // namespace vnx::PDF
