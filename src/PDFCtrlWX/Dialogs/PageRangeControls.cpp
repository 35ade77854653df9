#include "PDFCtrlWX/Dialogs/PageRangeControls.h"

#include <wx/choice.h>
#include <wx/radiobut.h>
#include <wx/spinctrl.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include "PDFCtrlWX/Dialogs/Rows.h"
#include "PDFCtrlWX/Dialogs/Validators.h"

namespace vnx::PDF {

namespace {

constexpr int e_max_text = 6400;

/// Refuses what is typed, but leaves it to the dialog to say what is wrong with pasted text.
class PageTextFilter : public PagesValidator {
public:
    wxObject* Clone() const override { return new PageTextFilter(*this); }
    bool Validate(wxWindow* /*parent*/) override { return true; }
    bool TransferToWindow() override { return true; }
    bool TransferFromWindow() override { return true; }
};

}  // namespace

PageRangeControls::PageRangeControls(wxWindow& parent, wxSizer& sizer, const char* all_label,
                                     const char* subset_label) {
    if (all_label) {
        m_all = AddRadio(parent, all_label, true);
        AddRow(sizer, {m_all});
    }
    m_range = AddRadio(parent, "Pages &from", !all_label);
    m_from = AddSpin(parent);
    m_to_label = AddLabel(parent, "&to");
    m_to = AddSpin(parent);
    m_count = AddLabel(parent, "of 9999999 pages");
    AddRow(sizer, {m_range, m_from, m_to_label, m_to, m_count});

    m_list = AddRadio(parent, "&Pages");
    m_text = new wxTextCtrl(&parent, wxID_ANY);
    m_text->SetMaxLength(e_max_text);
    m_text->SetValidator(PageTextFilter());
    AddRow(sizer, {m_list, m_text}, true);
    m_hint = AddLabel(parent, "Type page numbers or page ranges separated by commas (e.g. 1-10, 14, 21-33)");
    AddRow(sizer, {m_hint});

    if (subset_label) {
        auto* const label = AddLabel(parent, subset_label);
        m_subset = AddChoice(parent, {"Even and odd pages", "Even pages only", "Odd pages only"});
        AddRow(sizer, {label, m_subset});
    }

    KeepInOrder(*m_from, *m_to);
    for (wxRadioButton* button : {m_all, m_range, m_list})
        if (button)
            button->Bind(wxEVT_RADIOBUTTON, [this](wxCommandEvent& event) {
                Update();
                event.Skip();  // the dialog may want to know
            });
    Choose(PageRange::e_from_to);
}

void PageRangeControls::SetPageCount(int page_count, int first, int last) {
    SetSpinRange(*m_from, *m_to, 1, std::max(page_count, 1));
    m_from->SetValue(first);
    m_to->SetValue(last);
    m_count->SetLabelText(DescribePageCount(page_count));
}

void PageRangeControls::Choose(PageRange::Kind kind) {
    if (m_all)
        m_all->SetValue(kind == PageRange::e_all);
    m_range->SetValue(kind == PageRange::e_from_to);
    m_list->SetValue(kind == PageRange::e_list);
    Update();
}

void PageRangeControls::AllowOnlyAll() {
    m_range->Disable();
    m_list->Disable();
    Choose(PageRange::e_all);
}

void PageRangeControls::Update() {
    for (wxWindow* window : std::initializer_list<wxWindow*>{m_from, m_to_label, m_to, m_count})
        window->Enable(m_range->GetValue());
    m_text->Enable(m_list->GetValue());
    m_hint->Enable(m_list->GetValue());
}

PageRange PageRangeControls::Read() const {
    PageRange range;
    if (m_all && m_all->GetValue())
        range.m_kind = PageRange::e_all;
    else if (m_range->GetValue())
        range.m_kind = PageRange::e_from_to;
    else if (m_list->GetValue())
        range.m_kind = PageRange::e_list;
    range.m_first = m_from->GetValue();
    range.m_last = m_to->GetValue();
    range.m_text = m_text->GetValue().Trim();
    if (m_subset)
        range.m_subset = static_cast<PageSet::Filter>(m_subset->GetSelection());
    return range;
}

SortedPageList PageRangeControls::ReadPages(int page_count) {
    SortedPageList pages = Read().GetPages(page_count);
    if (pages.empty())
        m_text->SelectAll();
    return pages;
}

void KeepInOrder(wxSpinCtrl& from, wxSpinCtrl& to) {
    from.Bind(wxEVT_SPINCTRL, [&](wxSpinEvent&) { to.SetValue(std::max(from.GetValue(), to.GetValue())); });
    to.Bind(wxEVT_SPINCTRL, [&](wxSpinEvent&) { from.SetValue(std::min(from.GetValue(), to.GetValue())); });
}

}  // namespace vnx::PDF
