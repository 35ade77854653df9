#pragma once

#include <cmath>
#include <initializer_list>
#include <sstream>
#include <string>
#include <vector>

#include "PDF/Annots/Widget.h"
#include "PDF/ElementReader.h"
#include "Support/Files.h"
#include "Support/MakeDoc.h"
#include "Support/Run.h"

namespace vnx::Test {

/// As `OnePage`, with a form whose font is Courier at 10 points, each letter 6 wide. Its fields, which are the page's
/// annotations too, are the first `field_count` of `more`: objects 5 and on.
inline std::vector<std::string> FormPage(const std::vector<std::string>& more, const std::string& form_entries = "",
                                         int field_count = 1, const std::string& page_entries = "") {
    std::string fields = "[";
    for (int i = 0; i < field_count; ++i)
        fields += std::to_string(5 + i) + " 0 R ";
    std::vector<std::string> objects = OnePage("", "", more, "/Annots " + fields + "] " + page_entries);
    objects[0] +=
        " /AcroForm <</DA (/Cour 10 Tf) /DR <</Font <</Cour <</Subtype /Type1 /BaseFont /Courier /Encoding "
        "/WinAnsiEncoding>>>>>> /Fields " +
        fields + "] " + form_entries + ">>";
    return objects;
}

inline PDF::Annots::Widget GetWidget(PDF::PDFDoc& doc, int obj_num = 5) {
    return PDF::Annots::Widget(doc.GetSDFDoc().GetObj(obj_num));
}

/// The runs of text in an appearance, each as "text x,y size|", to a tenth of a point.
inline std::string RunsOf(SDF::Obj* appearance) {
    const auto rounded = [](double value) { return std::round(value * 10) / 10 + 0.0; };
    std::ostringstream runs;
    PDF::ElementReader reader;
    reader.Begin(appearance);
    while (const PDF::Element* element = reader.Next()) {
        if (element->GetType() != PDF::Element::e_text)
            continue;
        const Common::Matrix2D place = element->GetCTM() * element->GetTextMatrix();
        runs << element->GetTextString().ConvertToUtf8() << ' ' << rounded(place.m_h) << ',' << rounded(place.m_v)
             << ' ' << rounded(element->GetGState()->GetFontSize()) << '|';
    }
    return runs.str();
}

/// All that a file holds, also what nothing refers to, with the streams decoded.
inline std::string AllContent(const std::string& path) {
    const std::string plain = path + ".plain";
    RunProgram({"qpdf", "--qdf", "--object-streams=disable", "--preserve-unreferenced", path, plain});
    return ReadFile(plain);
}

/// Those of `words` that stand in `text`.
inline std::string FindWords(const std::string& text, std::initializer_list<const char*> words) {
    std::string found;
    for (const char* word : words)
        if (text.find(word) != std::string::npos)
            found += std::string(word) + ' ';
    return found;
}

}  // namespace vnx::Test
