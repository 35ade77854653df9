#pragma once

#include <string>
#include <string_view>

#include "SDF/PrivateFolder.h"

namespace vnx::PDF::convert_detail {

/// LibreOffice reads the texts in formulas of Word and PowerPoint as its own commands: "P(A|B)" would become "P(A∨B)",
/// and "V" lose the index "in". The path of a copy in which they stay texts, or the given one of a document that needs
/// none.
std::string KeepFormulaTexts(const SDF::PrivateFolder& folder, const std::string& path, std::string_view file);

}  // namespace vnx::PDF::convert_detail
