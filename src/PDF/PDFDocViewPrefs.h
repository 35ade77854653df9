#pragma once

#include "Common/Export.h"
#include "PDF/Page.h"

namespace vnx::PDF {

class Destination;

/// How a viewer should present the document when it opens it. A light handle over the catalog.
class VNX_API PDFDocViewPrefs {
public:
    /// Callers store the values of these enumerations: never renumber them.
    enum PageMode { e_UseNone, e_UseThumbs, e_UseBookmarks, e_FullScreen, e_UseOC, e_UseAttachments };
    enum PageLayout {
        e_Default,
        e_SinglePage,
        e_OneColumn,
        e_TwoColumnLeft,
        e_TwoColumnRight,
        e_TwoPageLeft,
        e_TwoPageRight
    };
    enum ViewerPref { e_HideToolbar, e_HideMenubar, e_HideWindowUI, e_FitWindow, e_CenterWindow, e_DisplayDocTitle };

    explicit PDFDocViewPrefs(SDF::Obj* catalog) : mp_catalog(catalog) {}

    /// The dictionary of viewer preferences; null until one of its entries is set.
    SDF::Obj* GetSDFObj() const;

    /// Replaces the document's open action, unless `dest` is not valid.
    void SetInitialPage(const Destination& dest);

    PageMode GetPageMode() const;
    void SetPageMode(PageMode mode);
    PageLayout GetLayoutMode() const;
    void SetLayoutMode(PageLayout layout);
    bool GetPref(ViewerPref pref) const;
    void SetPref(ViewerPref pref, bool value);

    /// The mode after leaving full screen, which therefore can't be e_FullScreen.
    PageMode GetNonFullScreenPageMode() const;
    void SetNonFullScreenPageMode(PageMode mode);

    /// True for left to right.
    bool GetDirection() const;
    void SetDirection(bool left_to_right);

    Page::Box GetViewArea() const { return GetBox("ViewArea"); }
    void SetViewArea(Page::Box box) { SetName("ViewArea", GetBoxName(box)); }
    Page::Box GetViewClip() const { return GetBox("ViewClip"); }
    void SetViewClip(Page::Box box) { SetName("ViewClip", GetBoxName(box)); }
    Page::Box GetPrintArea() const { return GetBox("PrintArea"); }
    void SetPrintArea(Page::Box box) { SetName("PrintArea", GetBoxName(box)); }
    Page::Box GetPrintClip() const { return GetBox("PrintClip"); }
    void SetPrintClip(Page::Box box) { SetName("PrintClip", GetBoxName(box)); }

private:
    SDF::Obj* FindEntry(const char* key) const;
    Page::Box GetBox(const char* key) const;
    void SetName(const char* key, const char* name);

    SDF::Obj* mp_catalog;
};

}  // namespace vnx::PDF
