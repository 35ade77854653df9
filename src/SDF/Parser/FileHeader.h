#pragma once

#include <optional>
#include <string>

namespace vnx::SDF {

class DocImpl;

/// The line that opens a file: "%PDF-1.7", "%FDF-1.2".
struct FileHeader {
    std::string text;
    uint64_t offset = 0;
    uint32_t first_obj_num = 0;  ///< The first number after it; 0 for none.
};

/// Looks at the first `range` bytes.
std::optional<FileHeader> FindFileHeader(const DocImpl& doc, size_t range);

/// Up to `size` bytes of the document's file.
std::string ReadFilePart(const DocImpl& doc, uint64_t offset, size_t size);

/// The first number in the text; 0 for none.
uint32_t FindFirstNumber(std::string_view text);

}  // namespace vnx::SDF
