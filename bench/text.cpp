// The text of 1,000 pages, and of one map with 100,000 labels, beside pdftotext and mutool as whole processes.
// Run: build/release/bench/text build/release/samples/text

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <random>

#include "SamplePages.h"
#include "Timing.h"

using namespace vnx;

namespace {

std::string MakeMap() {
    std::minstd_rand random;
    std::string content = "BT /F 0.5 Tf\n";
    for (int i = 0; i < 100'000; ++i)
        content += "1 0 0 1 " + std::to_string(random() % 60'000 / 100.0) + ' ' +
                   std::to_string(random() % 78'000 / 100.0) + " Tm (N" + std::to_string(i) + ") Tj\n";
    return content + "ET";
}

void Measure(const char* name, const std::string& command) {
    const std::string quiet = "exec timeout 60 " + command + " >/dev/null 2>&1";
    rusage usage{};
    int status = 0;
    const auto run = [&] {
        const pid_t child = fork();
        if (child == 0)
            _exit(execlp("sh", "sh", "-c", quiet.c_str(), nullptr));
        wait4(child, &status, 0, &usage);
    };
    const double seconds = Bench::Seconds(run, 1);
    std::printf("  %-10s %7.2f s %7.1f MB%s\n", name, seconds, usage.ru_maxrss / 1024.0,
                status ? "  (did not finish)" : "");
}

}  // namespace

int main(int argc, char** argv) {
    const std::string ours = argc > 1 ? argv[1] : "build/release/samples/text";
    const std::string path =
        std::filesystem::temp_directory_path() / ("text-bench-" + std::to_string(getpid()) + ".pdf");
    for (const bool is_map : {false, true}) {
        std::ofstream(path) << (is_map ? Bench::MakePages(1, MakeMap())
                                       : Bench::MakePages(
                                             1000, "BT 72 760 Td " + Bench::Repeat(58, Bench::e_text_line) + "ET"));
        std::puts(is_map ? "a map" : "1,000 pages");
        Measure("ours", ours + ' ' + path);
        Measure("pdftotext", "pdftotext " + path + " -");
        Measure("mutool", "mutool draw -q -F txt " + path);
    }
    std::filesystem::remove(path);
}
