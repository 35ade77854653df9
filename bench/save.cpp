// Opens large files and saves them in each mode with the resave sample, beside qpdf doing the same. Ours includes
// waiting until the file is on the disk.
//
//     cmake --build --preset release --target resave bench_save && build/release/bench/save [MEGABYTES]

#include <fstream>

#include "LargeFile.h"
#include "Programs.h"
#include "SDF/SDFDoc.h"
#include "SDF/Security/StdSecurityHandler.h"
#include "Support/Files.h"
#include "Support/Run.h"

using namespace vnx;

namespace {

/// Without a change, an update would add nothing.
constexpr const char* e_title = "Saved again";

/// Pages with a megabyte of image data each.
void WriteHeavyFile(const std::string& path, int megabytes) {
    SDF::SDFDoc doc(Test::AsBytes(Test::MakeFile(Test::OnePage(""))));
    const std::vector<uint8_t> samples(1 << 20, 0x5A);
    SDF::Obj* pages = doc.GetObj(2);
    for (int i = 0; i < megabytes; ++i) {
        SDF::Obj* page = pages->FindObj("Kids")->PushBack(doc.ImportObj(doc.GetObj(3), false));
        page->Put("Parent", pages);
        page->PutDict("Resources")->PutDict("XObject")->Put("I", doc.CreateIndirectStream(samples));
    }
    pages->PutNumber("Count", megabytes + 1);
    doc.Save(UString::FromUtf8(path), 0, nullptr, "%PDF-1.7");
}

void Encrypt(const std::string& path, const std::string& encrypted) {
    SDF::SDFDoc doc(UString::FromUtf8(path));
    doc.SetSecurityHandler(std::make_unique<SDF::StdSecurityHandler>(SDF::StdSecurityHandler::e_AES));
    doc.Save(UString::FromUtf8(encrypted), 0, nullptr, "%PDF-1.7");
}

void Compare(const char* what, const std::string& path, const std::string& output) {
    const struct {
        const char* name;
        std::vector<std::string> qpdf_options;
    } modes[] = {
        {"full",       {"--object-streams=generate"}               },
        {"compatible", {"--object-streams=disable"}                },
        {"linearized", {"--object-streams=generate", "--linearize"}},
    };
    const std::string resave = Test::SamplePath("resave");
    for (const auto& mode : modes) {
        std::printf("%-16s%-12s", what, mode.name);
        Bench::TimeProgram({resave, "--mode", mode.name, "--title", e_title, path, output});
        std::vector<std::string> qpdf = {"qpdf", "--stream-data=preserve", path, output};
        qpdf.insert(qpdf.end(), mode.qpdf_options.begin(), mode.qpdf_options.end());
        Bench::TimeProgram(qpdf);
        std::printf("\n");
    }
    std::printf("%-16s%-12s", what, "incremental");
    Bench::TimeProgram({resave, "--mode", "incremental", "--title", e_title, path, path});
    std::printf("\n");
}

}  // namespace

int main(int argc, char** argv) {
    const int megabytes = argc > 1 ? std::stoi(argv[1]) : 1000;
    const Test::TempFolder folder;
    const std::string many = folder / "many.pdf", heavy = folder / "heavy.pdf", encrypted = folder / "encrypted.pdf";
    Bench::InChild([&] { std::ofstream(many, std::ios::binary) << Bench::MakeLargeFile(500 * megabytes); });
    Bench::InChild([&] { WriteHeavyFile(heavy, megabytes); });
    Bench::InChild([&] { Encrypt(heavy, encrypted); });

    std::setbuf(stdout, nullptr);
    std::printf("%d objects; %d MB of streams\n%28s%19s%19s\n", 500 * megabytes, megabytes, "", "resave", "qpdf");
    Compare("objects", many, folder / "out.pdf");
    Compare("streams", heavy, folder / "out.pdf");
    Compare("streams, AES", encrypted, folder / "out.pdf");
}
