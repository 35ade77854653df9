// Checks any bytes as a PDF/A document, and converts it to one. The length of the input chooses the level.

#include "Document.h"
#include "PDF/PDFA/PDFACompliance.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return UseDocument(data, size, [&](const vnx::PDF::PDFDoc&) {
        using vnx::PDF::PDFA::PDFACompliance;
        const auto level = static_cast<PDFACompliance::Conformance>(1 + size % 8);
        PDFACompliance document(size / 8 % 2, {data, size}, nullptr, level);
        const char* bytes = nullptr;
        size_t length = 0;
        document.SaveAs(bytes, length);
    });
}
