// Loads every object of a document and says how many there are.

#include <cstdio>

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"

using namespace vnx;

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 1, "objects [--password P] FILE.pdf");
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile()));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    const SDF::SDFDoc& objects = doc.GetSDFDoc();
    unsigned count = 0;
    for (uint32_t number = 1; number < objects.XRefSize(); ++number)
        // Asking for its kind loads an object. Free and damaged ones count as null; an unused number gives object 0.
        if (const SDF::Obj* obj = objects.GetObj(number); obj->GetObjNum() == number && !obj->IsNull())
            ++count;

    std::printf("objects: %u, pages: %d, repaired: %s\n", count, doc.GetPageCount(),
                objects.IsRepaired() ? "yes" : "no");
    PrintDamage(objects);
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
