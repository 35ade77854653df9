#include <wx/choice.h>
#include <wx/radiobut.h>
#include <wx/spinctrl.h>
#include <wx/stattext.h>

#include "PDF/PDFDoc.h"
#include "PDF/PaperSize.h"
#include "PDFCtrlWX/Dialogs/PageDialog.h"
#include "PDFCtrlWX/Dialogs/Pages/InsertPosition.h"
#include "PDFCtrlWX/Dialogs/Pages/LengthField.h"
#include "PDFCtrlWX/Dialogs/Pages/PageDialogs.h"
#include "PDFCtrlWX/Dialogs/ProgressDialog.h"
#include "PDFCtrlWX/Dialogs/Rows.h"
#include "PDFCtrlWX/Rights.h"

namespace vnx::PDF {

namespace {

// In the order in which the dialog offers them.
constexpr PaperSize paper_sizes[] = {
    PaperSize::e_letter, PaperSize::e_legal, PaperSize::e_ledger, PaperSize::e_tabloid, PaperSize::e_executive,
    PaperSize::e_a2,     PaperSize::e_a3,    PaperSize::e_a4,     PaperSize::e_a5,      PaperSize::e_a6,
};
constexpr LengthUnit units[] = {e_inch, e_centimetre, e_millimetre, e_pica, e_point};

class InsertBlankPagesDialog : public PageDialog {
public:
    explicit InsertBlankPagesDialog(DialogView& view)
        : PageDialog(view, "Insert Blank Pages"),
          m_group(AddSize()),
          m_position(*this, m_group),
          m_target_label(AddLabel(*this, "")) {
        AddRow(m_group, {m_target_label});
        for (wxRadioButton* button : {m_standard, m_custom})
            button->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent&) { UpdateSize(); });
        m_unit->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { ShowSize(m_width->GetLength(), m_height->GetLength()); });
        UpdateSize();
    }

private:
    wxSizer& AddSize() {
        wxSizer& size = AddGroup(*this, *GetSizer(), "Page Si&ze");
        m_standard = AddRadio(*this, "&Standard", true);
        m_paper = AddChoice(*this, {"Letter", "Legal", "Ledger", "Tabloid", "Executive", "A2", "A3", "A4", "A5", "A6"});
        AddRow(size, {m_standard, m_paper});
        m_custom = AddRadio(*this, "&Custom");
        m_custom->SetValue(true);
        m_width = new LengthField(this, 2);
        m_width_arrows = AddArrows(*this, *m_width, [this](int count) { m_width->Step(count); });
        auto* const label = AddLabel(*this, "x");
        m_height = new LengthField(this, 2);
        m_height_arrows = AddArrows(*this, *m_height, [this](int count) { m_height->Step(count); });
        m_unit = AddChoice(*this, {"inch", "cm", "mm", "pica", "point"});
        m_unit->SetSelection(4);
        AddRow(size, {m_custom, m_width, m_width_arrows, label, m_height, m_height_arrows, m_unit});

        wxSizer& orientation = AddGroup(*this, *GetSizer(), "&Orientation");
        m_portrait = AddRadio(*this, "&Portrait", true);
        m_landscape = AddRadio(*this, "&Landscape");
        AddRow(orientation, {m_portrait, m_landscape});

        auto* const count_label = AddLabel(*this, "&Count");
        m_count = AddSpin(*this);
        AddRow(*GetSizer(), {count_label, m_count});
        return AddGroup(*this, *GetSizer(), "&Destination");
    }

    void UpdateSize() {
        const bool is_custom = m_custom->GetValue();
        m_paper->Enable(!is_custom);
        m_portrait->Enable(!is_custom);
        m_landscape->Enable(!is_custom);
        for (wxWindow* window :
             std::initializer_list<wxWindow*>{m_width, m_width_arrows, m_height, m_height_arrows, m_unit})
            window->Enable(is_custom);
    }

    void ShowSize(double width, double height) {
        const int unit = units[m_unit->GetSelection()];
        m_width->Show(width, unit);
        m_height->Show(height, unit);
    }

    Rect GetPageSize() const {
        if (m_custom->GetValue())
            return Rect(0, 0, m_width->GetLength(), m_height->GetLength());
        const PaperDimensions paper = GetPaperSize(paper_sizes[m_paper->GetSelection()]);
        const double width = std::trunc(ConvertUnits(paper.width, e_millimetre, e_point));
        const double height = std::trunc(ConvertUnits(paper.height, e_millimetre, e_point));
        return m_portrait->GetValue() ? Rect(0, 0, width, height) : Rect(0, 0, height, width);
    }

    Refusal Fill(PDFDoc& doc) override {
        Rect size(0, 0, 612, 792);
        if (const int page = m_view.GetCurrentPage(); page >= 1 && page <= doc.GetPageCount())
            size = doc.GetPage(page).GetMediaBox();
        ShowSize(std::abs(size.Width()), std::abs(size.Height()));
        m_target_label->SetLabelText("in " + GetShownName(doc));
        m_position.SetPageCount(doc.GetPageCount(), m_view.GetCurrentPage());
        AddButtons();
        return {};
    }
    Refusal Read(PDFDoc& /*doc*/) override { return {}; }
    wxString GetQuestion() const override {
        const int count = m_count->GetValue();
        return "Are you sure you want to insert " +
               (count == 1 ? wxString("a blank page") : wxString::Format("%d blank pages", count)) + " in " +
               GetShownName(*m_shown.Get()) + "?";
    }
    Refusal Change(PDFDoc& doc) override {
        ProgressDialog progress(m_view, "Insert Blank Pages", "Inserting blank pages", m_count->GetValue());
        InsertBlankPages(doc, m_position.Get(doc.GetPageCount()), m_count->GetValue(), GetPageSize(), &progress);
        return {};
    }

    wxRadioButton *m_standard, *m_custom, *m_portrait, *m_landscape;
    wxChoice *m_paper, *m_unit;
    LengthField *m_width, *m_height;
    wxWindow *m_width_arrows, *m_height_arrows;
    wxSpinCtrl* m_count;
    wxSizer& m_group;
    InsertPosition m_position;
    wxStaticText* const m_target_label;
};

}  // namespace

void RunInsertBlankPagesDialog(DialogView& view) {
    if (CheckRight(view, {SDF::SecurityHandler::e_doc_modify, SDF::SecurityHandler::e_assemble_doc}))
        InsertBlankPagesDialog(view).Apply();
}

}  // namespace vnx::PDF
