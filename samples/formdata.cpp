// Writes the form values and comments of a document as XFDF, or brings those of such a file into it.

#include "CommandLine.h"
#include "FDF/FDFDoc.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"

using namespace vnx;

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 2, "formdata [--data IN.xfdf] [--password P] FILE.pdf OUT");
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile(0)));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    const UString out = UString::FromUtf8(arguments.GetFile(1));
    const bool is_merge = arguments.Has("--data");
    const auto data = is_merge ? FDF::FDFDoc::CreateFromXFDF(UString::FromUtf8(arguments.Get("--data")))
                               : doc.FDFExtract(PDF::PDFDoc::e_both);
    if (is_merge) {
        doc.FDFMerge(*data);
        doc.Save(out, SDF::SDFDoc::e_incremental);  // signatures stay good
    } else {
        data->SaveAsXFDF(out);
    }
    PrintDamage(data->GetSDFDoc());
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
