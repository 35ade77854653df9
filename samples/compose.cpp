// Writes an invoice: text with a euro sign, a table and, if you give one, a picture.

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/Font/Font.h"
#include "PDF/Image/Image.h"
#include "PDF/PDFDoc.h"

using namespace vnx;

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 1, "compose [--picture FILE] OUT.pdf");
    Corvix::Initialize();

    PDF::PDFDoc doc;
    const PDF::Page page = doc.PageCreate(PDF::Rect(0, 0, 595, 842));  // A4, in points
    doc.PagePushBack(page);
    // An installed font, whose codes are Unicode values. The save embeds the glyphs that were used.
    const PDF::Font font = PDF::Font::Create(doc.GetSDFDoc(), "Helvetica", u"€");

    PDF::ElementBuilder builder;
    PDF::ElementWriter writer;
    writer.Begin(page);
    const auto write_text = [&](double x, double y, double size, std::u16string_view text) {
        writer.WriteElement(builder.CreateTextBegin(font, size));
        writer.WriteElement(builder.CreateTextNewLine(x, y));
        writer.WriteElement(builder.CreateUnicodeTextRun(text));
        writer.WriteElement(builder.CreateTextEnd());
    };

    write_text(60, 750, 24, u"Invoice");
    constexpr std::u16string_view table[][2] = {
        {u"Item",              u"Price"    },
        {u"Crème brûlée",   u"€ 7.50" },
        {u"Café, two pieces", u"€ 5.80" },
        {u"Total",             u"€ 13.30"},
    };
    double y = 700;
    for (const auto& [item, price] : table) {
        write_text(66, y, 11, item);
        write_text(406, y, 11, price);
        for (const auto& [x, width] : {std::pair(60, 340), std::pair(400, 135)}) {
            PDF::Element* cell = builder.CreateRect(x, y - 7, width, 22);
            cell->SetPathStroke(true);
            writer.WriteElement(cell);
        }
        y -= 22;
    }

    if (const std::string picture = arguments.Get("--picture"); !picture.empty()) {
        const PDF::Image image = PDF::Image::Create(doc.GetSDFDoc(), UString::FromUtf8(picture));
        const double height = 200.0 * image.GetImageHeight() / image.GetImageWidth();
        // Placed: what comes after it isn't moved or scaled along with it.
        writer.WritePlacedElement(builder.CreateImage(image, 60, y - height, 200, height));
    }
    writer.End();
    doc.Save(UString::FromUtf8(arguments.GetFile()));
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
