#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "PDF/Text/MaskedText.h"
#include "PDF2XPS/PageMarkup.h"
#include "PDF2XPS/PageOptions.h"
#include "PDF2XPS/Resources/ImageParts.h"
#include "PDF2XPS/Resources/ResourceParts.h"

namespace vnx::pdf2xps {

struct SharedPattern;
/// Of the whole document: see `PaintWriter`.
using PatternParts = std::map<std::string, std::shared_ptr<SharedPattern>>;

/// What all share who write the content of a page.
struct PageState {
    const PageOptions& options;
    xps::WriteContext& context;
    ResourceParts& parts;
    ImageParts& images;
    PatternParts& patterns;
    PageMarkup markup{context};
    std::optional<PDF::MaskedText> masked_text = std::nullopt;  ///< of the present page

    bool simulates_overprint = false;
    /// Whether the content of a luminosity mask is written: colours become opacities.
    bool is_in_luminosity = false;
    /// Something was met that markup can't show: a picture must be laid over the page.
    bool needs_overlay = false;
    uint32_t element_count = 0;
};

}  // namespace vnx::pdf2xps
