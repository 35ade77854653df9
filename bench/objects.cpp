// Opens and walks files of a million objects, sound and broken, beside qpdf.
//     build/release/bench/objects [NUMBER_OF_OBJECTS]

#include <cstdio>
#include <string>

#include "LargeFile.h"
#include "SDF/SDFDoc.h"
#include "Support/Files.h"
#include "Support/Run.h"
#include "Timing.h"

using namespace vnx;

namespace {

// Makes one large file in three forms and measures opening it and asking every object for its
// type, here and then as a whole process beside qpdf. For the latter the program starts itself:
// with exactly two arguments, main just walks the file named second. Walk gives each thread one
// run of object numbers, and the runs meet without gap or overlap: of 10 objects on 8 threads,
// part 3 takes numbers 3 and 4. The products are made in 64 bits, so large sizes do not overflow.
void Walk(const SDF::SDFDoc& doc, int thread_count) {
    const uint64_t size = doc.XRefSize();
    Bench::OnThreads(thread_count, [&](int part) {
        for (uint32_t number = size * part / thread_count; number < size * (part + 1) / thread_count; ++number)
            doc.GetObj(number)->GetType();
    });
}

/// The walk as a process of its own, to be measured as qpdf is.
int WalkFile(const char* path) {
    Walk(SDF::SDFDoc(UString::FromUtf8(path)), 1);
    return 0;
}

void MeasureProcess(const char* what, std::vector<std::string> command) {
    command.insert(command.begin(), {"/usr/bin/time", "-f", "%e s (%U user, %S system), %M kB"});
    const std::string errors = Test::RunProgram(command).errors;
    // Keeps only the last line, which is the one from time. The search starts before the final
    // line break; if it finds no other, npos + 1 is 0 and the whole text is printed.
    std::printf("  %-28s%s", what, errors.substr(errors.rfind('\n', errors.size() - 2) + 1).c_str());
}

void Measure(const char* what, const std::string& path, const char* self) {
    std::printf("%s\n", what);
    const UString name = UString::FromUtf8(path);
    std::printf("  %-28s%.3f s\n", "open", Bench::Seconds([&] { const SDF::SDFDoc doc(name); }));
    for (const int thread_count : {1, 8}) {
        // Opened again for each thread count, so the second walk does not find objects that the
        // first has loaded.
        const SDF::SDFDoc doc(name);
        std::printf("  walk with %d threads         %.3f s\n", thread_count,
                    Bench::Seconds([&] { Walk(doc, thread_count); }, 1));
    }
    MeasureProcess("open, walk and close", {self, "--walk", path});
    MeasureProcess("qpdf: open, walk and close", {"qpdf", "--json", "--json-key=qpdf", "--json-object=trailer", path});
}

}  // namespace

int main(int argc, char** argv) {
    if (argc == 3)
        return WalkFile(argv[2]);

    const Test::TempFolder folder;
    std::string file = Bench::MakeLargeFile(argc > 1 ? std::stoi(argv[1]) : 1'000'000);
    const std::string classic = folder.Write("classic.pdf", file);
    // Changes `file` in place, so the classic copy has to be written first. The last "startxref"
    // becomes "xxxxxxref" of the same length: all offsets stay right, but the way to the table is
    // lost.
    const std::string broken = folder.Write("broken.pdf", file.replace(file.rfind("startxref"), 5, "xxxxx"));
    const std::string packed = folder / "packed.pdf";
    // Reads the classic file, which must be on disk by now.
    Test::RunProgram({"qpdf", "--object-streams=generate", classic, packed});

    Measure("a classic table", classic, argv[0]);
    Measure("object streams", packed, argv[0]);
    Measure("to be rebuilt", broken, argv[0]);
}
