// Converts any bytes to PDF as a metafile: as they are, or as the records behind a sound header.

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "EMF2PDF/EMF2PDF.h"
#include "EMF2PDF/MakeMetafile.h"
#include "PDF/PDFDoc.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    vnx::Common::Limits::max_stream_bytes = 32 << 20;
    vnx::Common::Limits::max_image_pixels = 16 << 20;
    std::string file(data, data + size);
    if (!file.starts_with(std::string_view("\1\0\0\0", 4)))
        file = vnx::Test::MakeMetafile(file);
    try {
        vnx::PDF::PDFDoc doc;
        const vnx::PDF::Page page = doc.PageCreate({0, 0, 612, 792});
        vnx::PDF::EMF::EMF_ConversionSettings settings;
        vnx::PDF::EMF::EMF2PDF::Run(page, vnx::Common::AsBytes(file), settings);
    } catch (const vnx::Common::Exception&) {
    }
    return 0;
}
