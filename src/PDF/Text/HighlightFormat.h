#pragma once

#include <set>
#include <string>
#include <string_view>

#include "PDF/Highlights.h"

/// The highlights XML, which is no real XML: its values have no quotes and most tags no end.
///
///     <XML> <Body units=characters version=2> <Highlight> <loc pg=0 pos=5 len=3> </Highlight> </Body> </XML>
///
/// Its pages count from 0.
namespace vnx::PDF {

/// Entries without a page are left out.
std::string FormatHighlights(const std::set<Highlights::Highlight>& entries);

/// Adds the entries up to the first "</H", and skips what it doesn't know. Throws only for units other than characters.
void ParseHighlightFormat(std::string_view text, std::set<Highlights::Highlight>& entries);

}  // namespace vnx::PDF
