#include "Convert/PageFiles.h"

#include "Common/PathKey.h"

namespace vnx::PDF::convert_detail {

PageFiles::PageFiles(const UString& path, int page_count)
    : m_base_name(Common::ToPath(path)), m_page_count(page_count) {
    if (const size_t separator = m_base_name.find_last_of("/\\"); separator != std::string::npos) {
        m_folder = m_base_name.substr(0, separator);
        m_base_name.erase(0, separator + 1);
    }
    m_base_name.erase(std::min(m_base_name.rfind('.'), m_base_name.size()));
}

std::string PageFiles::GetSuffix(int page) const {
    if (m_page_count < 2)
        return "";
    const size_t width = std::to_string(m_page_count - 1).size();  // pages 1 to 10 still have one digit
    const std::string number = std::to_string(page);
    return '-' + std::string(width - std::min(width, number.size()), '0') + number;
}

std::string PageFiles::GetPath(int page, const std::string& extension) const {
    return m_folder + '/' + m_base_name + GetSuffix(page) + extension;
}

}  // namespace vnx::PDF::convert_detail
