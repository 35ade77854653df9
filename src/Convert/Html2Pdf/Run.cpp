#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <sstream>
#include <utility>

#include "Common/Exception.h"
#include "Common/PathKey.h"
#include "Convert/Convert.h"
#include "Convert/Html2Pdf/CommandLine.h"
#include "Convert/Html2Pdf/PageRepair.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDocInfo.h"
#include "Platform/Program.h"
#include "SDF/Damage.h"
#include "SDF/PrivateFolder.h"

namespace vnx::PDF {
namespace {

const std::string e_module_name = "html2pdf";

std::mutex module_mutex;
auto& module_path = *new std::string;  // empty: beside the library

std::string GetModulePath() {
    const std::scoped_lock lock(module_mutex);
    const std::string path =
        module_path.empty()
            ? (std::filesystem::path(Common::ToPath(Corvix::GetInstance())).parent_path() / e_module_name).string()
            : module_path;
    return Platform::IsFolder(path) ? path + "/" + e_module_name : path;
}

/// What a reader should know of the pages, by what the program said.
void NoteMissingParts(const PDFDoc& doc, const std::string& log) {
    constexpr std::string_view parts[] = {
        "Failed to load frame",
        "Failed to load image",
        "Failed to load letters",
        "Failed to load stylesheet",
        "Stopped ",
        "Without Landlock",
    };
    bool has_refused_scripts = false;
    std::istringstream lines(log);
    for (std::string line; std::getline(lines, line);) {
        const bool is_part = std::ranges::any_of(parts, [&](auto start) { return line.starts_with(start); });
        // Few pages look different without scripts, and many have a dozen: one line tells enough. Those that the web
        // doesn't have, no reader has seen.
        const bool is_refused = line.find("': the page may not ") != line.npos;
        if (is_part || (is_refused && !std::exchange(has_refused_scripts, true)))
            SDF::NoteDamage(doc.GetSDFDoc(), {line});
    }
}

}  // namespace

void HTML2PDF::SetModulePath(const UString& path) {
    const std::scoped_lock lock(module_mutex);
    module_path = Common::ToPath(path);
}

UString HTML2PDF::GetModule() {
    const std::string path = GetModulePath();
    VNX_CHECK(Platform::IsRegularFile(path),
              "Failed to find " + e_module_name +
                  ". You can set the module location manually using SetModulePath, or place it in the same folder as "
                  "the Corvix library.");
    return UString::FromUtf8(path);
}

bool HTML2PDF::IsModuleAvailable() {
    const std::string path = GetModulePath();
    if (!Platform::IsRegularFile(path))
        return false;
    try {
        // Called without arguments it says how to call it, or else what it misses on this machine.
        return !Platform::RunProgram({.command = {path}}).errors.starts_with("unavailable: ");
    } catch (const Common::IOException&) {
        return false;
    }
}

void HTML2PDF::Report(const std::string& text) {
    m_log += text;
    if (!m_quiet) {
        std::fputs(text.c_str(), stdout);
        std::fflush(stdout);
    }
}

void HTML2PDF::ReadHTTPErrorCode() {
    constexpr std::string_view marker = "http error";
    m_http_error_code = 0;
    size_t place = m_log.find(marker);
    if (place == m_log.npos)
        return;
    place = m_log.find_first_of("0123456789", place + marker.size());
    if (place != m_log.npos)
        m_http_error_code = std::atoi(m_log.c_str() + place);
}

void HTML2PDF::RunModule(const CommandLine& command) {
    Platform::Program program;
    program.command = {Common::ToPath(GetModule())};
    program.command.insert(program.command.end(), command.arguments.begin(), command.arguments.end());
    program.environment = command.environment;
    program.time_limit = std::chrono::hours(24);  // pages may be many
    program.listener = [&](std::string_view text) { Report(std::string(text)); };
    const Platform::ProgramResult run = Platform::RunProgram(program);

    char status[16] = "unknown";
    if (run.status)
        std::snprintf(status, sizeof status, *run.status == 0 ? "%X" : "0X%X", static_cast<unsigned>(*run.status));
    Report("Exit code: " + std::string(status) + "\n");
    ReadHTTPErrorCode();
}

bool HTML2PDF::Convert(PDFDoc& doc) {
    m_log.clear();
    const SDF::PrivateFolder folder;
    const std::string output = folder / "out.pdf";
    CommandLine command = MakeCommandLine(folder / "", output);
    command.environment.push_back("TMPDIR=" + folder / "");  // what it leaves there goes away with ours
    RunModule(command);

    // The exit status says nothing.
    if (!Platform::IsRegularFile(output)) {
        Report("Missing output file " + output);
        return false;
    }
    const char* failure = "Failed to create valid PDF: ";
    try {
        PDFDoc converted(UString::FromUtf8(output));
        failure = "Post Process Error: ";
        convert_detail::RepairImages(converted);
        convert_detail::RepairPageBreaks(converted);
        PDF::Convert::AppendPages(doc, converted);
        NoteMissingParts(doc, m_log);
        return true;
    } catch (const std::exception& error) {
        Report(std::string(failure) + error.what());
        return false;
    }
}

bool HTML2PDF::Convert(PDFDoc& doc, const UString& url, const WebPageSettings& settings) {
    HTML2PDF converter;
    converter.InsertFromURL(url, settings);
    return converter.Convert(doc);
}

}  // namespace vnx::PDF
