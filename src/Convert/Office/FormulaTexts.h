#pragma once

#include <string>
#include <string_view>

#include "Convert/Office/OfficeInput.h"
#include "SDF/PrivateFolder.h"

namespace vnx::PDF::convert_detail {

/// LibreOffice reads the texts in formulas of Word and PowerPoint as its own commands: "P(A|B)" would become "P(A∨B)",
/// and "V" lose the index "in". On slides, it leaves out all that stand in text. What it shall read instead: a copy in
/// which they come out right, or the document itself if that needs or allows none.
OfficeInput KeepFormulaTexts(const SDF::PrivateFolder& folder, const std::string& path, std::string_view file);

}  // namespace vnx::PDF::convert_detail
