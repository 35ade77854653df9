// Large documents beside the peers: 10,000 pages, a million objects, a gigabyte. Needs 2.5 GB of temporary room.
// A program that fails or takes more than five seconds shows "nan" for its memory. Our saves wait for the disk.
//
//     cmake --build --preset release --target render text resave objects bench_large && build/release/bench/large
//     [FOLDER]
//
// With a folder, the files are left in it.

#include <filesystem>
#include <fstream>

#include "Filters/Deflater.h"
#include "LargeFile.h"
#include "Programs.h"
#include "SamplePages.h"
#include "Support/Files.h"
#include "Support/Run.h"

using namespace vnx;

namespace {

using Command = std::vector<std::string>;

// Writes three large files and gives each the same four tasks, with our samples and with the peers
// as whole processes. MakeBook makes the file of many pages and the one of large pictures, and
// Bench::MakeLargeFile the one of many objects. Compare turns a file into command lines, and Row
// runs each under a time limit and prints its figures. All tasks share one output folder, where a
// later save replaces an earlier one.
constexpr int e_page_count = 10'000, e_picture_count = 1000;
// A string because it is handed to the timeout program as an argument.
constexpr const char* e_seconds_allowed = "5";

/// Each page has content, a font and a picture of its own, as in a document that was merged from many.
std::string MakeBook(int page_count, int picture_side) {
    // One byte for each pixel of 8-bit gray: a side of 8 gives 64 bytes, a side of 1036 gives
    // 1,073,296, so 1000 such pictures come to about a gigabyte.
    const std::string side = std::to_string(picture_side), samples(picture_side * picture_side, '\x5A');
    const auto reference = [](size_t number) { return std::to_string(number) + " 0 R "; };
    // The second place is held for the page tree, which can only be written once all kids are
    // known. It must be object 2, as each page names that as its parent.
    std::vector<std::string> objects = {"/Type /Catalog /Pages 2 0 R", ""};
    std::string kids;
    for (int number = 1; number <= page_count; ++number) {
        // Object numbers are one more than the index. The references below count on the order of
        // the four additions: page 1 is object 3, with content 4, font 5 and picture 6, and page 2
        // is object 7.
        const size_t page = objects.size() + 1;
        const std::string content = "q 500 0 0 300 50 50 cm /I Do Q BT 50 750 Td /F 14 Tf (Page " +
                                    std::to_string(number) + ") Tj " + Bench::Repeat(10, Bench::e_text_line) + "ET";
        kids += reference(page);
        objects.push_back("/Type /Page /Parent 2 0 R /MediaBox [0 0 612 792] /Contents " + reference(page + 1) +
                          "/Resources <</Font <</F " + reference(page + 2) + ">> /XObject <</I " + reference(page + 3) +
                          ">>>>");
        objects.push_back(
            Test::Stream("/Filter /FlateDecode", Test::AsText(Filters::FlateCompress(Test::AsBytes(content)))));
        objects.push_back("/Type /Font /Subtype /Type1 /BaseFont /Times-Roman");
        // Stored without a filter, so the size of the file follows from the size of the pictures.
        objects.push_back(Test::Stream(
            "/Subtype /Image /ColorSpace /DeviceGray /BitsPerComponent 8 /Width " + side + " /Height " + side,
            samples));
    }
    objects[1] = "/Type /Pages /Count " + std::to_string(page_count) + " /Kids [" + kids + "]";
    return Test::MakeFile(objects);
}

void Row(const char* what, std::initializer_list<Command> commands) {
    std::printf("  %-12s", what);
    // A copy, because the time limit is put in front of it. The name is printed before that, or
    // each column would be headed "timeout".
    for (Command command : commands) {
        std::printf(" |%10s", std::filesystem::path(command[0]).filename().c_str());
        command.insert(command.begin(), {"timeout", e_seconds_allowed});
        Bench::TimeProgram(command, 2);
    }
    std::printf("\n");
}

// The page count also serves as the number of the last page, which is the only one drawn in the
// first row.
void Compare(const char* name, const std::string& path, int page_count, const Test::TempFolder& output) {
    const std::string last = std::to_string(page_count), saved = output / "saved.pdf";
    std::printf("%s, %ju MB\n", name, std::filesystem::file_size(path) >> 20);
    // clang-format off
    Row("last page", {{Test::SamplePath("render"), "--dpi", "72", "--pages", last + '-' + last, "--out", output.GetPath(), path},
                      {"mutool", "draw", "-o", output / "mutool.png", path, last},
                      {"pdftoppm", "-r", "72", "-png", "-f", last, "-l", last, path, output / "pdftoppm"}});
    Row("all text", {{Test::SamplePath("text"), path},
                     {"mutool", "draw", "-F", "txt", path},
                     {"pdftotext", path, "-"}});
    Row("all objects", {{Test::SamplePath("objects"), path},
                        {"mutool", "show", path, "grep"},
                        {"qpdf", "--json", "--json-key=qpdf", "--json-object=trailer", path}});
    Row("save", {{Test::SamplePath("resave"), "--mode", "compatible", path, saved},
                 {"mutool", "clean", path, saved},
                 {"qpdf", "--stream-data=preserve", path, saved}});
    // clang-format on
}

}  // namespace

int main(int argc, char** argv) {
    const Test::TempFolder output;
    // A folder given by the caller must exist already, since opening a stream creates files but no
    // folders.
    const std::string folder = argc > 1 ? argv[1] : output.GetPath();
    const std::string pages = folder + "/pages.pdf", objects = folder + "/objects.pdf", heavy = folder + "/heavy.pdf";
    // Made in children, so that strings of up to a gigabyte do not stay in this process.
    Bench::InChild([&] { std::ofstream(pages, std::ios::binary) << MakeBook(e_page_count, 8); });
    Bench::InChild([&] { std::ofstream(objects, std::ios::binary) << Bench::MakeLargeFile(1'000'000); });
    Bench::InChild([&] { std::ofstream(heavy, std::ios::binary) << MakeBook(e_picture_count, 1036); });

    std::setbuf(stdout, nullptr);
    Compare("10,000 pages", pages, e_page_count, output);
    Compare("a million objects", objects, 1, output);
    Compare("1,000 pictures", heavy, e_picture_count, output);
}
