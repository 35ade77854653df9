// Puts the pages of one document behind those of another, with their bookmarks, links and form fields.

#include <cstdio>

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"

using namespace vnx;

namespace {

PDF::PDFDoc Open(const std::string& file) {
    PDF::PDFDoc doc(UString::FromUtf8(file));
    if (!doc.InitStdSecurityHandler(""))
        throw std::runtime_error(file + " needs a password");
    return doc;
}

}  // namespace

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 3, "merge FIRST.pdf SECOND.pdf OUT.pdf");
    Corvix::Initialize();

    PDF::PDFDoc doc = Open(arguments.GetFile(0)), second = Open(arguments.GetFile(1));
    doc.InsertPages(doc.GetPageCount() + 1, second, 1, second.GetPageCount(), PDF::PDFDoc::e_insert_bookmark);
    doc.Save(UString::FromUtf8(arguments.GetFile(2)), SDF::SDFDoc::e_remove_unused);
    if (second.IsEncrypted() && !doc.IsEncrypted())
        std::fprintf(stderr, "%s is protected; %s, which has its pages, isn't\n", arguments.GetFile(1).c_str(),
                     arguments.GetFile(2).c_str());
    PrintDamage(doc.GetSDFDoc());
    PrintDamage(second.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
