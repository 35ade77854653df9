// Reads the elements of all pages by parsing, while recording, and from the display lists.
//     build/release/bench/display_lists FILE.pdf...

#include <cstdio>

#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/Corvix.h"
#include "PDF/DispCache/DispCache.h"
#include "PDF/DispCache/HybridReader.h"
#include "PDF/PDFDoc.h"
#include "SDF/Damage.h"
#include "Timing.h"

using namespace vnx;

namespace {

// Counts the elements from the current position to the end, and then calls End. The caller must
// have called Begin for a page or FormBegin for a form, and mustn't call End itself.
size_t CountElements(PDF::IPDFElementReader& reader) {
    size_t count = 0;
    // If damage breaks off the inner loop, `goes_on` is still true and reading resumes with the
    // same reader. Elements counted so far are kept. Only a null from Next ends the loop.
    for (bool goes_on = true; goes_on;) {
        SDF::SurviveDamage([&] {
            while (const PDF::Element* element = reader.Next()) {
                ++count;
                if (element->GetType() == PDF::Element::e_form) {
                    reader.FormBegin();
                    count += CountElements(reader);
                }
            }
            goes_on = false;
        });
    }
    reader.End();
    return count;
}

size_t CountElements(PDF::IPDFElementReader& reader, const PDF::PDFDoc& doc) {
    size_t count = 0;
    for (int number = 1; number <= doc.GetPageCount(); ++number) {
        reader.Begin(doc.GetPage(number));
        count += CountElements(reader);
    }
    return count;
}

}  // namespace

int main(int argc, char** argv) {
    Corvix::Initialize();
    std::printf("elements  parsed ms  recorded ms  replayed ms  cache kB\n");
    for (const char* path : std::span(argv, argc).subspan(1)) {
        // Damage that gets this far ends the work on one file, and the next is still read.
        SDF::SurviveDamage([path] {
            const PDF::PDFDoc doc(UString::FromUtf8(path));
            PDF::ElementReaderImpl parser;
            PDF::HybridReader cached;
            size_t parsed_count = 0, replayed_count = 0;
            const double parsed = Bench::Seconds([&] { parsed_count = CountElements(parser, doc); });
            // Run once and before the replay, as only the first pass records. A second run would
            // already read from the display lists.
            const double recorded = Bench::Seconds([&] { CountElements(cached, doc); }, 1);
            const double replayed = Bench::Seconds([&] { replayed_count = CountElements(cached, doc); });
            // The shift by 10 turns bytes into kB. DIFFERS marks a file whose display lists gave
            // another number of elements than parsing.
            std::printf("%8zu %10.2f %12.2f %12.2f %9lu  %s%s\n", parsed_count, 1000 * parsed, 1000 * recorded,
                        1000 * replayed, PDF::DispCache::Get(doc.GetSDFDoc())->GetSize() >> 10, path,
                        parsed_count == replayed_count ? "" : "  DIFFERS");
        });
    }
}
