/*
 * Opens documents from bytes built in memory and saves them to a folder.
 */
#include "Support/MakeDoc.h"

namespace vnx::Test {

std::unique_ptr<PDF::PDFDoc> MakeDoc(const std::vector<std::string>& objects, std::string_view trailer) {
    return std::make_unique<PDF::PDFDoc>(AsBytes(MakeFile(objects, trailer)));
}

std::string SaveIn(const TempFolder& folder, PDF::PDFDoc& doc, unsigned flags) {
    // The name is fixed, so saving again uses the same path.
    const std::string path = folder / "saved.pdf";
    doc.Save(UString::FromUtf8(path), flags);
    return path;
}

}  // namespace vnx::Test
