// Plain texts that become pages, in both styles.

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Convert/Text/Text2PDF.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using vnx::PDF::Text2PDF;
    for (const Text2PDF::Style style : {Text2PDF::e_prose, Text2PDF::e_code}) {
        // The try block is inside the loop, and the document is new each time, so a text that
        // fails as prose is still tried as code.
        try {
            vnx::PDF::PDFDoc doc;
            Text2PDF::Convert(doc, vnx::Common::ToStdString({data, size}), style);
        } catch (const vnx::Common::Exception&) {
        }
    }
    return 0;
}
