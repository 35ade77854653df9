// Makes the annotations and filled fields of a document part of its pages.

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"

using namespace vnx;

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 2, "flatten [--password P] FILE.pdf OUT.pdf");
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile(0)));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");
    doc.FlattenAnnotations();
    doc.Save(UString::FromUtf8(arguments.GetFile(1)), SDF::SDFDoc::e_remove_unused);
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
