#pragma once

#include <string>

#include "Common/NumberText.h"
#include "SDF/Obj.h"
#include "SDF/StreamFilters.h"
#include "Support/Files.h"

namespace vnx::Test {

/// An object much as a file has it, but without escapes, and with a stream's decoded data in braces.
inline std::string Describe(const SDF::Obj& obj, bool resolve = true) {
    if (obj.IsIndirect() && !resolve)
        return std::to_string(obj.GetObjNum()) + "R";
    std::string text;
    switch (obj.GetType()) {
        case SDF::Obj::e_null:
            return "null";
        case SDF::Obj::e_bool:
            return obj.GetBool() ? "true" : "false";
        case SDF::Obj::e_number:
            return Common::DoubleToAscii(obj.GetNumber());
        case SDF::Obj::e_name:
            return '/' + std::string(obj.GetNameView());
        case SDF::Obj::e_string:
            return '(' + std::string(obj.GetStringView()) + ')';
        case SDF::Obj::e_array:
            for (const SDF::Obj* element : obj.Elements())
                text += (text.empty() ? "" : " ") + Describe(*element, false);
            return '[' + text + ']';
        case SDF::Obj::e_dict:
            for (const auto [key, value] : obj.Entries())
                text += Describe(*key) + ' ' + Describe(*value, false);
            return "<<" + text + ">>";
        case SDF::Obj::e_stream:
            return '{' + AsText(SDF::ReadDecodedStream(obj)) + '}';
    }
    return text;
}

}  // namespace vnx::Test
