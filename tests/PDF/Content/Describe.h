#pragma once

#include <sstream>
#include <string>

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "PDF/Element.h"
#include "PDF/IElementReader.h"
#include "SDF/Obj.h"

namespace vnx::Test {

/// Resources with Courier as /F, whose glyphs are all 0.6 em wide.
inline const std::string courier = "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Courier >> >> ";

inline std::string DescribePath(const PDF::Element& path) {
    std::ostringstream out;
    for (const uint8_t op : path.GetPathTypes())
        out << " mlcqrh"[op];
    out << '(';
    for (const double& number : path.GetPathPoints())
        out << (&number == path.GetPathPoints().data() ? "" : " ") << number;
    out << ')'
        << (!path.IsFilled()       ? ""
            : path.IsWindingFill() ? "f"
                                   : "f*")
        << (path.IsStroked() ? "S" : "")
        << (!path.IsClippingPath()     ? ""
            : path.IsClipWindingFill() ? "W"
                                       : "W*");
    return out.str();
}

/// A short text for an element, much like the content that makes it. "~" marks what optional content hides.
inline std::string Describe(const PDF::Element& element) {
    constexpr const char* names[] = {"",   "",     "BT", "",  "Td",  "ET",  "image", "inline",
                                     "sh", "form", "q",  "Q", "BMC", "EMC", "MP"};
    std::ostringstream out;
    out << (element.IsOCVisible() ? "" : "~") << names[element.GetType()];
    if (element.GetType() == PDF::Element::e_path)
        out << DescribePath(element);
    if (element.GetType() == PDF::Element::e_inline_image)
        out << element.GetImageDataSize();
    if (element.GetType() == PDF::Element::e_text && !element.GetChars().empty())
        out << Common::AsText(element.GetTextData()) << '@' << element.GetChars()[0].x << ','
            << element.GetChars()[0].y;
    return out.str();
}

/// The rest of the reader's level. Forms are entered, between braces; what throws shows as its message in brackets.
inline std::string DescribeLevel(PDF::IElementReader& reader) {
    std::string text;
    for (;;) {
        try {
            const PDF::Element* element = reader.Next();
            if (!element)
                return text.empty() ? text : text.substr(1);
            text += ' ' + Describe(*element);
            if (element->GetType() == PDF::Element::e_form) {
                reader.FormBegin();
                text += '{' + DescribeLevel(reader) + '}';
                reader.End();
            }
        } catch (const Common::Exception& error) {
            text += std::string(" [") + error.GetMessage() + ']';
        }
    }
}

}  // namespace vnx::Test
