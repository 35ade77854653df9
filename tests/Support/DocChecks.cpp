/*
 * Turns objects, streams and saved files into short strings that tests can compare. `Syntax` and
 * `SyntaxOfValue` call each other to walk nested arrays and dictionaries. `CheckedWords` and
 * `PeerPixels` run other programs on a path, so a document has to be saved before they can look at
 * it.
 */
#include "Support/DocChecks.h"

#include <sstream>

#include "Common/NumberText.h"
#include "SDF/StreamFilters.h"
#include "Support/Run.h"

namespace vnx::Test {

using SDF::Obj;

namespace {

// Stopping at references keeps the recursion finite where objects refer to each other, as a page
// and its parent do.
std::string SyntaxOfValue(const Obj* obj) {
    return obj->IsIndirect() ? std::to_string(obj->GetObjNum()) + " 0 R" : Syntax(obj);
}

}  // namespace

std::string Syntax(const Obj* obj) {
    if (!obj)
        return "none";
    std::string inside;
    switch (obj->GetType()) {
        case Obj::e_null:
            return "null";
        case Obj::e_bool:
            return obj->GetBool() ? "true" : "false";
        case Obj::e_number:
            return Common::DoubleToAscii(obj->GetNumber());
        case Obj::e_name:
            return '/' + std::string(obj->GetName());
        case Obj::e_string:
            return '(' + obj->GetAsPDFText().ConvertToUtf8() + ')';
        case Obj::e_array:
            for (const Obj* element : obj->Elements())
                inside += ' ' + SyntaxOfValue(element);
            // Each element brings a blank in front, and the first is cut off here. Erasing from an
            // empty string does nothing, so an empty array gives "[]".
            return '[' + inside.erase(0, 1) + ']';
        default:
            for (const auto [key, value] : obj->Entries())
                inside += ' ' + Syntax(key) + ' ' + SyntaxOfValue(value);
            return "<<" + inside.erase(0, 1) + ">>";
    }
}

std::string ContentOf(const Obj* streams) {
    std::string content;
    if (streams->IsArray()) {
        for (const Obj* stream : streams->Elements())
            content += ContentOf(stream);
        return content;
    }
    // Each byte is replaced by itself, so "\r\n" shows as "||".
    for (const uint8_t byte : SDF::ReadDecodedStream(*streams))
        content += byte == '\r' || byte == '\n' ? '|' : static_cast<char>(byte);
    return content;
}

std::unique_ptr<PDF::PDFDoc> MakeNumberedPages(const std::string& prefix, int count) {
    // An object's number is its index plus one. Object 2, the page tree, stays empty until the
    // kids are known.
    std::vector<std::string> objects = {"/Type /Catalog /Pages 2 0 R", "",
                                        "/Type /Font /Subtype /Type1 /BaseFont /Helvetica"};
    std::string kids;
    for (int i = 1; i <= count; ++i) {
        // Three objects exist at first, so page 1 is object 4 with content 5, and page 2 is object
        // 6 with content 7.
        kids += std::to_string(objects.size() + 1) + " 0 R ";
        objects.push_back("/Type /Page /Parent 2 0 R /Contents " + std::to_string(objects.size() + 2) + " 0 R");
        objects.push_back(Stream("", "BT /F 20 Tf 10 40 Td (" + prefix + std::to_string(i) + ") Tj ET"));
    }
    objects[1] = "/Type /Pages /MediaBox [0 0 100 100] /Resources <</Font <</F 3 0 R>>>> /Count " +
                 std::to_string(count) + " /Kids [" + kids + "]";
    return MakeDoc(objects);
}

std::string CheckedWords(const std::string& path) {
    if (const Outcome check = RunProgram({"qpdf", "--check", path}); check.status != 0)
        return check.output + check.errors;
    std::istringstream text(RunProgram({"pdftotext", path, "-"}).output);
    std::string words;
    for (std::string word; text >> word;)
        words += ' ' + word;
    return words.erase(0, 1);
}

std::string PeerPixels(const std::string& path, int page) {
    const std::string number = std::to_string(page);
    const std::string image = RunProgram({"pdftoppm", "-gray", "-r", "72", "-f", number, "-l", number, path}).output;
    // The image header ends with the greatest grey value, 255, on its own line; the pixels start
    // right after these five bytes.
    return image.substr(image.find("\n255\n") + 5);
}

}  // namespace vnx::Test
