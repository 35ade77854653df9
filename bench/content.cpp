// Elements per second on pages of several kinds, with one reader and with eight. Run: build/release/bench/content

#include <cstdio>
#include <string>

#include "PDF/Corvix.h"
#include "PDF/ElementReader.h"
#include "PDF/PDFDoc.h"
#include "SamplePages.h"
#include "Timing.h"

using namespace vnx;

namespace {

// Counts a form as one element and adds those inside it, at any depth. FormBegin and End have to
// come in pairs, so that Next goes on behind the form.
size_t CountElements(PDF::ElementReader& reader) {
    size_t count = 0;
    while (const PDF::Element* element = reader.Next()) {
        ++count;
        if (element->GetType() == PDF::Element::e_form) {
            reader.FormBegin();
            count += CountElements(reader);
            reader.End();
        }
    }
    return count;
}

void Measure(const char* name, const std::string& content, const std::string& form = "") {
    const std::string file = Bench::MakePages(1, content, form);
    const PDF::PDFDoc doc(Common::AsBytes(file));
    // Each call has a reader of its own, and the threads share only the document.
    const auto read = [&](int) {
        PDF::ElementReader reader;
        reader.Begin(doc.GetPage(1));
        return CountElements(reader);
    };
    const auto count = static_cast<double>(read(0));
    const double one = Bench::Seconds([&] { read(0); });
    // Eight readers each go through the whole page, so the work is eight times as much. If one
    // takes 0.10 s and eight take 0.16 s, the last column shows 8 * 0.10 / 0.16 = 5.
    const double eight = Bench::Seconds([&] { Bench::OnThreads(8, read); });
    std::printf("%-8s %7.1f MB/s %7.2f M elements/s; 8 readers: %7.2f M/s (x %.1f)\n", name,
                static_cast<double>(content.size()) / one / 1e6, count / one / 1e6, 8 * count / eight / 1e6,
                8 * one / eight);
}

}  // namespace

int main() {
    using Bench::Repeat;
    Corvix::Initialize();
    Measure("paths",
            Repeat(200'000, "0.2 0.4 0.6 RG 102.53 407.1 m 110.25 412.75 l 111.5 413 115.25 420.5 130 422.125 c S\n"));
    Measure("text", Repeat(50'000, Bench::e_text_line));
    Measure("states", Repeat(250'000, "/F 9 Tf q 1 0 0 1 20 30 cm q Q Q\n"));
    // Draws 100,000 forms in all, with up to 1000 graphics states saved inside each other.
    Measure("forms", Repeat(100, Repeat(1000, "q /X Do ") + Repeat(1000, "Q ")), "q 0 0 5 5 re f Q");
}
