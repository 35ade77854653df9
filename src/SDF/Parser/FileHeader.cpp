#include "SDF/Parser/FileHeader.h"

#include <charconv>

#include "Filters/FilterReader.h"
#include "SDF/DocImpl.h"

namespace vnx::SDF {
namespace {

constexpr std::string_view e_digits = "0123456789";
constexpr std::string_view e_letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
constexpr size_t e_max_header_size = 30;

/// The size of "%", letters, "-", digits, ".", digits at the start of the text, or 0.
size_t MatchHeader(std::string_view text) {
    const struct {
        char lead;
        std::string_view run;
    } parts[] = {
        {'%', e_letters},
        {'-', e_digits },
        {'.', e_digits }
    };

    size_t size = 0;
    for (const auto& part : parts) {
        const size_t end = text.find_first_not_of(part.run, size + 1);
        if (end == std::string_view::npos || text[size] != part.lead || end == size + 1)
            return 0;
        size = end;
    }
    return size <= e_max_header_size ? size : 0;
}

}  // namespace

std::optional<FileHeader> FindFileHeader(const DocImpl& doc, size_t range) {
    const std::string start = ReadFilePart(doc, 0, range);
    for (size_t offset = start.find('%'); offset != std::string::npos; offset = start.find('%', offset + 1)) {
        const std::string_view rest = std::string_view(start).substr(offset);
        if (const size_t size = MatchHeader(rest))
            return FileHeader{std::string(rest.substr(0, size)), offset, FindFirstNumber(rest.substr(size))};
    }
    return std::nullopt;
}

std::string ReadFilePart(const DocImpl& doc, uint64_t offset, size_t size) {
    if (offset >= doc.GetInputSize())
        return {};
    const auto input = doc.CreateInputIterator();
    input->Seek(static_cast<int64_t>(offset));
    std::string part(size, '\0');
    part.resize(Filters::FilterReader(*input).Read(part.data(), size));
    return part;
}

uint32_t FindFirstNumber(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_of(e_digits), text.size()));
    uint32_t number = 0;
    std::from_chars(text.begin(), text.end(), number);
    return number;
}

}  // namespace vnx::SDF
