#pragma once

#include <string>
#include <vector>

#include "Support/MakeDoc.h"

namespace vnx::Test {

/// The object in PDF syntax, references not followed except for the object itself; "none" for null.
/// Tokens stand one space apart, so that expectations don't depend on how tightly files are written.
std::string Syntax(const SDF::Obj* obj);

/// The decoded content of a stream, or of an array of them, with line ends shown as "|".
std::string ContentOf(const SDF::Obj* streams);

/// A flat document whose pages show the words "`prefix`1", "`prefix`2"... with a font and box that they inherit.
std::unique_ptr<PDF::PDFDoc> MakeNumberedPages(const std::string& prefix, int count);

/// The words of a file as pdftotext finds them, a space apart. A file that qpdf objects to gives its complaint.
std::string CheckedWords(const std::string& path);

/// The pixels of one page at 72 dpi, as pdftoppm draws them in grey: a byte each, rows from the top.
std::string PeerPixels(const std::string& path, int page = 1);

}  // namespace vnx::Test
