#pragma once

#include <vector>

#include "Common/Hook.h"
#include "PDF/Page.h"

namespace vnx::SDF {
class SDFDoc;
}

/// What the document model asks of the rooms and layers above it.
namespace vnx::PDF::ModelHooks {

/// The thumbnail that a progressive download has brought for a page, or null.
inline Common::Hook<SDF::Obj*(Page page)> find_downloaded_thumb;

/// Whether the document's metadata say that it is PDF/A, where all fonts are embedded.
inline Common::Hook<bool(const SDF::SDFDoc& doc)> is_pdfa;

/// Takes over the values and comments of a form data file.
inline Common::Hook<void(SDF::SDFDoc& doc, const std::vector<uint8_t>& file)> import_form_data;

}  // namespace vnx::PDF::ModelHooks
