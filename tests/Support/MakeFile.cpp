#include "Support/MakeFile.h"

namespace vnx::Test {

using namespace std::string_literals;

std::string MakeFile(const std::vector<std::string>& objects, std::string_view trailer) {
    std::string file = "%PDF-1.7\n";
    std::string table = "0000000000 65535 f \n";
    size_t count = 1;
    for (const std::string& object : objects) {
        const std::string offset = std::to_string(file.size());
        table += std::string(10 - offset.size(), '0') + offset + " 00000 n \n";

        const bool is_entries = object.empty() || object.starts_with('/');
        file += std::to_string(count++) + " 0 obj\n" + (is_entries ? "<< " + object + " >>" : object) + "\nendobj\n";
    }

    const std::string size = std::to_string(count);
    const std::string start = std::to_string(file.size());
    file += "xref\n0 " + size + "\n" + table;
    file += "trailer\n<< /Size " + size + " /Root 1 0 R " + std::string(trailer) + " >>\n";
    return file += "startxref\n" + start + "\n%%EOF\n";
}

std::string Stream(std::string_view entries, std::string_view data) {
    return "<< "s.append(entries) + " /Length " + std::to_string(data.size()) + " >>\nstream\n" + std::string(data) +
           "\nendstream";
}

std::vector<std::string> OnePage(std::string_view content, std::string_view resources,
                                 const std::vector<std::string>& more, std::string_view page_entries) {
    std::vector<std::string> objects = {
        "/Type /Catalog /Pages 2 0 R",
        "/Type /Pages /Count 1 /Kids [3 0 R] /MediaBox [0 0 100 100]",
        "/Type /Page /Parent 2 0 R /Contents 4 0 R /Resources << "s.append(resources).append(" >> ").append(
            page_entries),
        Stream("", content),
    };
    objects.insert(objects.end(), more.begin(), more.end());
    return objects;
}

}  // namespace vnx::Test
