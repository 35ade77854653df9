#include "PDFCtrlWX/Dialogs/ProgressDialog.h"

#include <gtk/gtk.h>

#include "Common/Exception.h"
#include "PDFCtrlWX/Dialogs/DialogView.h"

namespace vnx::PDF {

namespace {

constexpr auto e_interval = std::chrono::milliseconds(50);

}  // namespace

ProgressDialog::ProgressDialog(DialogView& view, const char* title, const char* message, int maximum)
    : m_view(view),
      m_dialog(std::in_place, title, message, std::max(maximum, 1), &view.GetWindow(), wxPD_APP_MODAL | wxPD_AUTO_HIDE),
      m_maximum(maximum) {
    gtk_window_set_modal(GTK_WINDOW(m_dialog->GetHandle()), TRUE);  // the toolkit would only disable other windows
    m_view.SetOperationRunning(true);
}

ProgressDialog::~ProgressDialog() { m_view.SetOperationRunning(false); }

void ProgressDialog::GetRange(int& start, int& finish) const {
    start = 0;
    finish = m_maximum;
}

int ProgressDialog::SetPos(int pos) {
    VNX_CHECK(pos >= 0 && pos <= m_maximum, "Position is out of range");
    const int previous = std::exchange(m_pos, pos);
    const auto now = std::chrono::steady_clock::now();
    if (pos == m_maximum || now - m_last_drawn >= e_interval) {
        m_dialog->Update(pos);
        m_last_drawn = std::chrono::steady_clock::now();
    }
    return previous;
}

}  // namespace vnx::PDF
