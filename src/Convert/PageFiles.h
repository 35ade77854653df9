#pragma once

#include <string>

#include "Common/UString.h"

namespace vnx::PDF::convert_detail {

/// The names of files that hold a page each: "folder/report-07.emf" for page 7, where "folder/report.emf" was asked for
/// and the document has more than ten pages.
class PageFiles {
public:
    PageFiles(const UString& path, int page_count);

    const std::string& GetFolder() const { return m_folder; }
    /// The name without folder and extension.
    const std::string& GetBaseName() const { return m_base_name; }
    /// Such as "-07"; empty for the only page.
    std::string GetSuffix(int page) const;
    std::string GetPath(int page, const std::string& extension) const;

private:
    std::string m_folder = ".";
    std::string m_base_name;
    int m_page_count;
};

}  // namespace vnx::PDF::convert_detail
