#pragma once

#include "Common/Export.h"
#include "Common/UString.h"
#include "PDF/Action.h"

namespace vnx::PDF {

class PDFDoc;

/// One item of a document's outline. A light handle; where there is no such item, navigation gives one that is not
/// valid. Start from PDFDoc::GetFirstBookmark.
class VNX_API Bookmark {
public:
    explicit Bookmark(SDF::Obj* item = nullptr) : mp_obj(item) {}
    bool operator==(const Bookmark&) const = default;

    /// Linked nowhere yet.
    static Bookmark Create(PDFDoc& doc, const UString& title);
    static Bookmark Create(SDF::SDFDoc& doc, const UString& title);

    bool IsValid() const;
    SDF::Obj* GetSDFObj() const { return mp_obj; }

    bool HasChildren() const;
    Bookmark GetNext() const;
    Bookmark GetPrev() const;
    Bookmark GetFirstChild() const;
    Bookmark GetLastChild() const;
    /// For a top-level item the root of the outline. That has no parent, nor has an item that is linked nowhere: it
    /// throws.
    Bookmark GetParent() const;
    /// 1 for a top-level item.
    int GetIndent() const;
    /// Searches this item, those that follow it, and all below them, for exactly that title.
    Bookmark Find(const UString& title) const;

    // The item to add must be linked nowhere.

    void AddChild(const Bookmark& bookmark);
    Bookmark AddChild(const UString& title);
    void AddNext(const Bookmark& bookmark);
    Bookmark AddNext(const UString& title);
    void AddPrev(const Bookmark& bookmark);
    Bookmark AddPrev(const UString& title);
    /// The item keeps its children, and can be added again elsewhere.
    void Unlink();
    void Delete() { Unlink(); }

    bool IsOpen() const;
    void SetOpen(bool is_open);  ///< Only where there are children. With its first child, an item opens.
    /// Negative for a closed item.
    int GetOpenCount() const;

    UString GetTitle() const;
    SDF::Obj* GetTitleObj() const;
    void SetTitle(const UString& title);

    Action GetAction() const;
    void SetAction(const Action& action);
    void RemoveAction();

    /// 1 italic, 2 bold.
    int GetFlags() const;
    void SetFlags(int flags);
    void GetColor(double& r, double& g, double& b) const;
    void SetColor(double r, double g, double b);

private:
    SDF::Obj* GetItem() const;
    SDF::Obj* GetLinkableItem() const;
    Bookmark CreateAndAdd(const UString& title, void (Bookmark::*add)(const Bookmark&));

    SDF::Obj* mp_obj;
};

/// PDFDoc::GetFirstBookmark and PDFDoc::AddRootBookmark, for the library's own code that holds only the COS document.
Bookmark GetFirstBookmark(SDF::SDFDoc& doc);
void AppendTopLevelBookmark(SDF::SDFDoc& doc, const Bookmark& bookmark);

}  // namespace vnx::PDF
