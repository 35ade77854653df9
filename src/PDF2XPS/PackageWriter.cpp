#include "PDF2XPS/PackageWriter.h"

#include <algorithm>
#include <filesystem>

#include "Common/Exception.h"
#include "Filters/FlateEncode.h"
#include "Filters/StdFile.h"

namespace vnx::pdf2xps {
namespace {

bool HasExtension(const std::string& name, std::initializer_list<std::string_view> extensions) {
    return std::ranges::any_of(extensions, [&](std::string_view extension) { return name.ends_with(extension); });
}

}  // namespace

Filters::FilterWriter& PackageWriter::BeginPart(const std::string& name) {
    const std::string relative_name = name.substr(name.starts_with('/'));
    const bool is_picture = HasExtension(relative_name, {".png", ".jpg", ".tif"});
    if (!m_folder) {
        Filters::zip::FileEntry entry{.name = relative_name};
        entry.SetCurrentTime();
        m_archive.SetMethod(is_picture ? Filters::zip::e_stored : Filters::zip::e_deflated);
        m_archive.AddEntry(entry);
        m_writer.AttachFilter(m_archive);
        return m_writer;
    }

    m_last_path = *m_folder + '/' + relative_name;
    std::error_code failure;
    std::filesystem::create_directories(std::filesystem::path(m_last_path).parent_path(), failure);
    VNX_CHECK(!failure, "Failed to create output directory");
    mp_file = std::make_unique<Filters::StdFile>(UString::FromUtf8(m_last_path), Filters::StdFile::e_write_mode);
    if (!is_picture && !HasExtension(relative_name, {".otf"}))
        mp_file = std::make_unique<Filters::FlateEncode>(std::move(mp_file), -1, Filters::FlateEncode::e_default_size,
                                                         /*raw=*/true);
    m_writer.AttachFilter(*mp_file);
    return m_writer;
}

void PackageWriter::EndPart() {
    if (m_folder) {
        m_writer.FlushAll();
        mp_file.reset();
    } else {
        m_writer.Flush();
        m_archive.CloseEntry();
    }
}

void PackageWriter::RemoveLastPart() {
    if (m_folder) {
        mp_file.reset();
        std::error_code ignored;
        std::filesystem::remove(m_last_path, ignored);
    } else {
        m_writer.Flush();
        m_archive.RemoveLastEntry();
    }
}

void PackageWriter::AddResourceReference(const std::string& name, int page) {
    if (mp_listener)
        mp_listener->AddReference(name, page);
}

uint64_t PackageWriter::Finish() { return m_folder ? 0 : m_archive.Finish(); }

}  // namespace vnx::pdf2xps
