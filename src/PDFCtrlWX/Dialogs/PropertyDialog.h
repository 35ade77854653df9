#pragma once

#include <wx/dialog.h>

#include <functional>

class wxNotebook;

namespace vnx::PDF {

class PropertyPage;

/// A dialog whose controls are bound to values. OK writes them there.
class PropertyDialog : public wxDialog {
public:
    PropertyDialog(wxWindow& parent, const wxString& caption);

    /// Pages stand in a notebook. Their titles are translated.
    PropertyPage& AddPage(const char* title);
    void AddPage(wxWindow& page, const char* title);
    wxNotebook& GetBook();
    /// The only page, where there is no notebook.
    void SetPage(wxWindow& page);

    /// Asked when the user presses OK, which it can refuse. It tells the user why.
    void SetCheck(std::function<bool()> check) { m_check = std::move(check); }
    void EnableOKWhile(std::function<bool()> condition) { m_can_end = std::move(condition); }

    /// Shows it above a window of the viewer, which may be another dialog. Returns whether the user agrees. Hold no
    /// document lock.
    bool Ask(const wxWindow& owner);

    bool Validate() override { return wxDialog::Validate() && (!m_check || m_check()); }
    bool TransferDataToWindow() override;

protected:
    /// The values are now what the controls made of them.
    virtual void KeepShown() {}

private:
    wxNotebook* m_book = nullptr;
    std::function<bool()> m_check, m_can_end;
};

/// A property dialog that owns the record to which its controls are bound.
template <class Data>
class RecordDialog : public PropertyDialog {
public:
    using PropertyDialog::PropertyDialog;

    Data& GetData() { return m_data; }
    const Data& GetData() const { return m_data; }
    void SetData(const Data& data) { m_data = data; }
    /// The record as the controls showed it first. A control can't show every value: what the user has left alone is
    /// the same here and in `GetData` all the same, so store only what differs.
    const Data& GetShownData() const { return m_shown; }

protected:
    void KeepShown() override { m_shown = m_data; }

private:
    Data m_data, m_shown;
};

struct AnnotDialogData;
struct WidgetDialogData;
using AnnotPropDialog = RecordDialog<AnnotDialogData>;
using WidgetPropDialog = RecordDialog<WidgetDialogData>;

}  // namespace vnx::PDF
