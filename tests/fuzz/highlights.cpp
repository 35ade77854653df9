// Reads any bytes as highlights XML, and finds what it marks on a page.

#include "PDF/Highlights.h"

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "Support/MakeFile.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace vnx;
    Corvix::Initialize();
    static const std::string file =
        Test::MakeFile(Test::OnePage("BT /F 12 Tf 14 TL 10 80 Td (some words) Tj T* (on two lines) Tj ET",
                                     "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >>"));
    static PDF::PDFDoc doc(Common::AsBytes(file));
    const UString text(reinterpret_cast<const char*>(data), static_cast<int>(size), UString::e_bytes_sized);
    if (text.View().find(u'<') == std::u16string_view::npos)  // it would name a file
        return 0;
    try {
        PDF::Highlights highlights;
        highlights.Load(text);
        highlights.GetRuns(doc);
    } catch (const Common::Exception&) {
    }
    return 0;
}
