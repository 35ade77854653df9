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

/// Reports a container that PDF/A-1 finds too large. Later parts set no limit.
void CheckContainerSize(const Lexer& lexer, Obj::Type type, size_t size);

void CheckFileHeader(PDFAComplianceImpl& errors, std::string_view file_start, const std::optional<FileHeader>& header);
/// The lexer stands behind the number that follows "startxref".
void CheckFileEnd(PDFAComplianceImpl& errors, Lexer& lexer);
/// `oldest` is null for a file with one section.
void CheckTrailers(PDFAComplianceImpl& errors, const Obj& newest, const Obj* oldest);
/// Reads the object at that offset once more, for the white space around its keywords.
void CheckObjectSyntax(const Indirect& record, uint64_t offset);

}  // namespace vnx::SDF::PDFA
