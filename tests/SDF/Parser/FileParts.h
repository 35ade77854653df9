#pragma once

#include <string>
#include <vector>

#include "Support/MakeFile.h"

// For files that `MakeFile` is too sound to write.
namespace vnx::Test {

inline std::string Replaced(std::string text, std::string_view old_text, std::string_view new_text) {
    return text.replace(text.find(old_text), old_text.size(), new_text);
}

inline std::string Object(int obj_num, std::string_view value) {
    return std::to_string(obj_num) + " 0 obj\n" + std::string(value) + "\nendobj\n";
}

inline std::string ObjStream(const std::vector<std::pair<int, std::string>>& members, std::string entries = "") {
    std::string list, data;
    for (const auto& [obj_num, value] : members) {
        list += std::to_string(obj_num) + ' ' + std::to_string(data.size()) + ' ';
        data += value + ' ';
    }
    entries = "/Type/ObjStm/N " + std::to_string(members.size()) + "/First " + std::to_string(list.size()) + entries;
    return Stream(entries, list + data);
}

/// A cross-reference stream whose rows are given as hexadecimal digits.
inline std::string XRefStream(const std::string& entries, const std::string& rows) {
    return Object(99, Stream("/Type/XRef/Filter/ASCIIHexDecode" + entries, rows));
}

/// A row for /W [1 2 0].
inline std::string Row(int type, size_t field) {
    char text[32];
    snprintf(text, sizeof text, "%02X%04zX", type, field);
    return text;
}

/// The entry of a classic table for the object that begins with `header`.
inline std::string Entry(const std::string& file, std::string_view header) {
    return std::to_string(file.rfind(header)) + " 0 n\n";
}

/// The file, a cross-reference section, and the "startxref" that leads to it.
inline std::string WithSection(const std::string& file, const std::string& section) {
    return file + section + "\nstartxref\n" + std::to_string(file.size()) + "\n%%EOF\n";
}

inline std::string PrevOf(const std::string& file) {
    return "/Prev " + std::to_string(std::stoi(file.substr(file.rfind("startxref") + 9)));
}

}  // namespace vnx::Test
