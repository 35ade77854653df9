// Reads any bytes as XFDF, then as commands for what that gave, and writes the result.

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "FDF/FDFDoc.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using vnx::UString;
    vnx::Common::Limits::max_stream_bytes = 32 << 20;
    vnx::Common::Limits::max_image_pixels = 16 << 20;
    const UString text(reinterpret_cast<const char*>(data), static_cast<int>(size), UString::e_bytes_sized);
    if (size == 0 || data[0] != '<')  // it would name a file
        return 0;
    try {
        const auto doc = vnx::FDF::FDFDoc::CreateFromXFDF(text);
        doc->MergeAnnots(text, size % 2 ? UString(u"a") : UString());
        vnx::FDF::FDFDoc::CreateFromXFDF(UString::FromUtf8(doc->SaveAsXFDF()));
    } catch (const vnx::Common::Exception&) {
    }
    return 0;
}
