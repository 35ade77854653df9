// How fast each filter decodes the streams of real files, and how fast PNG files are written and TIFF files read.
//
//     build/release/bench/codecs [--peers] FILE.pdf...
//
// With --peers, mutool and qpdf are timed on a file that holds the same streams.

#include <cstdio>
#include <cstdlib>
#include <map>
#include <string>

#include "Common/Exception.h"
#include "Filters/Deflater.h"
#include "Filters/MemoryFilter.h"
#include "Filters/PNGCompress.h"
#include "Filters/StdFile.h"
#include "Filters/TIFFCompress.h"
#include "Filters/TIFFFile.h"
#include "PDF/Corvix.h"
#include "PDF/Image/Image.h"
#include "PDF/PDFDoc.h"
#include "PDF/PDFDraw.h"
#include "PDF/Page.h"
#include "SDF/SDFDoc.h"
#include "SDF/TempFile.h"
#include "Timing.h"

using namespace vnx;
using Filters::FilterReader;
using Filters::FilterWriter;
using Filters::MemoryFilter;

namespace {

/// Streams that are encoded alike, in a document of their own.
struct Collection {
    PDF::PDFDoc doc;
    // The copies that Collect made in `doc`, which has to outlive these pointers.
    std::vector<SDF::Obj*> streams;
    // The sum of the decoded bytes of `streams`. It limits how much is collected, and the rates
    // are computed from it.
    uint64_t decoded_size = 0;
};

// Skipping as far as possible pulls the whole stream through its filters without a buffer for the
// result. The number of bytes skipped is the decoded size.
uint64_t Decode(const SDF::Obj& stream) { return FilterReader(*stream.GetDecodedStream()).Skip(UINT64_MAX); }

// Gives the key under which a stream is collected. [/FlateDecode] becomes "FlateDecode", and
// [/ASCII85Decode /FlateDecode] becomes "ASCII85Decode and more". A stream without filters gives
// an empty string, by which Collect knows to leave it out.
std::string KindOf(const SDF::Obj& stream) {
    const SDF::Obj* const filter = stream.FindObj("Filter");
    std::string kind;
    if (filter && filter->IsName())
        kind = filter->GetName();
    else if (filter && filter->IsArray() && filter->Size() > 0)
        kind = filter->GetAt(0)->GetName() + std::string(filter->Size() > 1 ? " and more" : "");
    // Predictor 1, the default, means none. As the kind has to be exactly "FlateDecode", a chain
    // of filters never gets this suffix.
    const SDF::Obj* const parms = stream.FindDict("DecodeParms");
    return kind == "FlateDecode" && parms && parms->FindInt("Predictor", 1) > 1 ? kind + " and predictor" : kind;
}

// Copies the encoded streams of a file into the collections of their kinds. An exception ends the
// work on this file only, as main catches it, and what was copied before stays in use.
void Collect(const char* path, std::map<std::string, Collection>& collections) {
    // 314,572,800 decoded bytes for each kind. The size is compared before a stream is added, so
    // the last one may go beyond it.
    constexpr uint64_t enough = 300 << 20;
    SDF::SDFDoc source(UString::FromUtf8(path));
    // Object 0 is the head of the free list and holds nothing. An encrypted file ends the loop at
    // once and adds no streams.
    for (uint32_t number = 1; number < source.XRefSize() && !source.IsEncrypted(); ++number) {
        const SDF::Obj& stream = *source.GetObj(number);
        // Object streams and cross-reference streams carry the structure of the source file, not
        // its content.
        if (!stream.IsStream() || stream.FindName("Type") == "ObjStm" || stream.FindName("Type") == "XRef" ||
            KindOf(stream).empty())
            continue;
        Collection& collection = collections[KindOf(stream)];
        if (collection.decoded_size > enough)
            continue;
        SDF::SDFDoc& doc = collection.doc.GetSDFDoc();
        // The bytes are taken still encoded, and the entries copied below tell how to decode them.
        // Without the same Filter and DecodeParms, the copy would count as plain data.
        SDF::Obj* const copy = doc.CreateIndirectStream(Filters::ReadAll(*stream.GetRawStream(true)));
        for (const char* key : {"Filter", "DecodeParms", "Subtype", "Width", "Height", "BitsPerComponent", "ImageMask"})
            if (const SDF::Obj* const value = stream.FindObj(key))
                copy->Put(key, doc.ImportObj(value, true)->Resolve()->Clone());
        // The copy is decoded before it is listed. If that throws, the stream is in neither
        // `streams` nor the array, and isn't timed.
        collection.decoded_size += Decode(*copy);
        doc.GetRoot()->FindOrPutArray("Streams")->PushBack(copy);
        collection.streams.push_back(copy);
    }
}

// Includes the start of a shell and of the program, and the reading of the file, which the
// decoding in this process doesn't have to do.
double SecondsOf(const std::string& command) {
    return Bench::Seconds(
        [&] { [[maybe_unused]] const int status = std::system((command + " >/dev/null 2>&1").c_str()); });
}

void TimeDecoders(const std::string& kind, Collection& collection, bool with_peers) {
    SDF::TempFile file;
    collection.doc.Save(file.GetTempFilePath(), SDF::SDFDoc::e_remove_unused, nullptr);
    // Rates count decoded bytes, not those in the file: 250 MB decoded in half a second are 500
    // MB/s.
    const double megabytes = collection.decoded_size / 1e6;
    const double seconds = Bench::Seconds([&] {
        for (const SDF::Obj* stream : collection.streams)
            Decode(*stream);
    });
    std::printf("%-28s %6zu streams %7.1f MB %7.0f MB/s", kind.c_str(), collection.streams.size(), megabytes,
                megabytes / seconds);
    if (with_peers) {
        const std::string path = file.GetTempFilePath().ConvertToUtf8();
        // qpdf has no decoder for JPX, JBIG2 or CCITT, so a rate for these kinds would only
        // measure copying.
        const bool is_jpx = kind.starts_with("JPX"),
                   is_bilevel = kind.starts_with("JBIG2") || kind.starts_with("CCITT");
        if (!is_jpx)
            std::printf("   mutool %5.0f", megabytes / SecondsOf("mutool show -b " + path + " 'Root/Streams/*'"));
        if (!is_jpx && !is_bilevel)
            std::printf("   qpdf %5.0f",
                        megabytes / SecondsOf("qpdf --stream-data=uncompress --decode-level=all " + path + " -"));
    }
    std::puts("");
    // Shows each line as soon as it is complete, even when the output goes to a pipe.
    std::fflush(stdout);
}

/// Of the first page of each file.
void TimePngWriting(std::span<char*> paths) {
    // The index of a level is also its index in `seconds` and `sizes`. Level -1 is the default of
    // zlib.
    const int levels[] = {-1, 1, 6};
    double seconds[3] = {}, sizes[3] = {}, megapixels = 0;
    // Takes at most 50 files, spread over the whole list: up to 49 files all are used, while 120
    // give a step of 120 / 50 + 1 = 3, and so 40 files.
    for (size_t i = 0; i < paths.size(); i += paths.size() / 50 + 1) {
        try {
            PDF::PDFDoc doc(UString::FromUtf8(paths[i]));
            PDF::PDFDraw draw(150);
            const PDF::PDFDraw::BitmapInfo page = draw.GetBitmap(doc.GetPage(1), PDF::PDFDraw::e_rgb);
            megapixels += page.width / 1e6 * page.height;
            for (size_t k = 0; k < std::size(levels); ++k) {
                Filters::SetDefaultFlateLevel(levels[k]);
                MemoryFilter output;
                seconds[k] += Bench::Seconds([&] {
                    // Input and output start afresh in each run. Otherwise the second run would
                    // find no rows left, and the count below would cover more than one PNG file.
                    Filters::ExtBufInputFilter input(page.pixels, page.stride * page.height);
                    FilterReader rows(input);
                    output.Reset();
                    FilterWriter writer(output);
                    Filters::PNG::PNGCompress(writer, rows, page.height, page.width, page.stride, Filters::PNG::e_rgb,
                                              8);
                });
                sizes[k] += output.Count() / 1e6;
            }
        } catch (const Common::Exception&) {
        }
    }
    // The level is a global setting, so it is put back before the collections are built and saved.
    Filters::SetDefaultFlateLevel(-1);
    for (size_t k = 0; k < std::size(levels); ++k)
        std::printf("PNG of pages, level %2d: %6.0f Mpixel/s, %.2f MB\n", levels[k], megapixels / seconds[k], sizes[k]);
}

void TimeLargeExport() {
    constexpr int side = 10'000;
    SDF::SDFDoc doc;
    std::vector<uint8_t> samples(size_t{3} * side * side);
    // A gradient that steps every 40 pixels across and every 50 rows down, plus one pseudo-random
    // bit, so that the image is neither flat nor pure noise. Byte 240 of row 100 gets 240 / 120 +
    // 100 / 50 = 4, or 5 with the bit set.
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<uint8_t>(i % (3 * side) / 120 + i / (3 * side) / 50 + (i * 0x9E3779B1 >> 29 & 1));
    const PDF::Image image = PDF::Image::Create(doc, Filters::FlateCompress(samples, 1), side, side, 8,
                                                PDF::ColorSpace::CreateDeviceRGB(), PDF::Image::e_flate);
    // Writing to /dev/null keeps the speed of the disk out of the result.
    std::printf("PNG export of 100 Mpixel: %.2f s\n", Bench::Seconds([&] { image.ExportAsPng("/dev/null"); }, 1));
}

void TimeFaxImport() {
    constexpr uint32_t pages = 200, width = 2480, height = 3508, stride = width / 8;
    SDF::TempFile file;
    {
        const auto output = file.GetOutputFilter();
        const Filters::TIFFFile tiff(*output);
        std::vector<uint8_t> rows(stride * height, 0xFF);
        // Of each 60 rows, the first 30 get a pattern and the others stay blank. Dividing the row
        // by 5 gives five rows in succession the same pattern, like the strokes of letters. A
        // shift of 3 turns 0xFF into 0xF8, so each byte is a run of ones followed by up to seven
        // zeros.
        for (size_t i = 0; i < rows.size(); ++i)  // lines of something like letters
            if (i / stride % 60 < 30)
                rows[i] = 0xFF << ((i % stride + i / stride / 5 * stride) * 0x9E3779B1 >> 29 & 7);
        for (uint32_t page = 0; page < pages; ++page) {
            // Each page needs its setup, then its rows, then its directory, which closes it and
            // lets the next one begin.
            Filters::TIF::TIFFSetupPage(tiff.Get(), page, pages, width, height, Filters::TIF::e_gray, 1, nullptr, 300);
            Filters::TIF::TIFFWriteRows(tiff.Get(), rows.data(), height, stride);
            TIFFWriteDirectory(tiff.Get());
        }
        output->Flush();
    }
    SDF::SDFDoc doc;
    // Timed in a single run, as another would import the pages into the same document again.
    std::printf("import of 200 Group 4 pages: %.2f s\n",
                Bench::Seconds([&] { PDF::Image::CreateImagesFromMultipageTIFF(doc, file.GetTempFilePath()); }, 1));
}

}  // namespace

int main(int argc, char** argv) {
    Corvix::Initialize();
    const bool with_peers = argc > 1 && argv[1] == std::string("--peers");
    // The flag counts as 1 when it was given, which moves the start of the paths past it.
    const std::span<char*> paths(argv + 1 + with_peers, argv + argc);

    TimeFaxImport();
    // The peak never falls, so it is printed before the large export, whose 300 MB of samples
    // would hide that of the import.
    std::printf("peak memory so far: %.0f MB\n", Bench::PeakMegabytes());
    TimeLargeExport();
    TimePngWriting(paths);

    std::map<std::string, Collection> collections;
    for (const char* path : paths) {
        try {
            Collect(path, collections);
        } catch (const Common::Exception&) {
        }
    }
    // Kinds with 100 kB or less are left out, as they decode too quickly for a steady rate.
    for (auto& [kind, collection] : collections)
        if (collection.decoded_size > 100'000)
            TimeDecoders(kind, collection, with_peers);
}
