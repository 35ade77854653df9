// Opens any bytes as a document and extracts the text of its pages.

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "PDF/Content/RepeatBudget.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "PDF/Text/TextOptimizingReader.h"
#include "PDF/TextExtractor.h"
#include "SDF/Damage.h"
#include "TokenMutator.h"

using namespace vnx;

namespace {

constexpr int e_max_pages = 20;

void ReadText(const PDF::Page& page, size_t variant) {
    PDF::TextExtractor extractor;
    extractor.SetRightToLeft(variant % 5 == 0);
    extractor.Begin(page, nullptr, variant % 32);
    extractor.GetAsText();
    extractor.GetAsXML(variant % 16);

    PDF::TextOptimizingReader reader;
    reader.Begin(page);
    while (reader.Next()) {
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Corvix::Initialize();
    Common::Limits::max_stream_bytes = 32 << 20;
    Common::Limits::max_image_pixels = 16 << 20;
    vnx::PDF::RepeatBudget::least_steps = 1 << 20;
    try {
        PDF::PDFDoc doc(std::span(data, size));
        doc.InitStdSecurityHandler("");
        for (int number = 1; number <= std::min(doc.GetPageCount(), e_max_pages); ++number)
            SDF::SurviveDamage([&] { ReadText(doc.GetPage(number), size); });
    } catch (const Common::Exception&) {
    }
    return 0;
}
