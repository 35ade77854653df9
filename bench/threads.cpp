// Draws the pages of one document and reads their text, from one thread and from eight, and compares the results.
//
//     build/release/bench/threads [FILE.pdf]         the best of three runs; without a file: 400 pages of text
//     build/tsan/bench/threads FILE.pdf...           looks for races between the readers of a document

#include <atomic>
#include <cstdio>
#include <ctime>
#include <string_view>

#include "Common/Exception.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "PDF/PDFDraw.h"
#include "PDF/TextExtractor.h"
#include "SamplePages.h"
#include "Support/Files.h"
#include "Timing.h"

using namespace vnx;

namespace {

constexpr int e_threads = 8;

size_t Hash(Common::ByteSpan bytes) { return std::hash<std::string_view>()(Common::AsText(bytes)); }

struct Drawing {
    static constexpr const char* name = "drawing";
    PDF::PDFDraw draw{72};

    size_t operator()(const PDF::Page& page) {
        const PDF::PDFDraw::BitmapInfo bitmap = draw.GetBitmap(page);
        return Hash({bitmap.pixels, bitmap.stride * bitmap.height});
    }
};

struct Reading {
    static constexpr const char* name = "text";
    PDF::TextExtractor extractor;

    size_t operator()(const PDF::Page& page) {
        extractor.Begin(page);
        return Hash(Common::AsBytes(extractor.GetAsText().ConvertToUtf8()));
    }
};

/// A hash of each result, 0 where it failed. Short documents are gone through again, so that every thread has a page.
template <class Job>
std::vector<size_t> DoPages(const std::string& file, int threads) {
    PDF::PDFDoc doc(Common::AsBytes(file));
    const int page_count = doc.InitStdSecurityHandler("") ? doc.GetPageCount() : 0;
    std::vector<size_t> hashes(page_count ? std::clamp(page_count, e_threads, 400) : 0);
    std::atomic<size_t> next = 0;
    Bench::OnThreads(threads, [&](int) {
        Job job;
        for (size_t i = next++; i < hashes.size(); i = next++) {
            try {
                hashes[i] = job(doc.GetPage(i % page_count + 1));
            } catch (const Common::Exception&) {
            }
        }
    });
    return hashes;
}

template <class Job>
void Compare(const char* name, const std::string& file, int runs) {
    std::vector<size_t> together, alone;
    // The first run also pays for what a process does once, such as unpacking the standard fonts.
    const std::clock_t start = std::clock();
    const double many = Bench::Seconds([&] { together = DoPages<Job>(file, e_threads); }, runs);
    const std::clock_t middle = std::clock();
    const double one = Bench::Seconds([&] { alone = DoPages<Job>(file, 1); }, runs);
    const double effort = static_cast<double>(middle - start) / static_cast<double>(std::clock() - middle);
    std::printf("%-8s %4zu pages %8.1f ms, %d threads %5.2f times as fast for %4.2f times the CPU, %s  %s\n", Job::name,
                alone.size(), one * 1000, e_threads, one / many, effort, alone == together ? "same" : "DIFFERENT",
                name);
}

void Measure(const char* name, const std::string& file, int runs) try {
    Compare<Drawing>(name, file, runs);
    Compare<Reading>(name, file, runs);
} catch (const Common::Exception& error) {
    std::printf("%s: %s\n", name, error.what());
}

}  // namespace

int main(int argc, char** argv) {
    Corvix::Initialize();
    if (argc == 1)
        Measure("", Bench::MakePages(400, "BT 50 750 Td " + Bench::Repeat(55, Bench::e_text_line) + "ET"), 3);
    for (int i = 1; i < argc; ++i)
        Measure(argv[i], Test::ReadFile(argv[i]), argc == 2 ? 3 : 1);
}
