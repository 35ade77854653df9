#pragma once

#include <initializer_list>
#include <string>

#include "PDF/PDFDoc.h"

namespace vnx::Test {

/// What of a document couldn't be read or drawn, a line each.
std::string NotesOf(const PDF::PDFDoc& doc);

/// A place on a square page of 100 units, from its top left corner, and how bright it is: from 0 for black to 10 for
/// white.
struct Shade {
    int x, y, brightness;
};

/// Draws the page with another program.
void ExpectShades(const std::string& what, const std::string& path, std::initializer_list<Shade> shades, int page = 1);

}  // namespace vnx::Test
