#include <wx/stattext.h>

#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/Dialogs/PageDialog.h"
#include "PDFCtrlWX/Dialogs/PageRangeControls.h"
#include "PDFCtrlWX/Dialogs/Pages/InsertPosition.h"
#include "PDFCtrlWX/Dialogs/Pages/PageDialogs.h"
#include "PDFCtrlWX/Dialogs/ProgressDialog.h"
#include "PDFCtrlWX/Dialogs/Rows.h"
#include "PDFCtrlWX/Rights.h"

namespace vnx::PDF {

namespace {

class InsertPagesDialog : public PageDialog {
public:
    InsertPagesDialog(DialogView& view, PDFDoc& source)
        : PageDialog(view, "Insert Pages"),
          m_source(source),
          m_source_group(AddGroup(*this, *GetSizer(), "&Source")),
          m_range(*this, m_source_group, "&All", nullptr),
          m_source_label(AddLabel(*this, "")),
          m_target_group(AddGroup(*this, *GetSizer(), "&Destination")),
          m_position(*this, m_target_group),
          m_target_label(AddLabel(*this, "")) {
        AddRow(m_source_group, {m_source_label});
        AddRow(m_target_group, {m_target_label});
    }

private:
    Refusal Fill(PDFDoc& doc) override {
        m_source_label->SetLabelText("from " + GetShownName(m_source));
        m_target_label->SetLabelText("in " + GetShownName(doc));
        m_range.SetPageCount(m_source.GetPageCount(), 1, m_source.GetPageCount());
        m_range.Choose(PageRange::e_all);
        if (m_source.GetPageCount() == 1)
            m_range.AllowOnlyAll();
        m_position.SetPageCount(doc.GetPageCount(), m_view.GetCurrentPage());
        AddButtons();
        return {};
    }
    Refusal Read(PDFDoc& /*doc*/) override {
        m_pages = m_range.ReadPages(m_source.GetPageCount());
        return m_pages.empty() ? RefusePages() : Refusal();
    }
    wxString GetQuestion() const override {
        return "Are you sure you want to insert " + m_range.Read().Describe() + " in " + GetShownName(m_source) + " " +
               m_position.Describe() + " in " + GetShownName(*m_shown.Get()) + "?";
    }
    Refusal Change(PDFDoc& doc) override {
        PageSet pages;
        for (const int page : m_pages)
            pages.AddPage(page);
        ProgressDialog progress(m_view, "Insert Pages", "Inserting pages", static_cast<int>(m_pages.size()));
        doc.InsertPages(m_position.Get(doc.GetPageCount()), m_source, pages, PDFDoc::e_none, &progress);
        return {};
    }

    PDFDoc& m_source;
    wxSizer& m_source_group;
    PageRangeControls m_range;
    wxStaticText* const m_source_label;
    wxSizer& m_target_group;
    InsertPosition m_position;
    wxStaticText* const m_target_label;
};

}  // namespace

void RunInsertPagesDialog(DialogView& view, const UString& source_name) {
    if (!CheckRight(view, {SDF::SecurityHandler::e_doc_modify, SDF::SecurityHandler::e_assemble_doc}))
        return;
    const auto source = OpenPageSource(view, source_name, "Choose a file",
                                       "Could not open a file. PDF file may have unrecoverable errors.");
    if (source)
        InsertPagesDialog(view, *source).Apply();
}

}  // namespace vnx::PDF
