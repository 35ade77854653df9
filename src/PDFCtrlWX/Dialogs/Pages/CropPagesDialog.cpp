#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

#include "Common/Exception.h"
#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/Dialogs/PDFPreviewPanel.h"
#include "PDFCtrlWX/Dialogs/PageDialog.h"
#include "PDFCtrlWX/Dialogs/PageRangeControls.h"
#include "PDFCtrlWX/Dialogs/Pages/LengthField.h"
#include "PDFCtrlWX/Dialogs/Pages/PageDialogs.h"
#include "PDFCtrlWX/Dialogs/ProgressDialog.h"
#include "PDFCtrlWX/Dialogs/Rows.h"
#include "PDFCtrlWX/Rights.h"

namespace vnx::PDF {

namespace {

/// Each of the four boxes of a page, in the order in which the dialog offers them.
constexpr struct {
    Page::Box type;
    uint8_t red, green, blue;  // of its line in the preview
} boxes[] = {
    {Page::e_crop,  0,   0,   255},
    {Page::e_trim,  0,   255, 0  },
    {Page::e_bleed, 255, 0,   0  },
    {Page::e_art,   0,   255, 255},
};
constexpr LengthUnit units[] = {e_point, e_pica, e_millimetre, e_centimetre, e_inch};
constexpr const char* unit_names[] = {"points", "picas", "mm", "cm", "in"};
/// As `CropPages` takes the margins.
constexpr double Rect::*sides[] = {&Rect::x1, &Rect::y1, &Rect::x2, &Rect::y2};

/// What `CropPages` would have to take off the media box to get `box`.
Rect GetMargins(const Page& page, const Rect& media, const Rect& box) {
    // Counterclockwise, and once more, from the side that the page's rotation puts on top.
    const double left = box.x1 - media.x1, bottom = box.y1 - media.y1;
    const double right = media.x2 - box.x2, top = media.y2 - box.y2;
    const double around[] = {top, left, bottom, right, top, left, bottom};
    const double* const first = around + page.GetRotation();
    return Rect(first[0], first[2], first[1], first[3]);
}

class CropPagesDialog : public PageDialog {
public:
    explicit CropPagesDialog(DialogView& view)
        : PageDialog(view, "Crop Pages", false),
          m_columns(new wxBoxSizer(wxHORIZONTAL)),
          m_controls(new wxBoxSizer(wxVERTICAL)),
          m_range(*this, AddMargins(), "&All", "Apply to:") {
        m_range.Choose(PageRange::e_from_to);

        auto* const right = new wxBoxSizer(wxVERTICAL);
        wxSizer& group = AddGroup(*this, *right, "Preview");
        m_show_all = new wxCheckBox(this, wxID_ANY, wxGetTranslation("S&how all boxes"));
        AddRow(group, {m_show_all});
        m_preview = new PDFPreviewPanel(this, wxSize(300, 300));
        group.Add(m_preview, wxSizerFlags(1).Expand().Border(wxALL, 5));
        m_columns->Add(right, wxSizerFlags(1).Expand());

        m_box->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { ShowBox(); });
        m_unit->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { ShowBox(); });
        m_show_all->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) { ShowBox(); });
        m_asks_yes_or_no = true;
        AddButtons(wxID_CANCEL);
    }

private:
    wxSizer& AddMargins() {
        GetSizer()->Add(m_columns, wxSizerFlags(1).Expand());
        m_columns->Add(m_controls);
        wxSizer& group = AddGroup(*this, *m_controls, "Margins");
        auto* const box_label = AddLabel(*this, "Box:");
        m_box = AddChoice(*this, {"Crop Box", "Trim Box", "Bleed Box", "Art Box"});
        auto* const unit_label = AddLabel(*this, "Units:");
        m_unit = AddChoice(*this, {unit_names[0], unit_names[1], unit_names[2], unit_names[3], unit_names[4]});
        m_unit->SetSelection(4);
        AddRow(group, {box_label, m_box, unit_label, m_unit});

        auto* const grid = new wxFlexGridSizer(3, wxSize(5, 5));
        static const char* const names[] = {"Top:", "Bottom:", "Left:", "Right:"};
        for (int side = 0; side < 4; ++side) {
            grid->Add(AddLabel(*this, names[side]), wxSizerFlags().CentreVertical());
            m_fields[side] = new LengthField(this, 3, true);
            m_fields[side]->m_on_change = [this, side] {
                m_margins[m_box->GetSelection()].*sides[side] = m_fields[side]->GetLength();
                m_preview->Refresh();
            };
            grid->Add(m_fields[side]);
            m_unit_labels[side] = AddLabel(*this, unit_names[0]);
            grid->Add(m_unit_labels[side], wxSizerFlags().CentreVertical());
        }
        group.Add(grid, wxSizerFlags().Border(wxALL, 5));
        return AddGroup(*this, *m_controls, "Page Range");
    }

    void ShowBox() {
        const int selected = m_box->GetSelection();
        for (int side = 0; side < 4; ++side) {
            m_fields[side]->Show(m_margins[selected].*sides[side], units[m_unit->GetSelection()]);
            m_unit_labels[side]->SetLabel(wxGetTranslation(unit_names[m_unit->GetSelection()]));
        }

        std::vector<PDFPreviewPanel::Overlay> overlays;
        for (int box = 0; box < 4; ++box)
            if (box != selected && m_show_all->GetValue())
                overlays.push_back(MakeOverlay(box));
        overlays.push_back(MakeOverlay(selected));
        m_preview->SetOverlays(std::move(overlays));
    }
    PDFPreviewPanel::Overlay MakeOverlay(int box) const {
        return {&m_margins[box], wxColour(boxes[box].red, boxes[box].green, boxes[box].blue)};
    }

    Refusal Fill(PDFDoc& doc) override {
        const Page page = doc.GetPage(m_view.GetCurrentPage());
        Rect media = page.GetMediaBox();
        media.Normalize();
        for (int box = 0; box < 4; ++box) {
            Rect rect = page.GetBox(boxes[box].type);
            rect.Normalize();
            m_margins[box] = GetMargins(page, media, rect);
        }
        const auto [first, last] = m_view.GetSelectedPages();
        m_range.SetPageCount(doc.GetPageCount(), first, last);
        m_preview->SetDoc(doc, m_view.GetCurrentPage(), true);
        ShowBox();
        return {};
    }
    Refusal Read(PDFDoc& doc) override {
        m_pages = m_range.ReadPages(doc.GetPageCount());
        return m_pages.empty() ? RefusePages() : Refusal();
    }
    wxString GetQuestion() const override { return m_range.Read().AskWhetherTo("crop", m_pages); }
    Refusal Change(PDFDoc& doc) override {
        PageSet pages;
        for (const int page : m_pages)
            pages.AddPage(page);
        std::vector<Page::Box> types;
        for (const auto& box : boxes)
            types.push_back(box.type);
        try {
            ProgressDialog progress(m_view, "Message", "Cropping pages", 4 * static_cast<int>(m_pages.size()));
            CropPages(doc, pages, types, {m_margins.begin(), m_margins.end()}, &progress);
        } catch (const Common::Exception& error) {  // the margins are too wide for a page, and none has changed
            return {wxString::FromUTF8(error.GetMessage())};
        }
        return {};
    }

    wxBoxSizer *const m_columns, *const m_controls;
    wxChoice *m_box, *m_unit;
    std::array<LengthField*, 4> m_fields;
    std::array<wxStaticText*, 4> m_unit_labels;
    PageRangeControls m_range;
    wxCheckBox* m_show_all;
    PDFPreviewPanel* m_preview;
    std::array<Rect, 4> m_margins;  ///< Of each box, as `CropPages` takes them.
};

}  // namespace

void RunCropPagesDialog(DialogView& view) {
    if (CheckRight(view, {SDF::SecurityHandler::e_doc_modify}) && view.GetDoc()->GetPageCount() > 0)
        CropPagesDialog(view).Apply();
}

}  // namespace vnx::PDF
