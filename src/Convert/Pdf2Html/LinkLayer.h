#pragma once

#include <functional>
#include <optional>
#include <string>

#include "Markup/XmlWriter.h"
#include "PDF/Annots/Visibility.h"

namespace vnx::pdf2html {

/// Writes the links of a page, each over its area.
class LinkLayer {
public:
    struct Settings {
        bool external_links = false, internal_links = false;
        double scale = 1;  ///< pixels to a point
        const PDF::OCG::Context* layers = nullptr;
        std::function<std::string(int page_num)> get_page_file;
    };

    explicit LinkLayer(Settings settings) : m_settings(std::move(settings)) {}

    void Write(const PDF::Page& page, XmlWriter& out) const;

private:
    /// Empty for one that leads nowhere.
    std::string GetTarget(const PDF::Annot& annot) const;

    const Settings m_settings;
};

}  // namespace vnx::pdf2html
