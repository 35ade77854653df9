// Checks a page whose document has any bytes as its metadata, and brings them into the form that PDF/A asks for.

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "PDF/Corvix.h"
#include "PDF/PDFA/PDFACompliance.h"
#include "PDF/PDFDoc.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace vnx;
    using PDF::PDFA::PDFACompliance;
    Corvix::Initialize();
    PDF::PDFDoc doc;
    doc.PagePushBack(doc.PageCreate());
    doc.GetRoot()->Put("Metadata", doc.GetSDFDoc().CreateIndirectStream(std::span(data, size)));
    const char* bytes = nullptr;
    size_t length = 0;
    doc.Save(bytes, length);
    try {
        PDFACompliance document(size % 2, Common::AsBytes({bytes, length}), nullptr, PDFACompliance::e_Level2B);
        document.SaveAs(bytes, length);
    } catch (const Common::Exception&) {
    }
    return 0;
}
