#pragma once

#include <string>
#include <vector>

#include "Support/MakeDoc.h"

namespace vnx::Test {

/// Pages of 300 by 300 points with the font /F: Courier, 6 points wide at the size of 10 that `Lines` uses.
/// Its code 1 is the ligature ffi, 2 a curly apostrophe, 3 a character beyond the first plane and 4 no character.
inline std::unique_ptr<PDF::PDFDoc> MakeTextDoc(const std::vector<std::string>& contents,
                                                const std::string& page_entries = "") {
    std::vector<std::string> objects = {
        "/Type /Catalog /Pages 2 0 R", "",
        "/Type /Font /Subtype /Type1 /BaseFont /Courier /ToUnicode 4 0 R "
        "/Encoding <</BaseEncoding /WinAnsiEncoding /Differences [1 /A /B /C /D]>>",
        Stream("",
               "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <20> <7E> <0020> endbfrange "
               "4 beginbfchar <01> <FB03> <02> <2019> <03> <D83DDE00> <04> <FFFE> endbfchar")};
    std::string kids;
    for (const std::string& content : contents) {
        objects.push_back(Stream("", content));
        objects.push_back("/Type /Page /Parent 2 0 R /Contents " + std::to_string(objects.size()) + " 0 R " +
                          page_entries);
        kids += std::to_string(objects.size()) + " 0 R ";
    }
    objects[1] = "/Type /Pages /MediaBox [0 0 300 300] /Resources <</Font <</F 3 0 R>> >> /Kids [" + kids +
                 "] /Count " + std::to_string(contents.size());
    return MakeDoc(objects);
}

/// Content that shows the lines of `text` from (10, `top`) down, 12 points apart.
inline std::string Lines(std::string_view text, int top = 200) {
    std::string content = "BT /F 10 Tf 12 TL 10 " + std::to_string(top) + " Td (";
    for (const char c : text)
        content += c == '\n' ? ") Tj T* (" : c == '(' || c == ')' ? std::string{'\\', c} : std::string{c};
    return content + ") Tj ET\n";
}

/// A page that shows lines of any characters, from left to right in the order given.
inline std::unique_ptr<PDF::PDFDoc> MakeUnicodeDoc(std::initializer_list<std::u16string_view> lines) {
    std::string content = "BT /U 10 Tf 12 TL 10 280 Td ";
    for (const std::u16string_view line : lines) {
        content += "<";
        for (const char16_t unit : line)
            for (const int shift : {12, 8, 4, 0})
                content += "0123456789ABCDEF"[unit >> shift & 15];
        content += "> Tj T* ";
    }
    const std::string ranges =
        "1 begincodespacerange <0000> <FFFF> endcodespacerange 1 beginbfrange <0000> <FFFF> <0000> endbfrange";
    return MakeDoc(OnePage(content + "ET", "/Font << /U 5 0 R >>",
                           {"/Type /Font /Subtype /Type0 /BaseFont /Any /Encoding /Identity-H /ToUnicode 7 0 R "
                            "/DescendantFonts [6 0 R]",
                            "/Type /Font /Subtype /CIDFontType2 /BaseFont /Any /DW 600 /CIDSystemInfo << /Registry "
                            "(Adobe) /Ordering (Identity) /Supplement 0 >>",
                            Stream("", ranges)},
                           "/MediaBox [0 0 400 300]"));
}

}  // namespace vnx::Test
