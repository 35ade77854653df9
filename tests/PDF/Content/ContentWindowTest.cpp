#include <gtest/gtest.h>

#include "PDF/Content/Describe.h"
#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/DispCache/DispCache.h"
#include "PDF/ElementReader.h"
#include "PDF/Pages/PageImporter.h"
#include "Support/Bytes.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace Test;
using Parts = std::vector<std::string>;

/// Every kind of token, in a length that is odd: repeated, it meets the window's end at ever other places.
std::string MakeTokens() {
    std::string tokens =
        "q -0 .5 m 12.125 -300 l S % no (string\r\n/Span<</K[true/a#20b]>>BDC BT/#46 10 Tf"
        "[(a b\\051 (c)\r\n\\\r\nd)-20<41 4\n2>]TJ ET EMC Q ";
    return tokens.size() % 2 ? tokens : tokens + ' ';
}

/// More than a megabyte in small parts, with `middle` among them.
Parts MakeParts(const std::string& middle) {
    std::string part;
    while (part.size() < 100'000)
        part += MakeTokens();
    Parts parts(12, part);
    parts.insert(parts.begin() + 6, middle + '\n');
    return parts;
}

std::string Join(const Parts& parts) {
    std::string whole;
    for (const std::string& part : parts)
        whole += part;
    return whole;
}

std::vector<std::string> PageOf(const Parts& streams, std::string_view entries = "") {
    std::vector<std::string> objects = OnePage("");
    std::string references;
    for (const std::string& data : streams) {
        objects.push_back(Stream(entries, data));
        references += std::to_string(objects.size()) + " 0 R ";
    }
    objects[2] = "/Type /Page /Parent 2 0 R /Resources <<" + courier + ">> /Contents [" + references + "]";
    return objects;
}

std::string Read(const std::vector<std::string>& objects, bool is_recorded = false) {
    const auto doc = MakeDoc(objects);
    if (is_recorded)
        DispCache::Enable(doc->GetSDFDoc(), 1 << 30, false);
    const auto reader = ElementReaderImpl::CreateForDoc(doc->GetSDFDoc());
    reader->Begin(doc->GetPage(1));
    return DescribeLevel(*reader);
}

TEST(ContentWindow, GivesTheElementsOfSmallStreams) {
    const std::string wide(90'000, 'a');
    const struct {
        const char* what;
        std::string middle;
    } cases[] = {
        {"tokens wider than it", "BT /F 1 Tf (" + wide + ") Tj ET %" + wide + "\n/" + wide + " MP"},
        {"an inline image",      "BI /W 300 /H 300 /BPC 8 /CS /G ID " + wide + " EI"              },
        {"an encoded one",       "BI /W 300 /H 150 /BPC 8 /CS /G /F /AHx ID " + wide + "> EI"     },
        {"bad syntax",           ") <4x BI /W 1 ID " + wide + " EI"                               },
    };
    for (const auto& c : cases) {
        const Parts parts = MakeParts(c.middle);
        const std::string expected = Read(PageOf(parts));
        EXPECT_TRUE(Read(PageOf({Join(parts)})) == expected) << c.what;
        EXPECT_TRUE(Read(PageOf({Join(parts)}), true) == Read(PageOf(parts), true)) << c.what << ", recorded";
    }
}

TEST(ContentWindow, ReadsWhatComesBeforeDamageAndTheNextStream) {
    const Parts parts = MakeParts("");
    const std::string expected = Read(PageOf(parts));
    const std::string unfinished =
        Python("import zlib\nz = zlib.compressobj(0)\nout(z.compress(data) + z.flush(zlib.Z_SYNC_FLUSH))", Join(parts));
    EXPECT_TRUE(Read(PageOf({unfinished + "\xFF\xFF"}, "/Filter /FlateDecode")) == expected);

    const std::string hex = Python("out(data.hex().encode())", Join(parts));
    const std::string small = Read(PageOf({"7120x", "5120>"}, "/Filter /ASCIIHexDecode"));
    EXPECT_TRUE(Read(PageOf({hex + "7120x", "5120>"}, "/Filter /ASCIIHexDecode")).ends_with(small.substr(1))) << small;
}

TEST(ContentWindow, OutlastsASaveOverItsFile) {
    const Parts parts = MakeParts("");
    const std::string expected = Read(PageOf(parts));
    for (const unsigned flags :
         std::initializer_list<unsigned>{0, SDF::SDFDoc::e_incremental, SDF::SDFDoc::e_remove_unused}) {
        const TempFolder folder;
        PDFDoc doc(UString::FromUtf8(folder.Write("saved.pdf", MakeFile(PageOf({Join(parts)})))));
        ElementReader reader;
        reader.Begin(doc.GetPage(1));
        const std::string first = Describe(*reader.Next());
        doc.GetRoot()->PutBool("Changed", true);
        SaveIn(folder, doc, flags);
        EXPECT_TRUE(first + ' ' + DescribeLevel(reader) == expected) << flags;
    }
}

TEST(ContentWindow, OfBorrowedContentOutlastsTheFileItCameFrom) {
    const Parts parts = MakeParts("");
    const TempFolder folder;
    const std::string file = MakeFile(PageOf({Join(parts)}));
    const std::string path = folder.Write("lender.pdf", file);
    auto lender = std::make_unique<PDFDoc>(UString::FromUtf8(path));
    const PDFDoc borrower = CopyForConversion(*lender);
    ElementReader reader;
    reader.Begin(borrower.GetPage(1));
    const std::string first = Describe(*reader.Next());

    lender = nullptr;  // from now on anybody may write to its file
    folder.Write("lender.pdf", std::string(file.size(), 'x'));
    EXPECT_TRUE(first + ' ' + DescribeLevel(reader) == Read(PageOf(parts)));
}

}  // namespace
}  // namespace vnx::PDF
