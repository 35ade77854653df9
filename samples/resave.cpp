// Saves a document, in one of four ways.

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "PDF/PDFDocInfo.h"

using namespace vnx;

int main(int argc, char** argv) try {
    const CommandLine arguments(
        argc, argv, 2,
        "resave [--mode full|incremental|linearized|compatible] [--password P] [--title TEXT] FILE.pdf OUT.pdf");
    const std::map<std::string, unsigned> modes = {
        {"full",        0                           },
        {"incremental", SDF::SDFDoc::e_incremental  }, // the old bytes stay, and with them their signatures
        {"linearized",  SDF::SDFDoc::e_linearized   }, // the first page can be shown while the rest arrives
        {"compatible",  SDF::SDFDoc::e_compatibility}, // for programs that know no object streams
    };
    const auto mode = modes.find(arguments.Get("--mode", "full"));
    arguments.Require(mode != modes.end());
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile(0)));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    if (arguments.Has("--title"))
        doc.GetDocInfo().SetTitle(UString::FromUtf8(arguments.Get("--title")));
    doc.Save(UString::FromUtf8(arguments.GetFile(1)), mode->second);
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
