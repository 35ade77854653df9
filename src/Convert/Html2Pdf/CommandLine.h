#pragma once

#include <optional>

#include "Convert/Html2Pdf/HTML2PDF.h"

namespace vnx::PDF {

/// A page, by its address or else as text, or a table of contents.
struct HTML2PDF::Source {
    WebPageSettings page = {};
    std::string address = {};
    std::string html = {};
    std::string picture = {};  ///< its address, where `html` was only made to show it
    std::optional<TOCSettings> contents = {};
};

struct HTML2PDF::CommandLine {
    std::vector<std::string> arguments;
    std::vector<std::string> environment;

    /// Writes the files that the source needs under `free_path`, with endings of their own.
    void Add(const Source& source, const std::string& free_path);

private:
    /// The argument that stands for the secret.
    std::string Hide(const std::string& secret);
};

}  // namespace vnx::PDF
