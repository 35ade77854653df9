#pragma once

namespace vnx::PDF {

class Annot;
class PDFViewWX;

/// What lies over the pages of a view: editors of form fields and of free text, notes, and the outline of the field that
/// has the keyboard.
class ViewEditors {
public:
    explicit ViewEditors(PDFViewWX& view) : m_view(view) {}

    /// Whether the document and the host let the user change it.
    bool CanEditAnnot(const Annot& annot) const;
    /// Edits free text in its place, and shows the note of other comments.
    void OpenMarkup(const Annot& annot, int page_num);
    /// Returns whether a note is shown.
    bool OpenMarkupPopup(const Annot& annot, int page_num);
    /// Before the annotation is deleted.
    void ClosePopupFor(const Annot& annot);

    /// Writes what has been typed so far into the document.
    void Commit();
    /// Ends everything, before the document goes. What has been typed is dropped.
    void ForgetDocument();

private:
    PDFViewWX& m_view;
};

}  // namespace vnx::PDF
