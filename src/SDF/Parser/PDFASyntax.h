#pragma once

#include <optional>

#include "SDF/Obj.h"
#include "SDF/Parser/FileHeader.h"

namespace vnx::SDF {
class Lexer;
class PDFAComplianceImpl;
}  // namespace vnx::SDF

// What PDF/A asks of the layout of a file. Violations are recorded, and never stop the reading.
namespace vnx::SDF::PDFA {

/// The largest containers that it allows, in objects and in content streams alike.
inline constexpr size_t e_max_array_size = 8191, e_max_dict_size = 4095;

void CheckFileHeader(PDFAComplianceImpl& errors, std::string_view file_start, const std::optional<FileHeader>& header);
/// The lexer stands behind the number that follows "startxref".
void CheckFileEnd(PDFAComplianceImpl& errors, Lexer& lexer);
/// `oldest` is null for a file with one section.
void CheckTrailers(PDFAComplianceImpl& errors, const Obj& newest, const Obj* oldest);
/// Reads the object at that offset once more, for the white space around its keywords.
void CheckObjectSyntax(const Indirect& record, uint64_t offset);

}  // namespace vnx::SDF::PDFA
