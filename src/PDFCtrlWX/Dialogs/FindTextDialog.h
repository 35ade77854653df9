#pragma once

#include <wx/dialog.h>

class wxButton;
class wxCheckBox;
class wxTextCtrl;

namespace vnx::PDF {

/// The search box, which stays open beside the pages. Its parent does the searching: it hears of the buttons by
/// `wxEVT_FIND_NEXT` and `wxEVT_FIND_CLOSE`, and reads what to look for from here.
class FindTextDialog : public wxDialog {
public:
    struct Query {
        wxString m_text;
        bool m_match_case, m_whole_word, m_search_up, m_is_regex;
    };

    explicit FindTextDialog(wxWindow& parent);

    Query GetQuery() const;
    /// "Find Next" can't be pressed meanwhile.
    void SetSearching(bool is_searching);

    /// Selects the text of the last search, so that typing replaces it.
    bool Show(bool show = true) override;

private:
    void Tell(wxEventType type);

    wxTextCtrl* m_text;
    wxCheckBox *m_match_case, *m_whole_word, *m_search_up, *m_regex;
    wxButton* m_find_next;
};

}  // namespace vnx::PDF
