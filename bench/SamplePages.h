/*
 * Builds whole PDF files as strings in memory, so that a benchmark can choose exactly what its
 * pages hold. A long content is made by repeating a short piece of it, and the result is then
 * wrapped in a file with one font, one form and a cross-reference table. All pages share a single
 * content stream, so more pages hardly make the file larger.
 */
#pragma once

#include <string>

#include "Common/ByteSpan.h"

namespace vnx::Bench {

/// As typesetters write it, in kerned pieces. Each repeat stands one line lower.
inline constexpr const char* e_text_line =
    "/F 10 Tf 0 -12 Td "
    "[(The)-280(quic)25(k)-280(bro)15(wn)-280(fo)30(x)-280(jumps)-280(o)20(v)25(er)-280(the)-280(lazy)"
    "-280(dog,)-280(and)-280(then)-280(runs)-280(a)10(w)15(ay)-280(through)-280(the)-280(ev)25(ening)-280(fields.)] "
    "TJ\n";

inline std::string Repeat(int count, const std::string& text) {
    std::string result;
    for (int i = 0; i < count; ++i)
        result += text;
    return result;
}

/// A file whose pages all have the same content, Times as the font /F, and the form /X.
inline std::string MakePages(int page_count, const std::string& content, const std::string& form = "") {
    std::string file = "%PDF-1.4\n", table = "0000000000 65535 f \n", kids;
    int count = 0;
    const auto add = [&](const std::string& object) {
        // Adding 10'000'000'000 and dropping the leading 1 pads the offset to ten digits: the
        // first object starts at 9, which gives 10000000009 and then 0000000009. It must run
        // before the object is appended, while the size of the file is still the object's offset.
        table += std::to_string(10'000'000'000 + file.size()).substr(1) + " 00000 n \n";
        file += std::to_string(++count) + " 0 obj " + object + " endobj\n";
    };
    const auto stream = [](const std::string& entries, const std::string& data) {
        return "<< " + entries + " /Length " + std::to_string(data.size()) + " >> stream\n" + data + "\nendstream";
    };
    for (int i = 0; i < page_count; ++i)
        kids += std::to_string(6 + i) + " 0 R ";

    // The order of these calls gives the objects their numbers, which the texts refer to: pages 2,
    // font 3, form 4, content 5, and from 6 on the pages that `kids` already lists.
    add("<< /Type /Catalog /Pages 2 0 R >>");
    add("<< /Type /Pages /MediaBox [0 0 612 792] /Count " + std::to_string(page_count) + " /Kids [" + kids +
        "] /Resources << /Font << /F 3 0 R >> /XObject << /X 4 0 R >> >> >>");
    add("<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >>");
    add(stream("/Subtype /Form /BBox [0 0 9 9]", form));
    add(stream("", content));
    for (int i = 0; i < page_count; ++i)
        add("<< /Type /Page /Parent 2 0 R /Contents 5 0 R >>");
    // One more than the objects, since the table also has the free entry 0.
    const std::string size = std::to_string(count + 1);
    return file + "xref\n0 " + size + '\n' + table + "trailer << /Root 1 0 R /Size " + size + " >>\nstartxref\n" +
           std::to_string(file.size()) + "\n%%EOF\n";
}

}  // namespace vnx::Bench
