#include "SDF/TempFile.h"

#include <charconv>
#include <optional>

#include "Common/Exception.h"
#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"
#include "Filters/MappedFile.h"
#include "Filters/StdFile.h"
#include "Platform/FileReplacement.h"
#include "Platform/FileSystem.h"
#include "Platform/Process.h"

namespace vnx::SDF {
namespace {

std::string AsExtension(const char* extension) {
    const std::string text = extension ? extension : "";
    if (text.empty() || text.find_first_of("*/\\?<>:\"") != std::string::npos)
        return {};
    return text.starts_with('.') ? text : '.' + text;
}

/// Takes "NUMBER-" off the front.
std::optional<uint64_t> TakeNumber(std::string_view& text) {
    uint64_t number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (error != std::errc() || end == text.end() || *end != '-')
        return std::nullopt;
    text.remove_prefix(end + 1 - text.begin());
    return number;
}

std::optional<uint32_t> GetOwnerProcess(std::string_view name, std::string_view prefix) {
    if (!name.starts_with(prefix) || !name.substr(prefix.size()).starts_with('-'))
        return std::nullopt;
    name.remove_prefix(prefix.size() + 1);
    const std::optional<uint64_t> process_id = TakeNumber(name);
    if (!process_id || *process_id > INT32_MAX || !TakeNumber(name))
        return std::nullopt;
    return static_cast<uint32_t>(*process_id);
}

}  // namespace

std::string DescribeTempFailure() {
    const std::string reason = Platform::FormatSystemError();
    return Platform::GetTempFolder() + ": " + reason + ". Corvix::SetTempPath chooses another folder.";
}

TempFile::TempFile() = default;

TempFile::~TempFile() { Close(); }

const UString& TempFile::GetTempFilePath(const char* extension) {
    if (m_path.Empty()) {
        m_system_path = Platform::GetTempFolder() + "/Vnx-" + Platform::GetProcessIdentity().text + '-' +
                        Platform::NewUuid() + AsExtension(extension);
        m_path = UString::FromUtf8(m_system_path);
    }
    return m_path;
}

void TempFile::OpenTempFile() {
    if (mp_file)
        return;
    GetTempFilePath();
    mp_file = Platform::File::Open(m_system_path, Platform::File::e_create_private);
    VNX_CHECK_AS(Common::IOException, mp_file,
                 "Could not open a temporary file. Make sure to close unused documents. " + DescribeTempFailure());
    mp_file->TryLock();
}

std::unique_ptr<Filters::Filter> TempFile::GetInputFilter() {
    OpenTempFile();
    return std::make_unique<Filters::MappedFile>(mp_file, m_path);
}

std::unique_ptr<Filters::Filter> TempFile::GetOutputFilter() {
    OpenTempFile();
    return std::make_unique<Filters::StdFile>(mp_file);
}

bool TempFile::CopyTo(const UString& target) {
    m_error_text = {};
    try {
        const auto input = GetInputFilter();
        Platform::FileReplacement replacement(target.ConvertToUtf8());
        Filters::StdFile output(replacement.GetFile());
        Filters::FilterReader reader(*input);
        Filters::FilterWriter writer(output);
        writer.WriteFilter(reader);
        writer.Flush();
        replacement.Commit();
        return true;
    } catch (const Common::Exception& error) {
        m_error_text = UString(error.GetMessage()) + ": \"" + m_path + "\", \"" + target + "\"";
        return false;
    }
}

bool TempFile::Close() {
    mp_file.reset();
    return m_path.Empty() || Platform::Remove(m_system_path);
}

void RemoveStaleTempFiles(std::initializer_list<std::string_view> prefixes) {
    const std::string folder = Platform::GetTempFolder();
    for (const std::string& name : Platform::ListFolder(folder, prefixes)) {
        std::optional<uint32_t> process_id;
        for (const std::string_view prefix : prefixes)
            if (!process_id)
                process_id = GetOwnerProcess(name, prefix);
        if (!process_id || Platform::GetProcessStartTime(*process_id) != 0)
            continue;
        // A process in another container that shares the folder can't be seen, but its lock can.
        const std::string path = folder + '/' + name;
        if (Platform::IsOwnedByUser(path) && !Platform::IsLocked(path))
            Platform::Remove(path);
    }
}

}  // namespace vnx::SDF
