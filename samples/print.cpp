// Prints a document, or writes the sheets that would be printed.

#include "Convert/Print/Print.h"

#include <cstdio>

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/PaperSize.h"

using namespace vnx;

namespace {

template <class Value, size_t count>
Value Find(const CommandLine& arguments, const std::string& option,
           const std::pair<const char*, Value> (&values)[count]) {
    for (const auto& [name, value] : values)
        if (arguments.Get(option, values[0].first) == name)
            return value;
    throw std::runtime_error("there is no " + option.substr(2) + " " + arguments.Get(option));
}

constexpr std::pair<const char*, PDF::PaperSize> papers[] = {
    {"letter", PDF::PaperSize::e_letter},
    {"legal",  PDF::PaperSize::e_legal },
    {"a3",     PDF::PaperSize::e_a3    },
    {"a4",     PDF::PaperSize::e_a4    },
    {"a5",     PDF::PaperSize::e_a5    },
};

constexpr std::pair<const char*, PDF::Print::DuplexMode> sides[] = {
    {"auto",  PDF::Print::e_Duplex_Auto     },
    {"one",   PDF::Print::e_Duplex_None     },
    {"long",  PDF::Print::e_Duplex_LongSide },
    {"short", PDF::Print::e_Duplex_ShortSide},
};

}  // namespace

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 1,
                                "print [--printer NAME] [--grid 2x2] [--paper a4] [--copies N] [--sides long] "
                                "[--comments yes] [--password P] [--out SHEETS.pdf] FILE.pdf");
    PDF::Print::PrinterModeSettings mode;
    mode.m_paperSize = static_cast<int>(Find(arguments, "--paper", papers));
    mode.m_duplexing = Find(arguments, "--sides", sides);
    mode.m_copyCount = arguments.GetNumber("--copies", 1);
    mode.m_scaleType = PDF::Print::e_ScaleType_ReduceToOutputPage;
    if (arguments.Get("--comments") == "yes")
        mode.m_printContent = PDF::Print::e_PrintContent_DocumentAnnotationsAndComments;
    if (arguments.Has("--grid")) {
        unsigned columns = 0, rows = 0;
        arguments.Require(std::sscanf(arguments.Get("--grid").c_str(), "%ux%u", &columns, &rows) == 2);
        mode.SetNUp(columns, rows, PDF::Print::e_PageOrder_LeftToRightThenTopToBottom);
        mode.m_scaleType = PDF::Print::e_ScaleType_Grid;
    }

    Corvix::Initialize();
    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile()));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");
    PDF::Print::RunPrintJob(doc, UString::FromUtf8(arguments.Get("--printer")), doc.GetFileName(),
                            UString::FromUtf8(arguments.Get("--out")), nullptr, mode);
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
