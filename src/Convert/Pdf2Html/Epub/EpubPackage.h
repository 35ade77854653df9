#pragma once

#include <memory>
#include <span>
#include <string>

#include "Common/UString.h"

namespace vnx::pdf2html {

/// Where the files of a book go.
class EpubPackage {
public:
    virtual ~EpubPackage() = default;

    virtual void Write(const std::string& name, std::span<const uint8_t> content, bool compress = true) = 0;
    /// The book is complete.
    virtual void Finish() {}

    /// A folder with the files in it.
    static std::unique_ptr<EpubPackage> CreateFolder(const UString& path);
    /// One file, which takes its place when it is finished. Its name gets the ending .epub.
    static std::unique_ptr<EpubPackage> CreatePacked(const UString& path);
};

}  // namespace vnx::pdf2html
