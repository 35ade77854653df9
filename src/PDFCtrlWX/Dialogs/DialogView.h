#pragma once

#include <utility>

#include "PDF/PDFDocLock.h"

class wxWindow;

namespace vnx::PDF {

class Annot;
class PDFDoc;

namespace OCG {
class Context;
}

/// What the dialogs know of a viewer. A plain document can stand behind it as well.
///
/// Other windows go on handling events while a dialog is open, and the host may show another document, or none. So hold
/// no lock then, and ask a `ShownDoc` before anything is read or written afterwards.
class DialogView {
public:
    virtual ~DialogView() = default;

    /// It owns the dialogs.
    virtual wxWindow& GetWindow() = 0;
    /// Null when none is shown.
    virtual PDFDoc* GetDoc() const = 0;
    /// Grows with each change of document. Another document may lie at the same address as the last.
    virtual int GetDocCount() const = 0;

    virtual int GetCurrentPage() const = 0;
    /// The first and the last page with selected text, or the current one twice.
    virtual std::pair<int, int> GetSelectedPages() const = 0;
    /// The layers that are on. Null: as the document wants them.
    virtual const OCG::Context* GetLayers() const = 0;

    /// Ends all that reads the document, and locks it for a change. The view is drawn again once the guard lets go.
    virtual PDFDocLock LockDocForEdit() = 0;
    /// After pages or layers have been added, removed or resized, before the lock goes.
    virtual void UpdatePages() = 0;
    /// While a long operation reports its progress, events are handled: the view then paints what it has, and reads no
    /// page.
    virtual void SetOperationRunning(bool is_running) = 0;
};

/// The document that a view showed when this was made.
class ShownDoc {
public:
    explicit ShownDoc(const DialogView& view) : m_view(view), mp_doc(view.GetDoc()), m_count(view.GetDocCount()) {}

    /// Null as soon as the view shows another one.
    PDFDoc* Get() const { return m_view.GetDocCount() == m_count ? mp_doc : nullptr; }
    explicit operator bool() const { return Get(); }

private:
    const DialogView& m_view;
    PDFDoc* const mp_doc;
    const int m_count;
};

}  // namespace vnx::PDF
