#pragma once

#include <string>

namespace vnx::pdf2html {

/// One file of a book, as the book's own list has it. Callers rely on this name: never mend it.
struct ManfiestItem {
    std::string id;
    std::string href;        ///< from the folder that holds the list
    std::string properties;  ///< mostly empty
    bool in_spine = false;   ///< a page, read in the order of the list
};

/// By the ending, in any letter case. Throws for a file that readers needn't understand.
const char* GetCoreMediaType(const std::string& href);

}  // namespace vnx::pdf2html
