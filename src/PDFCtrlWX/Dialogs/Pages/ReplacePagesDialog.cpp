#include <wx/spinctrl.h>
#include <wx/stattext.h>

#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/Dialogs/PageDialog.h"
#include "PDFCtrlWX/Dialogs/PageRangeControls.h"
#include "PDFCtrlWX/Dialogs/Pages/PageDialogs.h"
#include "PDFCtrlWX/Dialogs/ProgressDialog.h"
#include "PDFCtrlWX/Dialogs/Rows.h"
#include "PDFCtrlWX/Dialogs/Validators.h"
#include "PDFCtrlWX/Rights.h"

namespace vnx::PDF {

namespace {

class ReplacePagesDialog : public PageDialog {
public:
    ReplacePagesDialog(DialogView& view, PDFDoc& source)
        : PageDialog(view, "Replace Pages"),
          m_source(source),
          m_source_group(AddGroup(*this, *GetSizer(), "&Source")),
          m_source_label(AddLabel(*this, "")),
          m_range(*this, m_source_group, "&All pages", nullptr) {
        m_source_group.Prepend(m_source_label, wxSizerFlags().Border(wxALL, 5));

        wxSizer& group = AddGroup(*this, *GetSizer(), "&Destination");
        auto* const label = AddLabel(*this, "&Replace");
        m_from = AddSpin(*this);
        auto* const to_label = AddLabel(*this, "&to");
        m_to = AddSpin(*this);
        m_count = AddLabel(*this, "");
        AddRow(group, {label, m_from, to_label, m_to, m_count});
        m_target_label = AddLabel(*this, "");
        AddRow(group, {m_target_label});
        KeepInOrder(*m_from, *m_to);
    }

private:
    PageRange GetTarget() const {
        PageRange range;
        range.m_kind = PageRange::e_from_to;
        range.m_first = m_from->GetValue();
        range.m_last = m_to->GetValue();
        return range;
    }

    Refusal Fill(PDFDoc& doc) override {
        m_source_label->SetLabelText("From file: " + GetShownName(m_source));
        m_target_label->SetLabelText("Current file: " + GetShownName(doc));
        m_range.SetPageCount(m_source.GetPageCount(), 1, m_source.GetPageCount());
        if (m_source.GetPageCount() == 1)
            m_range.AllowOnlyAll();
        SetSpinRange(*m_from, *m_to, 1, std::max(doc.GetPageCount(), 1));
        m_from->SetValue(m_view.GetCurrentPage());
        m_to->SetValue(m_view.GetCurrentPage());
        m_count->SetLabelText(DescribePageCount(doc.GetPageCount()));
        AddButtons();
        return {};
    }
    Refusal Read(PDFDoc& doc) override {
        m_pages = m_range.ReadPages(m_source.GetPageCount());
        return m_pages.empty() || m_to->GetValue() > doc.GetPageCount() ? RefusePages() : Refusal();
    }
    wxString GetQuestion() const override {
        return "Are you sure you want to replace " + GetTarget().Describe() + " in " + GetShownName(*m_shown.Get()) +
               " with " + m_range.Read().Describe() + " from " + GetShownName(m_source) + "?";
    }
    Refusal Change(PDFDoc& doc) override {
        const PageRange target = GetTarget();
        const int steps = 2 * static_cast<int>(m_pages.size()) + target.m_last - target.m_first + 1;
        ProgressDialog progress(m_view, "Replace Pages", "Replacing pages", steps);
        ReplacePages(m_source, m_pages, doc, target.m_first, target.m_last, &progress);
        return {};
    }

    PDFDoc& m_source;
    wxSizer& m_source_group;
    wxStaticText* const m_source_label;
    PageRangeControls m_range;
    wxSpinCtrl *m_from, *m_to;
    wxStaticText *m_count, *m_target_label;
};

}  // namespace

void RunReplacePagesDialog(DialogView& view, const UString& source_name) {
    if (!CheckRight(view, {SDF::SecurityHandler::e_doc_modify, SDF::SecurityHandler::e_assemble_doc}))
        return;
    const auto source = OpenPageSource(view, source_name, "Choose a File with New Pages",
                                       "Could not open a file. PDF file may have unrecoverable errors in it.");
    if (source)
        ReplacePagesDialog(view, *source).Apply();
}

}  // namespace vnx::PDF
