/*
 * Supplies a three-page document and the steps for saving, opening and inspecting it. Book()
 * yields object bodies, BookFile() joins them into a file with a trailer, and the save helpers
 * turn a changed document into a file or a string. Titles and page content are read back through
 * the library, while IsSoundBook() puts a saved file before qpdf and pdftotext.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>

#include "Common/ByteSpan.h"
#include "SDF/SDFLinarDoc.h"
#include "SDF/StreamFilters.h"
#include "Support/Expect.h"
#include "Support/MakeSDFDoc.h"
#include "Support/Run.h"

// What the tests of saving, encryption and signing share.
namespace vnx::Test {

// The flags combine bitwise, and 0 sets none of them. The "without unused" row also switches on
// hex strings, so one save exercises both.
inline constexpr struct {
    const char* name;
    uint32_t flags;
} save_modes[] = {
    {"full",                  0                                                        },
    {"compatible",            SDF::SDFDoc::e_compatibility                             },
    {"incremental",           SDF::SDFDoc::e_incremental                               },
    {"without unused",        SDF::SDFDoc::e_remove_unused | SDF::SDFDoc::e_hex_strings},
    {"linearized",            SDF::SDFDoc::e_linearized                                },
    {"linearized compatible", SDF::SDFDoc::e_linearized | SDF::SDFDoc::e_compatibility },
};

/// Three pages that say "Page 1" and so on. 1 is the catalog, 3 to 5 the pages, 6 to 8 their content, 9 and 10 fonts,
/// 11 the information, 12 a thumbnail, 13 and 14 the outline, 15 the destinations; nothing refers to 16.
inline std::vector<std::string> Book(const std::string& catalog_entries = "") {
    const auto content = [](const std::string& font, const std::string& number) {
        return Stream("", "BT /" + font + " 12 Tf 10 50 Td (Page " + number + ") Tj ET");
    };
    // Object numbers follow from the position in this list, so inserting anywhere but at the end
    // breaks the references. Page 1 has its own resources with font A; pages 2 and 3 inherit font
    // B from the page tree's root.
    return {
        "/Type /Catalog /Pages 2 0 R /Outlines 13 0 R /Dests 15 0 R " + catalog_entries,
        "/Type /Pages /Count 3 /Kids [3 0 R 4 0 R 5 0 R] /MediaBox [0 0 100 100] /Resources <</Font <</B 10 0 R>>>>",
        "/Type /Page /Parent 2 0 R /Contents 6 0 R /Resources <</Font <</A 9 0 R>>>>",
        "/Type /Page /Parent 2 0 R /Contents 7 0 R /Thumb 12 0 R",
        "/Type /Page /Parent 2 0 R /Contents 8 0 R",
        content("A", "1"),
        content("B", "2"),
        content("B", "3"),
        "/Type /Font /Subtype /Type1 /BaseFont /Helvetica",
        "/Type /Font /Subtype /Type1 /BaseFont /Courier",
        "/Title (Old title)",
        Stream("/Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray", "x"),
        "/Type /Outlines /First 14 0 R /Last 14 0 R /Count 1",
        "/Title (Chapter) /Parent 13 0 R /Dest [4 0 R /Fit]",
        "/End [5 0 R /Fit]",
        "/Orphan true"};
}

inline std::string BookFile(const std::string& catalog_entries = "") {
    // The trailer must name object 11 as the information dictionary, because SetTitle() and
    // GetTitle() reach the title through it.
    return MakeFile(Book(catalog_entries), "/Info 11 0 R");
}

inline SDF::SDFLinarDoc OpenPath(const std::string& path) { return SDF::SDFLinarDoc(UString::FromUtf8(path)); }

inline std::string SaveAs(SDF::SDFDoc& doc, const std::string& path, uint32_t flags = 0) {
    doc.Save(UString::FromUtf8(path), flags, nullptr, "%PDF-1.7");
    return path;
}

inline std::string SaveToText(SDF::SDFDoc& doc, uint32_t flags = 0) {
    const char* bytes = nullptr;
    size_t size = 0;
    doc.Save(bytes, size, flags, nullptr, "%PDF-1.7");
    // Copies by length, so zero bytes in the saved file survive and the result does not depend on
    // the buffer behind the pointer.
    return {bytes, size};
}

inline void SetTitle(SDF::SDFDoc& doc, std::string_view title) {
    doc.GetTrailer()->FindObj("Info")->PutString("Title", title);
}

inline std::string GetTitle(const SDF::SDFDoc& doc) {
    return std::string(doc.GetTrailer()->FindObj("Info")->GetValue("Title")->GetStringView());
}

inline std::string ReadPageContent(const SDF::SDFDoc& doc, size_t index) {
    // Counts from 0 directly in the root's Kids, so 0 gives "Page 1" of the book. This needs a
    // flat page tree and a single content stream per page.
    const SDF::Obj* page = doc.GetRoot()->FindObj("Pages")->FindObj("Kids")->GetAt(index);
    return AsText(SDF::ReadDecodedStream(*page->FindObj("Contents")));
}

/// As independent programs see it.
inline testing::AssertionResult IsSoundBook(const std::string& path, const std::string& title,
                                            const std::string& password = "") {
    const Outcome check = RunProgram({"qpdf", "--check", "--password=" + password, path});
    // qpdf also exits with a nonzero status for mere warnings, so a file that it can read but
    // complains about fails here too.
    if (check.status != 0)
        return testing::AssertionFailure() << check.output << check.errors;
    // With -htmlmeta the document title appears in a title tag, and the final dash sends the text
    // to standard output, where title and page text are searched together.
    const std::string text = RunProgram({"pdftotext", "-upw", password, "-htmlmeta", path, "-"}).output;
    for (const std::string& part : {"<title>" + title, std::string("Page 1"), std::string("Page 3")})
        if (text.find(part) == std::string::npos)
            return testing::AssertionFailure() << "no " << part << " in " << text;
    return testing::AssertionSuccess();
}

}  // namespace vnx::Test
