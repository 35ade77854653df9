#include "PDF/OCG/InitialContext.h"

#include "PDF/PDFDoc.h"

namespace vnx::PDF::OCG {

std::unique_ptr<Context> MakeInitialContext(SDF::SDFDoc& doc) {
    return IMPL_VNX_PDFDocHasOC(doc) ? std::make_unique<Context>(Config(IMPL_VNX_PDFDocGetOCGConfig(doc))) : nullptr;
}

}  // namespace vnx::PDF::OCG
