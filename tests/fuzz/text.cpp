// Opens any bytes as a document and extracts the text of its pages.

#include "Document.h"
#include "PDF/Text/TextOptimizingReader.h"
#include "PDF/TextExtractor.h"
#include "SDF/Damage.h"

using namespace vnx;

namespace {

void ReadText(const PDF::Page& page, size_t variant) {
    PDF::TextExtractor extractor;
    extractor.SetRightToLeft(variant % 5 == 0);
    // The remainder covers every combination of the five low bits. A length of 35 gives flags 3
    // here, 3 again for the XML, and right-to-left reading.
    extractor.Begin(page, nullptr, variant % 32);
    extractor.GetAsText();
    extractor.GetAsXML(variant % 16);

    PDF::TextOptimizingReader reader;
    reader.Begin(page);
    // The body is empty because calling Next until it returns false is the whole exercise.
    while (reader.Next()) {
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return UseDocument(data, size, [size](const PDF::PDFDoc& doc) {
        // Pages count from 1. GetPage is called inside the lambda, so a page that fails to load is
        // handled like one that fails to be read.
        for (int number = 1; number <= doc.GetPageCount(); ++number)
            SDF::SurviveDamage([&] { ReadText(doc.GetPage(number), size); });
    });
}
