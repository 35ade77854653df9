#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <string_view>

#include "Common/Export.h"

namespace vnx::xps {

struct ColorWriter;
class Package;

/// Is told which parts of a package a page uses.
struct ResourceReferenceInfo {
    virtual ~ResourceReferenceInfo() = default;
    virtual void AddReference(const std::string& part_name, int page_number) = 0;
    virtual void RemoveReferences(int page_number) = 0;
};

/// What everybody who writes markup must know: what kind of package it goes into, and how the parts there are called.
struct VNX_API WriteContext {
    enum PartKind {
        e_page,
        e_font,
        e_jpeg,
        e_png,
        e_tiff,
        e_dictionary,
        e_profile,
        e_other,
        e_thumbnail,
        e_xml  ///< outside the text folder
    };

    /// For an XPS package.
    WriteContext() { ResetForXps(); }

    /// Numbers parts from 1 again, and draws a new document id.
    void ResetForXps();
    /// Changes the folders only. Without XPS they are those of a package for the web viewer.
    void SetPackageLayout(bool is_for_xps);

    /// Empty for kinds that aren't numbered.
    std::string NewPartName(PartKind kind);
    /// What a part of the source is called in the package being written.
    std::string MapPartName(const std::string& source_name, PartKind kind);
    PartKind GetImageKind(const std::string& source_name) const;
    PartKind GetPartKind(std::string_view part_name) const;
    void AddResourceReference(const std::string& part_name, int page);

    bool is_xps = true;             ///< fixed-page markup; else XAML for the web viewer
    bool is_open_xps = false;       ///< with the addresses of OpenXPS
    bool keeps_part_names = false;  ///< MapPartName changes nothing
    const Package* source = nullptr;
    ColorWriter* color_writer = nullptr;
    ResourceReferenceInfo* listener = nullptr;
    int page_number = 0;

    /// Set when an opacity mask is written that viewers for the web may not show.
    bool has_opacity_mask = false;

    std::string fonts_folder, resources_folder, profiles_folder, images_folder, pages_folder, text_folder,
        annotations_folder, thumbnails_folder, structure_folder;

    std::deque<std::string> pending_parts;            ///< of the source, to be copied
    std::map<std::string, std::string> mapped_parts;  ///< from names in the source

    std::array<uint8_t, 12> document_id{};
    int image_count = 0, dictionary_count = 0, font_count = 0, profile_count = 0;
};

/// The name of a hidden font, which is its key.
std::string GetFontPartName(const std::array<uint8_t, 12>& document_id, int index);

// An image and its colour profile under one name.
std::string JoinPartNames(std::string_view image, std::string_view profile);
void SplitPartNames(std::string_view joined, std::string& image, std::string& profile);

}  // namespace vnx::xps
