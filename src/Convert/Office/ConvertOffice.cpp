// Documents of Office applications, which LibreOffice reads in a process of its own.

#include <filesystem>
#include <fstream>
#include <sstream>

#include "Common/Exception.h"
#include "Common/LinkAddress.h"
#include "Common/PathKey.h"
#include "Convert/Convert.h"
#include "Convert/Office/PrintToPdf.h"
#include "Filters/StdFile.h"
#include "Platform/Program.h"
#include "SDF/PrivateFolder.h"

namespace vnx::PDF {
namespace {

using SDF::PrivateFolder;
using Result = Convert::ConvertOfficeResult;

/// A document must not run its macros.
constexpr const char* e_profile_settings = R"(<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
<item oor:path="/org.openoffice.Office.Common/Security/Scripting">
<prop oor:name="DisableMacrosExecution" oor:op="fuse"><value>true</value></prop></item>
</oor:items>
)";

/// With a profile of its own, else a LibreOffice that the user has open would take the job. What it leaves in its
/// temporary folder when it crashes goes away with ours.
Platform::ProgramResult RunLibreOffice(const PrivateFolder& folder, const UString& document) {
    const std::string profile = folder / "profile";
    std::filesystem::create_directories(profile + "/user");
    std::ofstream settings(profile + "/user/registrymodifications.xcu");
    VNX_CHECK(settings << e_profile_settings << std::flush, "Unable to write into the temporary folder");
    Platform::Program program;
    program.command = {"soffice",
                       "-env:UserInstallation=" + Common::GetFileAddress(profile),
                       "--headless",
                       "--norestore",
                       "--convert-to",
                       "pdf",
                       "--outdir",
                       folder / "out",
                       std::filesystem::absolute(Common::ToPath(document))};
    program.environment = {"TMPDIR=" + folder / ""};
    return Platform::RunProgram(program);
}

/// What LibreOffice says about the document. Its warnings are about this machine.
std::string WithoutWarnings(const std::string& messages) {
    std::istringstream lines(messages);
    std::string line, rest;
    while (std::getline(lines, line))
        if (!line.starts_with("Warning: "))
            rest += line + '\n';
    return rest;
}

}  // namespace

Result Convert::ConvertOfficeDocumentToPdf(PDFDoc& in_pdfdoc, const UString& in_filename) {
    const Filters::StdFile readable(in_filename);  // LibreOffice takes seconds to say no more than that it isn't
    const PrivateFolder folder;
    Platform::ProgramResult run;
    try {
        run = RunLibreOffice(folder, in_filename);
    } catch (const Common::IOException&) {
        return {ConvertOfficeResult::e_OfficeNotFound, "Office application not found"};
    }
    if (run.was_stopped)
        return {ConvertOfficeResult::e_OfficeFailed, "The Office application needed too much time."};

    // Its exit status says nothing.
    std::error_code none_made;
    for (const auto& file : std::filesystem::directory_iterator(folder / "out", none_made)) {
        PDFDoc converted(UString::FromUtf8(file.path().string()));
        converted.InitSecurityHandler();  // draws the values of form fields, which LibreOffice leaves to viewers
        AppendPages(in_pdfdoc, converted);
        return {};
    }
    return {ConvertOfficeResult::e_OfficeFailed,
            "The Office application can't convert the file, which may be damaged or need a password. " +
                WithoutWarnings(run.errors)};
}

void convert_detail::PrintToPdf(PDFDoc& doc, const UString& filename, FileType type) {
    constexpr const char* nobody = "Unable to find application to convert file to pdf";
    VNX_CHECK(type != FileType::e_unknown, nobody);  // LibreOffice might take it for plain text
    const Result result = Convert::ConvertOfficeDocumentToPdf(doc, filename);
    const bool wants_office =
        type == FileType::e_office && Convert::Printer::GetMode() == Convert::Printer::e_interop_only;
    VNX_CHECK(result.code != Result::e_OfficeNotFound || wants_office, nobody);
    VNX_CHECK(result.code == Result::e_OfficeSuccess, result.message);
}

}  // namespace vnx::PDF
