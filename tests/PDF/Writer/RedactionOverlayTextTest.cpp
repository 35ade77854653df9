#include <gtest/gtest.h>

#include "PDF/ElementWriter.h"
#include "PDF/Writer/RedactionOverlayText.h"
#include "Support/DocChecks.h"
#include "Support/Expect.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

TEST(RedactionOverlayText, FitsAndAlignsItsText) {
    const TempFolder folder;
    const auto doc = MakeDoc(OnePage(""));
    const Font font = Font::Create(doc->GetSDFDoc(), Font::e_helvetica);
    const Rect area(10, 10, 90, 60);
    ElementWriter writer;
    const auto write = [&](const UString& text, int alignment) {
        writer.Begin(doc->GetPage(1), ElementWriter::e_replacement);
        const Rect box = WriteRedactionOverlayText(area, writer, text, font, {24, 2, {}, alignment}, alignment, true);
        writer.End();
        return box;
    };

    const Rect low_left = write("x", -1), high_right = write("x", 1);
    EXPECT_NEAR(low_left.x1, 12, 1e-6);
    EXPECT_NEAR(low_left.y1, 12, 1e-6);
    EXPECT_NEAR(high_right.x2, 88, 1e-6);
    EXPECT_NEAR(high_right.y2, 58, 1e-6);
    EXPECT_NEAR(write(u"Geschwärzt", 0).Width(), 76, 0.7);
    EXPECT_EQ(CheckedWords(SaveIn(folder, *doc)), "Geschwärzt");
}

}  // namespace
}  // namespace vnx::PDF
