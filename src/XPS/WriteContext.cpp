#include "XPS/WriteContext.h"

#include <cstdio>

#include "Platform/Process.h"
#include "XPS/Package.h"

namespace vnx::xps {

namespace {

constexpr std::string_view e_name_separator = "@#$%";

}  // namespace

void WriteContext::ResetForXps() {
    SetPackageLayout(true);
    Platform::FillRandom(document_id);
    image_count = dictionary_count = font_count = profile_count = page_number = 0;
    source = nullptr;
}

void WriteContext::SetPackageLayout(bool is_for_xps) {
    is_xps = is_for_xps;
    const std::string resources = is_xps ? "/Documents/1/Resources/" : "";
    fonts_folder = resources + "Fonts/";
    resources_folder = is_xps ? resources + "Patterns/" : "Resources/";
    profiles_folder = resources + "Profiles/";
    images_folder = resources + "Images/";
    pages_folder = is_xps ? "/Documents/1/Pages/" : "Pages/";
    if (is_xps)
        return;
    text_folder = "Text/";
    thumbnails_folder = "Thumbs/";
    annotations_folder = "Annot/";
    structure_folder = "Struct/";
}

std::string WriteContext::NewPartName(PartKind kind) {
    const auto number = [](int& count) { return std::to_string(++count); };
    switch (kind) {
        case e_font:
            return fonts_folder + GetFontPartName(document_id, ++font_count);
        case e_jpeg:
            return images_folder + number(image_count) + ".jpg";
        case e_png:
            return images_folder + number(image_count) + ".png";
        case e_tiff:
            return images_folder + number(image_count) + ".tif";
        case e_dictionary:
            return resources_folder + number(dictionary_count) + ".dict";
        case e_profile:
            return profiles_folder + number(profile_count) + ".icc";
        default:
            return "";
    }
}

std::string WriteContext::MapPartName(const std::string& source_name, PartKind kind) {
    std::string name = source_name;
    if (!keeps_part_names) {
        const auto [mapped, is_new] = mapped_parts.try_emplace(source_name);
        if (is_new) {
            mapped->second = NewPartName(kind);
            pending_parts.push_back(source_name);
        }
        name = mapped->second;
    }
    AddResourceReference(name, page_number);
    return is_xps ? name : '/' + name;
}

WriteContext::PartKind WriteContext::GetImageKind(const std::string& source_name) const {
    const std::string type = source ? source->GetContentType(source_name) : "";
    if (source ? type == "image/jpeg" : source_name.ends_with("peg"))
        return e_jpeg;
    return !is_xps || (source ? type == "image/png" : source_name.ends_with("png")) ? e_png : e_tiff;
}

WriteContext::PartKind WriteContext::GetPartKind(std::string_view part_name) const {
    const std::string_view extension = part_name.substr(part_name.rfind('.') + 1);
    if (extension == "png")
        return part_name.starts_with(images_folder) ? e_png : e_thumbnail;
    if (extension == "xml")
        return part_name.starts_with(text_folder) ? e_other : e_xml;

    constexpr struct {
        std::string_view extension;
        PartKind kind;
    } kinds[] = {
        {"odttf", e_font      },
        {"otf",   e_font      },
        {"xaml",  e_page      },
        {"fpage", e_page      },
        {"jpg",   e_jpeg      },
        {"tif",   e_tiff      },
        {"dict",  e_dictionary},
        {"icc",   e_profile   },
    };
    for (const auto& known : kinds)
        if (extension == known.extension)
            return known.kind;
    return e_other;
}

void WriteContext::AddResourceReference(const std::string& part_name, int page) {
    if (listener)
        listener->AddReference(part_name, page);
}

std::string GetFontPartName(const std::array<uint8_t, 12>& id, int index) {
    char name[64];
    std::snprintf(name, sizeof name, "%02x%02x%02x%02x-%02x%02x-%02x%02x-%02x%02x-%02x%02x%08x.odttf", id[11], id[10],
                  id[9], id[8], id[7], id[6], id[5], id[4], id[3], id[2], id[1], id[0], static_cast<unsigned>(index));
    return name;
}

std::string JoinPartNames(std::string_view image, std::string_view profile) {
    return std::string(image).append(e_name_separator).append(profile);
}

void SplitPartNames(std::string_view joined, std::string& image, std::string& profile) {
    const size_t separator = joined.find(e_name_separator);
    image = joined.substr(0, separator);
    if (separator != joined.npos)
        profile = joined.substr(separator + e_name_separator.size());
}

}  // namespace vnx::xps
