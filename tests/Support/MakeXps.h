#pragma once

#include <map>
#include <string>
#include <vector>

namespace vnx::Test {

/// Parts by their names, such as "/Documents/1/Pages/1.fpage".
using Parts = std::map<std::string, std::string>;

/// The bytes of a ZIP archive that holds these parts and nothing else.
std::string MakePackage(const Parts& parts);

/// The bytes of a sound XPS file with these pages, "/1.fpage" and so on, in the document "/1.fdoc" that "/1.fdseq"
/// names. Each is the content of a page of 100 units square, or a whole FixedPage element. `more` adds parts, or takes
/// the place of those made here. Fonts end in ".ttf" or ".odttf".
std::string MakeXps(const std::vector<std::string>& pages, const Parts& more = {});

}  // namespace vnx::Test
