/*
 * Gives tests a scratch folder, whole-file reading and writing, and fixture paths.
 */
#include "Support/Files.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace vnx::Test {

TempFolder::TempFolder() : m_path(std::filesystem::temp_directory_path() / "corvix-test-XXXXXX") {
    // Replaces the six X in place, so `m_path` then holds the real name.
    if (!mkdtemp(m_path.data()))
        throw std::runtime_error("can't make " + m_path);
}

TempFolder::~TempFolder() {
    // With an error code, a failed removal doesn't throw out of the destructor.
    std::error_code ignored;
    std::filesystem::remove_all(m_path, ignored);
}

std::string TempFolder::Write(std::string_view name, std::string_view bytes) const {
    const std::string path = *this / name;
    // Flushing within the condition makes errors of buffered writes show up here.
    if (!(std::ofstream(path, std::ios::binary) << bytes << std::flush))
        throw std::runtime_error("can't write " + path);
    return path;
}

std::string ReadFile(const std::string& path) {
    const std::ifstream file(path, std::ios::binary);
    if (!file)
        throw std::runtime_error("can't read " + path);
    std::ostringstream bytes;
    bytes << file.rdbuf();
    return std::move(bytes).str();
}

std::string DataPath(std::string_view name) { return CORVIX_TEST_DATA "/" + std::string(name); }

}  // namespace vnx::Test
