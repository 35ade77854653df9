#pragma once

#include <wx/timer.h>
#include <wx/window.h>

#include "PDFCtrlWX/Dialogs/DialogView.h"

namespace vnx::PDF {

class PDFViewWX;

/// Shows something of a view's document beside its pages: thumbnails, bookmarks or layers. Nobody gives it the
/// document. It reads that once its window is on the screen, and the view tells it when the document goes.
class Panel {
public:
    Panel(wxWindow& window, PDFViewWX& view);
    Panel(const Panel&) = delete;
    virtual ~Panel();

    wxWindow& GetWindow() const { return m_window; }

    /// Reads the document anew when the present change is over.
    void RefreshDocument();

    // ---- What the view tells its panels

    /// The document is about to go.
    void ForgetDocument();
    /// The document is about to be locked for a change.
    virtual void CancelReading() {}
    /// Pages have been added, removed or resized.
    virtual void OnPagesChanged() {}
    /// The view shows another page, or another part of it.
    virtual void OnViewMoved() {}
    /// The view is about to end.
    void Detach();

protected:
    /// Fills the window, whatever it shows by now. The document is locked for reading.
    virtual void Load(PDFDoc& doc) = 0;
    virtual void Clear() = 0;

    /// Null when the view shows none, or has ended.
    PDFDoc* GetDoc() const;
    /// Calls `work` when all handlers of the present event have returned, if the view still shows this document then.
    template <class Work>
    void Defer(Work work) {
        m_window.CallAfter([this, doc = GetShownDoc(), work] {
            if (mp_view && doc)
                work();
        });
    }

    wxWindow& m_window;
    PDFViewWX* mp_view;  ///< Null once it has ended.

private:
    ShownDoc GetShownDoc() const;
    void LoadIfShown();

    bool m_is_loaded = false;
    wxTimer m_retry;  ///< Runs while another thread changes the document.
};

}  // namespace vnx::PDF
