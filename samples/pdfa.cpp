// Says which rules of PDF/A a document breaks, or writes a copy that keeps them.

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/PDFA/PDFACompliance.h"

using namespace vnx;
using PDF::PDFA::PDFACompliance;

namespace {

void PrintViolations(const PDFACompliance& document, std::FILE* output) {
    for (size_t i = 0; i < document.GetErrorCount(); ++i) {
        const PDFACompliance::ErrorCode error = document.GetError(i);
        std::fprintf(output, "%d %s", error, PDFACompliance::GetPDFAErrorMessage(error));
        for (size_t k = 0; k < document.GetRefObjCount(error); ++k)
            std::fprintf(output, "%s%u", k == 0 ? ": " : ", ", document.GetRefObj(error, k));
        std::fprintf(output, "\n");
    }
}

}  // namespace

int main(int argc, char** argv) try {
    const std::string usage = "pdfa check|convert [--level 2b] [--password P] FILE.pdf [OUT.pdf]";
    const bool converts = argc > 1 && std::string_view(argv[1]) == "convert";
    const CommandLine arguments(argc, argv, converts ? 3 : 2, usage);
    arguments.Require(converts || arguments.GetFile(0) == "check");
    const std::map<std::string, PDFACompliance::Conformance> levels = {
        {"1a", SDF::PDFA::e_Level1A},
        {"1b", SDF::PDFA::e_Level1B},
        {"2a", SDF::PDFA::e_Level2A},
        {"2b", SDF::PDFA::e_Level2B},
        {"2u", SDF::PDFA::e_Level2U},
        {"3a", SDF::PDFA::e_Level3A},
        {"3b", SDF::PDFA::e_Level3B},
        {"3u", SDF::PDFA::e_Level3U},
    };
    const auto level = levels.find(arguments.Get("--level", "2b"));
    arguments.Require(level != levels.end());
    Corvix::Initialize();

    const std::string password = arguments.Get("--password");
    PDFACompliance document(converts, UString::FromUtf8(arguments.GetFile(1)),
                            password.empty() ? nullptr : password.c_str(), level->second);
    PrintDamage(document.GetSDFDoc());
    if (converts) {
        document.SaveAs(UString::FromUtf8(arguments.GetFile(2)));
        const char* bytes = nullptr;
        size_t size = 0;
        document.SaveAs(bytes, size);  // the file may be a pipe, which gives nothing back
        const PDFACompliance copy(false, {reinterpret_cast<const uint8_t*>(bytes), size}, nullptr, level->second);
        if (copy.GetErrorCount() > 0)
            std::fprintf(stderr, "Some of it couldn't be mended, so the copy is not PDF/A yet:\n");
        PrintViolations(copy, stderr);
        return 0;
    }

    std::printf("compliant: %s\n", document.GetErrorCount() == 0 ? "yes" : "no");
    PrintViolations(document, stdout);
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
