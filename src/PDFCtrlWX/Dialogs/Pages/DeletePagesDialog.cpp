#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/Dialogs/PageDialog.h"
#include "PDFCtrlWX/Dialogs/PageRangeControls.h"
#include "PDFCtrlWX/Dialogs/Pages/PageDialogs.h"
#include "PDFCtrlWX/Dialogs/ProgressDialog.h"
#include "PDFCtrlWX/Dialogs/Rows.h"
#include "PDFCtrlWX/Rights.h"

namespace vnx::PDF {

namespace {

class DeletePagesDialog : public PageDialog {
public:
    explicit DeletePagesDialog(DialogView& view)
        : PageDialog(view, "Delete Pages"),
          m_range(*this, AddGroup(*this, *GetSizer(), "Page Range"), nullptr, "&Apply to:") {
        AddButtons();
    }

private:
    static Refusal RefuseAll() { return {"You cannot delete all pages. At least 1 page must remain.", "Message"}; }

    Refusal Fill(PDFDoc& doc) override {
        const int page = m_view.GetCurrentPage();
        m_range.SetPageCount(doc.GetPageCount(), page, page);
        return doc.GetPageCount() == 1 ? RefuseAll() : Refusal();
    }
    Refusal Read(PDFDoc& doc) override {
        m_pages = m_range.ReadPages(doc.GetPageCount());
        if (m_pages.empty())
            return RefusePages();
        return std::ssize(m_pages) == doc.GetPageCount() ? RefuseAll() : Refusal();
    }
    wxString GetQuestion() const override {
        return "Are you sure you want to delete " + m_range.Read().Describe() + "?";
    }
    Refusal Change(PDFDoc& doc) override {
        ProgressDialog progress(m_view, "Delete Pages", "Deleting pages", static_cast<int>(m_pages.size()));
        DeletePages(doc, m_pages, &progress);
        return {};
    }

    PageRangeControls m_range;
};

}  // namespace

void RunDeletePagesDialog(DialogView& view) {
    if (CheckRight(view, {SDF::SecurityHandler::e_doc_modify, SDF::SecurityHandler::e_assemble_doc}))
        DeletePagesDialog(view).Apply();
}

}  // namespace vnx::PDF
