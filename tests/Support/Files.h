#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace vnx::Test {

/// A new folder that goes away, with all that is in it, when this does.
class TempFolder {
public:
    TempFolder();
    ~TempFolder();

    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    const std::string& GetPath() const { return m_path; }

    /// The path of an entry of the folder.
    std::string operator/(std::string_view name) const { return m_path + '/' + std::string(name); }

    /// Returns the path of the file written.
    std::string Write(std::string_view name, std::string_view bytes) const;

private:
    std::string m_path;
};

std::string ReadFile(const std::string& path);

/// The path of a fixture in tests/data.
std::string DataPath(std::string_view name);

inline std::span<const uint8_t> AsBytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

inline std::string AsText(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }

}  // namespace vnx::Test
