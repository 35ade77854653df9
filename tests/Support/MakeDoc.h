#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "PDF/PDFDoc.h"
#include "SDF/Obj.h"
#include "Support/Files.h"
#include "Support/MakeFile.h"

namespace vnx::Test {

/// Writes a file around the objects, as `MakeFile` does, and opens it.
std::unique_ptr<PDF::PDFDoc> MakeDoc(const std::vector<std::string>& objects, std::string_view trailer = "");

/// Saves the document as "saved.pdf" in the folder and returns that path.
std::string SaveIn(const TempFolder& folder, PDF::PDFDoc& doc, unsigned flags = 0);

}  // namespace vnx::Test
