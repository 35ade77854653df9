// Converts any bytes to PDF: as an XPS file if they begin like one, else as the content of a page. Of the files, seeds
// that aren't compressed (zip -0) get further.

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Filters/MemoryFilter.h"
#include "PDF/PDFDoc.h"
#include "Support/MakeXps.h"
#include "XPS/Package.h"
#include "XPS2PDF/XPS2PDFConverter.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    vnx::Common::Limits::max_stream_bytes = 32 << 20;
    vnx::Common::Limits::max_image_pixels = 16 << 20;
    std::string file(data, data + size);
    if (!file.starts_with("PK"))
        file = vnx::Test::MakeXps({file});
    try {
        vnx::PDF::PDFDoc doc;
        vnx::xps::Package package(std::make_unique<vnx::Filters::ExtBufInputFilter>(file.data(), file.size()));
        vnx::XPS2PDFConverter::Convert(doc, package);
    } catch (const vnx::Common::Exception&) {
    }
    return 0;
}
