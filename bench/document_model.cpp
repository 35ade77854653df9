// Times the document model on large documents: finding pages, appending, importing, stamping, merging form data.
// Run build/release/bench/document_model without arguments. All times should grow in step with the sizes.

#include <cstdio>
#include <string>

#include "FDF/FDFDoc.h"
#include "PDF/Annots/Widget.h"
#include "PDF/Corvix.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/PDFDoc.h"
#include "Timing.h"

using namespace vnx;
using namespace vnx::PDF;

namespace {

// Builds documents in memory and prints how long operations on them take. Main makes one document
// by appending pages and two whose pages all hang in a single Kids array, so that TimePages can
// compare the shapes; Stamp and TimeFields then cover page content and form fields. Changes carry
// over from step to step: TimePages adds 1000 pages to each document it is given, and the second
// stamping meets pages that already hold the first stamp.
template <class Work>
void Report(const std::string& what, Work&& work) {
    std::printf("%-44s %8.1f ms\n", what.c_str(), 1000 * Bench::Seconds(work, 1));
}

void AppendPages(PDFDoc& doc, int count) {
    for (int i = 0; i < count; ++i)
        doc.PagePushBack(doc.PageCreate());
}

PDFDoc MakeFlat(int count) {
    PDFDoc doc;
    // Goes round PagePushBack, so the tree stays one level deep at any size. The Kids entry, the
    // Parent link and the Count below must then be kept in step by hand.
    for (int i = 0; i < count; ++i)
        doc.GetPages()->FindObj("Kids")->PushBack(doc.PageCreate().GetSDFObj())->Put("Parent", doc.GetPages());
    doc.GetPages()->PutNumber("Count", count);
    return doc;
}

void TimePages(const std::string& shape, PDFDoc& doc) {
    // Read before the append below, so the labels and loops keep the starting size.
    const int count = doc.GetPageCount();
    const std::string pages = std::to_string(count) + " pages, " + shape;
    Report("GetPage and GetIndex of " + pages, [&] {
        for (int number = 1; number <= count; ++number)
            doc.GetPage(number).GetIndex();
    });
    Report("import " + pages, [&] { PDFDoc().InsertPages(1, doc, 1, count); });
    Report("append 1000 to " + pages, [&] { AppendPages(doc, 1000); });
}

void Stamp(PDFDoc& doc, int count) {
    const Font font = Font::Create(doc.GetSDFDoc(), Font::e_helvetica);
    ElementBuilder builder;
    ElementWriter writer;
    for (int number = 1; number <= count; ++number) {
        writer.Begin(doc.GetPage(number));
        // The opacity has to be set before the element is written. PDF keeps it in an ExtGState
        // resource, so a stamp touches the page's resources as well as its content.
        Element* begin = builder.CreateTextBegin(font, 24);
        begin->GetGState()->SetFillOpacity(0.5);
        writer.WriteElement(begin);
        writer.WriteElement(builder.CreateTextRun("Page " + std::to_string(number)));
        writer.WriteElement(builder.CreateTextEnd());
        writer.End();
    }
}

void TimeFields(int count) {
    PDFDoc doc;
    // Outlives both lambdas: the extraction fills it and the merge reads it back into the same
    // document, where each field name already exists.
    std::unique_ptr<FDF::FDFDoc> data;
    const std::string fields = std::to_string(count) + " fields";
    Report("create " + fields, [&] {
        for (int i = 0; i < count; ++i)
            doc.FieldCreate(("field" + std::to_string(i)).c_str(), Field::e_text, "value");
    });
    Report("show " + fields + " one by one, twice", [&] {
        for (FieldIterator field = doc.FieldBegin(); field != doc.FieldEnd(); ++field) {
            Annots::Widget::Create(doc.GetSDFDoc(), {0, 0, 100, 20}, *field).RefreshAppearance();
            field->RefreshAppearance();
        }
    });
    Report("extract " + fields, [&] { data = doc.FDFExtract(); });
    Report("merge " + fields, [&] { doc.FDFMerge(*data); });
}

}  // namespace

int main() {
    Corvix::Initialize();
    PDFDoc nested, flat = MakeFlat(10'000), narrow = MakeFlat(1000);
    AppendPages(nested, 10'000);
    TimePages("nested", nested);
    TimePages("flat", flat);
    TimePages("flat", narrow);
    Report("stamp 1000 empty pages", [&] { Stamp(nested, 1000); });
    Report("stamp them again", [&] { Stamp(nested, 1000); });
    TimeFields(5000);
}
