#pragma once

#include <memory>
#include <string_view>

#include "PDF/Annot.h"

namespace vnx::PDF {

/// What a viewer remembers for its user from one day to the next: which bars and panels are shown, and how new
/// annotations look. Only the window's thread uses it.
class VNX_API PDFViewCtrlConfig {
public:
    enum Panels : uint32_t { e_bookmarks = 1, e_layers = 2, e_thumbnails = 4 };

    PDFViewCtrlConfig();
    ~PDFViewCtrlConfig();

    void Save(const UString& path);
    /// A file that can't be read, or is something else, changes nothing and throws.
    void Load(const UString& path);

    /// The model for new annotations of a kind. That is a subtype such as "Square", or one of "Arrow",
    /// "FreeTextCallout", "Typewriter", "Button", "CheckBox", "RadioButton", "ComboBox", "ListBox" and "TextField".
    Annot GetDefaultAnnot(std::string_view kind);
    /// Keeps a copy of its look, without what it says and where it lies. Its upper right corner tells its size.
    void SetDefaultAnnot(std::string_view kind, const Annot& annot);
    /// A new annotation after the model, dated now. Its place and its appearance are up to the caller, and it is as yet
    /// on no page.
    Annot CreateAnnot(std::string_view kind, SDF::SDFDoc& doc);

    bool GetShowMenuBar() const { return m_settings.m_show_menu_bar; }
    void SetShowMenuBar(bool show) { m_settings.m_show_menu_bar = show; }
    bool GetShowNavToolbar() const { return m_settings.m_show_nav_toolbar; }
    void SetShowNavToolbar(bool show) { m_settings.m_show_nav_toolbar = show; }
    bool GetShowToolbar() const { return m_settings.m_show_toolbar; }
    void SetShowToolbar(bool show) { m_settings.m_show_toolbar = show; }
    bool GetShowStatusBar() const { return m_settings.m_show_status_bar; }
    void SetShowStatusBar(bool show) { m_settings.m_show_status_bar = show; }
    /// In pixels, between the panels and the pages.
    int GetSashPosition() const { return m_settings.m_sash_position; }
    void SetSashPosition(int position) { m_settings.m_sash_position = position; }
    /// Of one thumbnail, in pixels.
    int GetThumbnailArea() const { return m_settings.m_thumbnail_area; }
    void SetThumbnailArea(int area) { m_settings.m_thumbnail_area = area; }
    /// `Panels` that may be shown.
    uint32_t GetEnabledPanels() const { return static_cast<uint32_t>(m_settings.m_enabled_panels); }
    void SetEnabledPanels(uint32_t panels) { m_settings.m_enabled_panels = static_cast<int>(panels); }
    /// On the screen. It is kept for the host's sake: the viewer never moves the host's window.
    void SetWindowRect(const CommonRect& rect);

private:
    struct Settings {
        bool m_show_menu_bar = true, m_show_nav_toolbar = true, m_show_toolbar = true, m_show_status_bar = true;
        int m_sash_position = 100, m_thumbnail_area = 5000, m_enabled_panels = 0xffff;
        int m_winpos_x1 = 100, m_winpos_y1 = 100, m_winpos_x2 = 700, m_winpos_y2 = 600;
    };
    /// A value that the file holds under the name of its member.
    struct Entry {
        const char* name;
        bool Settings::*flag;
        int Settings::*number;
    };
    static const Entry entries[];

    /// What is missing stays as it is.
    Settings ReadSettings(const SDF::Obj& storage) const;

    std::unique_ptr<SDF::SDFDoc> mp_doc;  ///< The file: its trailer holds all.
    Settings m_settings;
};

}  // namespace vnx::PDF
