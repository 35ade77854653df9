#pragma once

#include <functional>

#include "PDF/Annot.h"
#include "PDFCtrlWX/Dialogs/DialogView.h"
#include "PDFCtrlWX/Dialogs/PropertyPage.h"

class wxCheckBox;
class wxListBox;
class wxTextCtrl;

namespace vnx::PDF {

class Field;
struct WidgetDialogData;

/// The page for the options of a list box or combo box. It changes their list in the document at once, whatever ends
/// the dialog. What is selected there becomes the field's value with OK.
class ChoicePage : public PropertyPage {
public:
    ChoicePage(wxWindow& parent, DialogView& view, const Annot& widget, bool is_combo, WidgetDialogData& data);

private:
    void AddItemList(bool is_combo);
    void AddOptions(bool is_combo, WidgetDialogData& data);

    void OnItemSelected();
    void ShowExportValue();
    void StoreExportValue();
    void AddItem();
    void DeleteItems();
    void MoveItem(int distance);
    void SortItems();

    /// Whether exactly one item is selected that can be moved so far.
    bool CanMove(int distance) const;
    wxArrayInt GetSelectedItems() const;
    void SelectOnly(int position);
    void ChangeOptions(const std::function<void(Field&)>& edit);
    /// Selects what the field has chosen.
    void RefreshItemList();

    DialogView& m_view;
    const ShownDoc m_doc;
    const Annot m_widget;
    wxTextCtrl *m_item, *m_export_value;
    wxListBox* m_list;
    wxCheckBox *m_sort, *m_multiple = nullptr;
};

}  // namespace vnx::PDF
