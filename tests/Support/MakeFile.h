#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vnx::Test {

/// The bytes of a sound PDF file whose objects 1, 2, ... are the given ones, the first being the catalog.
/// An object that is empty or begins with "/" is a dictionary's entries and gets its "<<" and ">>" here;
/// every other is written as it stands. `trailer` holds further entries of the trailer.
std::string MakeFile(const std::vector<std::string>& objects, std::string_view trailer = "");

/// A stream object for `MakeFile`, with the right /Length beside the given entries.
std::string Stream(std::string_view entries, std::string_view data);

/// The objects of a document with one page: 1 catalog, 2 page tree, 3 page, 4 content, then `more` from 5 on.
/// The page tree holds /MediaBox [0 0 100 100]; `page_entries` may give the page its own.
std::vector<std::string> OnePage(std::string_view content, std::string_view resources = "",
                                 const std::vector<std::string>& more = {}, std::string_view page_entries = "");

}  // namespace vnx::Test
