// Embeds any bytes as an image file (PNG, TIFF, JPEG XR...), and exports the image again. A TIFF file also becomes
// pages.

#include <fstream>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Convert/Convert.h"
#include "Filters/MemoryFilter.h"
#include "PDF/Corvix.h"
#include "PDF/Image/Export/ImageExport.h"
#include "PDF/Image/Image.h"
#include "SDF/ObjSet.h"
#include "SDF/PrivateFolder.h"

using namespace vnx;

namespace {

void MakePages(std::string_view tiff) {
    const SDF::PrivateFolder folder;
    const std::string path = folder / "pages.tif";
    // The stream is a temporary, so it is closed and its bytes are on disk by the end of this
    // statement, before the conversion opens the same path.
    std::ofstream(path) << tiff;
    PDF::PDFDoc doc;
    PDF::Convert::FromImage(doc, UString::FromUtf8(path));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Corvix::Initialize();
    // The limits are static and hold for the whole process. Here a stream may reach 4 MiB and an
    // image 1,048,576 pixels, such as 1024 by 1024.
    Common::Limits::max_stream_bytes = 4 << 20;
    Common::Limits::max_image_pixels = 1 << 20;
    try {
        SDF::SDFDoc doc;
        SDF::ObjSet hints;
        const PDF::Image image = PDF::Image::Create(doc, {data, size}, hints.CreateName("RAW"));
        Filters::MemoryFilter output;
        Filters::FilterWriter writer(output);
        image.Export(&writer, 72);
        PDF::ExportImageAsPng(image, writer, -1, {}, true);
        // A TIFF file begins with II or MM, so one byte sorts out most other formats cheaply.
        // Whatever else begins with these letters goes to the converter too.
        if (data[0] == 'I' || data[0] == 'M')
            MakePages({reinterpret_cast<const char*>(data), size});
    } catch (const Common::Exception&) {
    }
    return 0;
}
