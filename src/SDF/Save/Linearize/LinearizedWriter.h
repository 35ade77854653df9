#pragma once

#include "SDF/Save/SaveRequest.h"
#include "SDF/Save/SavedFile.h"

namespace vnx::SDF {

/// Writes the document as a linearized file (ISO 32000-1, annex F). `output` is empty and can seek.
void SaveLinearized(DocImpl& doc, const SaveRequest& request, SavedFile& file, Filters::Filter& output);

}  // namespace vnx::SDF
