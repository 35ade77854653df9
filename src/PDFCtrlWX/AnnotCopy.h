#pragma once

#include <map>
#include <memory>
#include <vector>

#include "PDF/Annot.h"
#include "PDF/Field.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

class PDFDoc;

/// A copy in another document that holds how the annotation looks, but neither what it says nor where it lies.
/// Its rectangle begins at the origin.
Annot CopyLook(const Annot& annot, SDF::SDFDoc& doc);

/// Annotations that have been copied, to be pasted into this document or another. They stay when the originals go.
class AnnotClipboard {
public:
    /// In place of those from before.
    void Copy(const std::vector<Annot>& annots);
    /// Another document follows. There, a field joins none that has its name, or one of the two answers would be lost.
    void LeaveDocument() { m_names.clear(); }
    bool IsEmpty() const { return m_entries.empty(); }
    bool HasFields() const;
    /// What they cover together, where they were copied.
    const CommonRect& GetBox() const { return m_box; }
    /// Appends them to the page, that far from their old place. A field gets one more widget.
    std::vector<Annot> Paste(PDFDoc& doc, Page page, Point offset);

private:
    struct Entry {
        SDF::Obj* annot = nullptr;
        int target_page = 0;  ///< Of a link, since the page itself isn't copied.
        UString field_name;
        Field::Type field_type = Field::e_null;
        SDF::Obj* field = nullptr;  ///< What it says, for the case that a save takes it out of the form.
    };

    Annot PasteEntry(const Entry& entry, PDFDoc& doc);

    std::unique_ptr<SDF::SDFDoc> mp_doc;
    std::vector<Entry> m_entries;
    /// Of the fields, as the present document has them. Before they are pasted into another one, it has none.
    std::map<std::pair<UString, Field::Type>, UString> m_names;
    CommonRect m_box;
};

}  // namespace vnx::PDF
