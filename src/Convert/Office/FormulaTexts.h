#pragma once

#include <string_view>

#include "Convert/Office/OfficeInput.h"

namespace vnx::PDF::convert_detail {

/// LibreOffice reads the texts in formulas of Word and PowerPoint as its own commands: "P(A|B)" would become "P(A∨B)",
/// and "V" lose the index "in". Where there are any, `input` gets their number, and the path of a copy in which they
/// stay texts.
void KeepFormulaTexts(const SDF::PrivateFolder& folder, std::string_view file, OfficeInput& input);

}  // namespace vnx::PDF::convert_detail
