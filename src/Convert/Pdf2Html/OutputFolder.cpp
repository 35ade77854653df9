#include "Convert/Pdf2Html/OutputFolder.h"

#include <filesystem>

#include "Common/Exception.h"
#include "Common/PathKey.h"
#include "Filters/WriteFileSafely.h"

namespace vnx::pdf2html {

void CreateFolder(const UString& path) {
    const std::string folder = Common::ToPath(path);
    std::error_code error;
    std::filesystem::create_directory(folder, error);
    VNX_CHECK_AS(Common::IOException, std::filesystem::is_directory(folder, error),
                 "Could not create directory " + folder);
}

void WriteIntoFolder(const UString& folder, const std::string& path, std::span<const uint8_t> content,
                     const std::function<void()>& before_replacing) {
    for (size_t end = path.find('/'); end != path.npos; end = path.find('/', end + 1))
        CreateFolder(folder + UString::FromUtf8("/" + path.substr(0, end)));
    Filters::WriteFileSafely(folder + UString::FromUtf8("/" + path), [&](Filters::FilterWriter& out) {
        out.WriteBuffer(content);
        out.Flush();
        if (before_replacing)
            before_replacing();
    });
}

}  // namespace vnx::pdf2html
