#include <wx/checkbox.h>
#include <wx/filedlg.h>

#include "Common/Exception.h"
#include "Filters/StdFile.h"
#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/Bridges.h"
#include "PDFCtrlWX/Dialogs/PageDialog.h"
#include "PDFCtrlWX/Dialogs/PageRangeControls.h"
#include "PDFCtrlWX/Dialogs/Pages/PageDialogs.h"
#include "PDFCtrlWX/Dialogs/ProgressDialog.h"
#include "PDFCtrlWX/Dialogs/Rows.h"
#include "PDFCtrlWX/Dialogs/SavePath.h"
#include "PDFCtrlWX/Rights.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

namespace {

using SDF::SecurityHandler;

class ExtractPagesDialog : public PageDialog {
public:
    explicit ExtractPagesDialog(DialogView& view)
        : PageDialog(view, "Extract Pages"),
          m_range(*this, AddGroup(*this, *GetSizer(), "Page Range"), nullptr, "&Apply To:"),
          m_delete(new wxCheckBox(this, wxID_ANY, wxGetTranslation("&Delete pages after extracting"))) {
        AddRow(*GetSizer(), {m_delete});
        m_asks_yes_or_no = true;
        AddButtons();
    }

private:
    Refusal Fill(PDFDoc& doc) override {
        if (doc.GetPageCount() == 0)
            return {"Document has no pages to extract", "ERROR"};
        const auto [first, last] = m_view.GetSelectedPages();
        m_range.SetPageCount(doc.GetPageCount(), first, last);
        m_delete->Enable(IsAllowed(doc, SecurityHandler::e_doc_modify) ||
                         IsAllowed(doc, SecurityHandler::e_assemble_doc));
        return {};
    }
    Refusal Read(PDFDoc& doc) override {
        m_pages = m_range.ReadPages(doc.GetPageCount());
        if (m_pages.empty())
            return RefusePages();
        if (m_delete->GetValue() && std::ssize(m_pages) == doc.GetPageCount())
            return {"You cannot delete all pages. At least 1 must remain."};
        return {};
    }
    wxString GetQuestion() const override {
        return m_delete->GetValue() ? m_range.Read().AskWhetherTo("delete", m_pages) : wxString();
    }
    bool Perform() override {
        wxFileDialog chooser(&GetOwner(), "Save As", {}, {}, "PDF files (*.pdf)|*.pdf",
                             wxFD_SAVE | wxFD_OVERWRITE_PROMPT);
        const wxString path = AskForPath(chooser, GetOwner());
        if (path.empty() || !m_shown)
            return false;
        if (const Refusal refusal = Extract(ToUString(path)); !refusal.m_text.empty()) {
            Tell(refusal);
            return false;
        }
        return !m_delete->GetValue() || PageDialog::Perform();
    }
    Refusal Change(PDFDoc& doc) override {
        ProgressDialog progress(m_view, "Message", "Deleting pages", static_cast<int>(m_pages.size()));
        DeletePages(doc, m_pages, &progress);
        return {};
    }

    Refusal Extract(const UString& path) {
        const PDFDocLock lock(m_shown.Get(), false);
        PDFDoc& doc = *m_shown.Get();
        if (Filters::StdFile::IsSameFile(path, doc.GetFileName()))
            return {"The file is the one on display. Choose another name."};
        try {
            PDFDoc extract;
            {
                ProgressDialog progress(m_view, "Message", "Extracting pages", 2 * static_cast<int>(m_pages.size()));
                InsertPages(doc, m_pages, extract, 0, &progress);
            }
            extract.Save(path, SDF::SDFDoc::e_remove_unused);
        } catch (const Common::Exception& error) {
            wxString text = wxString::FromUTF8(error.GetMessage());
            text.Replace("\t", "");
            return {text, "Message"};
        }
        return {};
    }

    PageRangeControls m_range;
    wxCheckBox* const m_delete;
};

}  // namespace

void RunExtractPagesDialog(DialogView& view) {
    if (CheckRight(view, {SecurityHandler::e_extract_content}))
        ExtractPagesDialog(view).Apply();
}

}  // namespace vnx::PDF
