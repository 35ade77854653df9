#include <wx/choice.h>

#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/Dialogs/PageDialog.h"
#include "PDFCtrlWX/Dialogs/PageRangeControls.h"
#include "PDFCtrlWX/Dialogs/Pages/PageDialogs.h"
#include "PDFCtrlWX/Dialogs/ProgressDialog.h"
#include "PDFCtrlWX/Dialogs/Rows.h"
#include "PDFCtrlWX/Rights.h"

namespace vnx::PDF {

namespace {

class RotatePagesDialog : public PageDialog {
public:
    explicit RotatePagesDialog(DialogView& view)
        : PageDialog(view, "Rotate Pages", false),
          m_direction_label(AddLabel(*this, "&Direction")),
          m_direction(AddChoice(*this, {"Clockwise 90 degrees", "Counterclockwise 90 degrees", "180 degrees"})),
          m_group(AddDirection()),
          m_range(*this, m_group, "&All", "Appl&y To:"),
          m_orientation(AddChoice(*this, {"Pages of any orientation", "Portrait pages only", "Landscape pages only"})) {
        AddRow(m_group, {m_orientation});
        m_range.Choose(PageRange::e_from_to);
        AddButtons();
    }

private:
    enum Orientation { e_any, e_portrait_only, e_landscape_only };

    wxSizer& AddDirection() {
        AddRow(*GetSizer(), {m_direction_label, m_direction});
        return AddGroup(*this, *GetSizer(), "Page Range");
    }

    Refusal Fill(PDFDoc& doc) override {
        const auto [first, last] = m_view.GetSelectedPages();
        m_range.SetPageCount(doc.GetPageCount(), first, last);
        return {};
    }
    Refusal Read(PDFDoc& doc) override {
        m_pages = m_range.ReadPages(doc.GetPageCount());
        if (m_pages.empty())
            return RefusePages();
        if (const int orientation = m_orientation->GetSelection(); orientation != e_any)
            FilterPagesByOrientation(doc, m_pages, orientation == e_portrait_only ? e_portrait : e_landscape);
        return {};
    }
    wxString GetQuestion() const override {
        static const char* const names[] = {"", "portrait", "landscape"};
        // Where no page has the orientation, there is nothing to ask, and nothing to do.
        return m_pages.empty() ? wxString()
                               : m_range.Read().AskWhetherTo("rotate", m_pages, names[m_orientation->GetSelection()]);
    }
    Refusal Change(PDFDoc& doc) override {
        if (m_pages.empty())
            return {};
        static constexpr Page::Rotate directions[] = {Page::e_90, Page::e_270, Page::e_180};
        ProgressDialog progress(m_view, "Message", "Rotating pages", static_cast<int>(m_pages.size()));
        RotatePages(doc, m_pages, directions[m_direction->GetSelection()], &progress);
        return {};
    }

    wxStaticText* const m_direction_label;
    wxChoice* const m_direction;
    wxSizer& m_group;
    PageRangeControls m_range;
    wxChoice* const m_orientation;
};

}  // namespace

void RunRotatePagesDialog(DialogView& view) {
    if (CheckRight(view, {SDF::SecurityHandler::e_doc_modify, SDF::SecurityHandler::e_assemble_doc}))
        RotatePagesDialog(view).Apply();
}

}  // namespace vnx::PDF
