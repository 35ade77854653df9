// Opens any bytes as a document and changes it as a whole: the length of the input chooses how. What was saved must
// open.

#include <cstdlib>

#include "Common/ByteSpan.h"
#include "Document.h"
#include "FDF/FDFDoc.h"
#include "PDF/Flattener.h"
#include "PDF/Optimizer.h"
#include "PDF/PageSet.h"
#include "PDF/Redactor.h"
#include "PDF/Stamper.h"

using namespace vnx;

namespace {

void Optimize(PDF::PDFDoc& doc) {
    PDF::OptimizerSettings settings;
    settings.m_text_settings.SubsetFonts(true);
    settings.m_color_image_settings.SetImageDPI(20, 10);
    settings.m_color_image_settings.SetCompressionMode(PDF::ImageSettings::e_jpeg);
    settings.m_grayscale_image_settings.SetImageDPI(20, 10);
    settings.m_mono_image_settings.SetImageDPI(20, 10);
    PDF::Optimizer::Optimize(doc, settings);
}

void Redact(PDF::PDFDoc& doc) {
    std::vector<PDF::Redactor::Redaction> places;
    for (int number = 1; number <= doc.GetPageCount(); ++number) {
        const PDF::Rect box = doc.GetPage(number).GetCropBox();
        const double width = (box.x2 - box.x1) / 3, height = (box.y2 - box.y1) / 3;
        // The middle ninth of the page: a box from 0 to 90 is redacted from 30 to 60 in each
        // direction.
        places.emplace_back(number, PDF::Rect(box.x1 + width, box.y1 + height, box.x2 - width, box.y2 - height),
                            number % 3 == 0, u"gone");
    }
    PDF::Redactor::Redact(doc, places, {}, false, false);
}

void Stamp(PDF::PDFDoc& doc) {
    const PDF::PageSet pages(1, doc.GetPageCount());
    const PDF::Stamper stamper(PDF::Stamper::e_relative_scale, 0.5, 0.5);
    stamper.StampText(doc, u"DRAFT", pages);
    // The first page is stamped onto all pages, itself included, after it has received the text.
    stamper.StampPage(doc, doc.GetPage(1), pages);
    PDF::Stamper::DeleteStamps(doc, pages);
}

void ExchangeFormData(PDF::PDFDoc& doc) {
    // The data goes out as XFDF text and back into the document it came from, so writer and reader
    // are tested together.
    const std::string data = doc.FDFExtract(PDF::PDFDoc::e_both)->SaveAsXFDF();
    doc.FDFMerge(*FDF::FDFDoc::CreateFromXFDF(UString::FromUtf8(data)));
    doc.RefreshFieldAppearances();
}

void FlattenPages(PDF::PDFDoc& doc) {
    PDF::Flattener flattener;
    flattener.SetDPI(20);
    flattener.Process(doc, PDF::Flattener::e_fast);
}

void CopyPages(PDF::PDFDoc& doc) {
    PDF::PDFDoc copy;
    copy.InsertPages(1, doc, 1, doc.GetPageCount(), PDF::PDFDoc::e_insert_bookmark);
    // Inserts the first page a second time, in front: a document of three pages becomes 1, 1, 2,
    // 3.
    copy.InsertPages(1, doc, 1, 1, PDF::PDFDoc::e_insert_bookmark);
    // The caller saves what it passed in, so the copy has to take its place.
    doc = std::move(copy);
}

// Picked by the length modulo the number of entries, so their order matters to existing inputs:
// 1003 bytes give entry 3, Redact.
constexpr void (*changes[])(PDF::PDFDoc& doc) = {
    [](PDF::PDFDoc& doc) { doc.FlattenAnnotations(); },
    [](PDF::PDFDoc& doc) { doc.GenerateThumbs(32); },
    &Optimize,
    &Redact,
    &Stamp,
    &ExchangeFormData,
    &FlattenPages,
    &CopyPages,
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return UseDocument(data, size, [size](PDF::PDFDoc& doc) {
        // A change or a save may throw on a damaged document. UseDocument catches that, and the
        // input counts as handled.
        changes[size % std::size(changes)](doc);
        const char* bytes = nullptr;
        size_t length = 0;
        doc.Save(bytes, length, SDF::SDFDoc::e_remove_unused);
        // Needs its own handler, as UseDocument would swallow the exception. Once saving has
        // succeeded, a file that can't be opened, or only after a repair, is an error of ours and
        // has to stop the fuzzer.
        try {
            if (SDF::SDFDoc(Common::AsBytes({bytes, length})).IsRepaired())
                std::abort();
        } catch (const Common::Exception&) {
            std::abort();
        }
    });
}
