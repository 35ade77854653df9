#pragma once

#include <string>

#include "Convert/Office/OfficeInput.h"
#include "Platform/Program.h"

namespace vnx::PDF::convert_detail {

/// Makes a PDF file of the input, in the folder "out" of `folder`. The exit status says nothing. `document` is the path
/// of what the user has: of all his files, LibreOffice finds only those in that folder. Throws Common::IOException when
/// there is no LibreOffice.
Platform::ProgramResult RunLibreOffice(const SDF::PrivateFolder& folder, const std::string& document,
                                       const OfficeInput& input);

}  // namespace vnx::PDF::convert_detail
