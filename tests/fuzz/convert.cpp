// Opens any bytes as a document and converts it. The length of the input chooses into what.

#include "Convert/Convert.h"

#include "Document.h"
#include "Filters/FilterReader.h"
#include "SDF/ObjSet.h"
#include "SDF/PrivateFolder.h"

using namespace vnx;

namespace {

using PDF::Convert;
using Write = void (*)(PDF::PDFDoc& doc, const UString& out, const SDF::Obj* options);

// The length of the input modulo the size of this table picks the entry, so a new or moved entry
// changes what existing inputs test. The last one returns a stream instead of writing a file, and
// has to be read to its end for the conversion to be done.
constexpr Write formats[] = {
    [](auto& doc, auto& out, auto* options) { Convert::ToXps(doc, out, options); },
    [](auto& doc, auto& out, auto* options) { Convert::ToSvg(doc, out, options); },
    [](auto& doc, auto& out, auto* options) { Convert::ToHtml(doc, out, options); },
    [](auto& doc, auto& out, auto* options) { Convert::ToEpub(doc, out, options); },
    [](auto& doc, auto& out, auto*) { Convert::ToEmf(doc, out); },
    [](auto& doc, auto& out, auto* options) { Convert::ToTiff(doc, out, options); },
    [](auto& doc, auto&, auto* options) { Filters::ReadAll(*Convert::ToSilverlight(doc, options)); },
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return UseDocument(data, size, [size](PDF::PDFDoc& doc) {
        // The quotient varies the options independently of the format. A size of 100 picks entry
        // 2, HTML, with variant 14: no reflow, and "OFF" because the bit 2 is tested before the
        // bit 4.
        const size_t variant = size / std::size(formats);
        SDF::ObjSet objects;
        SDF::Obj* options = objects.CreateDict();
        // A low resolution keeps rendered pages small and each run short.
        options->PutNumber("DPI", 20);
        options->PutBool("REFLOW", variant & 1);
        options->PutBool("SVGFONTS", variant & 1);
        options->PutBool("INTERNAL_LINKS", true);
        options->PutBool("EXTERNAL_LINKS", true);
        options->PutName("FLATTEN_CONTENT", variant & 2 ? "OFF" : variant & 4 ? "SIMPLE" : "FAST");
        const SDF::PrivateFolder folder;
        formats[size % std::size(formats)](doc, UString::FromUtf8(folder / "out"), options);
    });
}
