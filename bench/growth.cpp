// Documents that are large in one way only: our samples take one, then one twice and one four times as large. Neither
// time nor memory should grow faster than the document. A program that fails or takes longer than a minute shows "nan"
// for its memory.
//
//     cmake --build --preset release && build/release/bench/growth [PART...]    with parts such as "fields": only these

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "Programs.h"
#include "Support/Files.h"
#include "Support/MakeFile.h"
#include "Support/Run.h"

using namespace vnx;

namespace {

/// One page with `count` of something: in its content, as objects of their own, or both.
struct Document {
    // Raw PDF text. The content becomes the page's stream as it is; the other three replace the
    // "*" in the templates of the part.
    std::string content, resources, page_entries, catalog_entries;
    std::vector<std::string> objects;

    /// Gives the reference to it.
    std::string Add(std::string object) {
        // Four objects come before these in the file, so the first one added is "5 0 R". The space
        // at the end lets references be strung together in an array.
        objects.push_back(std::move(object));
        return std::to_string(objects.size() + 4) + " 0 R ";
    }
};

// Cells 10 units apart, 57 in a row and 78 rows: number 60 gives "30 10". From 4446 on the places
// repeat, so any number stays within the 580 by 790 page.
std::string Place(int number) { return std::to_string(number % 57 * 10) + ' ' + std::to_string(number / 57 % 78 * 10); }

// A square of 9 units in the cell that Place gives, which leaves a gap of one unit to the next:
// number 60 gives [30 10 39 19].
std::string Box(int number) {
    return "[" + Place(number) + ' ' + std::to_string(number % 57 * 10 + 9) + ' ' +
           std::to_string(number / 57 % 78 * 10 + 9) + ']';
}

void AddWord(Document& doc, int number) {
    doc.content += "BT /F 3 Tf " + Place(number) + " Td (word" + std::to_string(number) + ") Tj ET\n";
}

void AddLine(Document& doc, int number) { doc.content += Place(number) + " m " + Place(number * 7) + " l S\n"; }

// The single sample is the low byte of the number, so the values repeat after 256 pictures, but
// each picture is still an object and a resource name of its own.
void AddPicture(Document& doc, int number) {
    doc.resources +=
        "/I" + std::to_string(number) + ' ' +
        doc.Add(Test::Stream("/Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray",
                             std::string(1, static_cast<char>(number))));
    doc.content += "q 9 0 0 9 " + Place(number) + " cm /I" + std::to_string(number) + " Do Q\n";
}

// Field and widget share one dictionary, so the same reference goes into the page's annotations
// and into the form's fields.
void AddField(Document& doc, int number) {
    const std::string field = doc.Add("/Subtype /Widget /FT /Tx /T (field" + std::to_string(number) +
                                      ") /V (value) /DA (/F 5 Tf) /P 3 0 R /Rect " + Box(number));
    doc.page_entries += field;
    doc.catalog_entries += field;
}

void AddComment(Document& doc, int number) {
    doc.page_entries += doc.Add("/Subtype /Square /C [1 0 0] /Contents (comment) /NM (" + std::to_string(number) +
                                ") /Rect " + Box(number));
}

void AddName(Document& doc, int number) {
    // The offset gives all names eight digits. A name tree must be sorted as strings, and without
    // equal lengths "10" would come before "9"; this way the order of adding is the sorted order.
    const std::string name = std::to_string(10'000'000 + number);
    doc.catalog_entries += "(" + name + ") [3 0 R /Fit] ";
    doc.page_entries += doc.Add("/Subtype /Link /Dest (" + name + ") /Rect " + Box(number));
}

// A layer has to be known in two places: the catalog lists it, and the page's Properties give it
// the name that BDC uses in the content.
void AddLayer(Document& doc, int number) {
    const std::string layer = doc.Add("/Type /OCG /Name (layer)");
    doc.catalog_entries += layer;
    doc.resources += "/L" + std::to_string(number) + ' ' + layer;
    doc.content += "/OC /L" + std::to_string(number) + " BDC " + Place(number) + " 5 5 re f EMC\n";
}

// The count is the smallest size; Measure also takes it twice and four times.
constexpr struct {
    std::string_view name;
    int count;
    void (*add)(Document& doc, int number);
    const char *resources, *page_entries, *catalog_entries;  ///< "*" stands for what was added there
} parts[] = {
    {"words",    50'000,  &AddWord,    "",                  "",            ""                                   },
    {"lines",    100'000, &AddLine,    "",                  "",            ""                                   },
    {"pictures", 10'000,  &AddPicture, "/XObject <<*>>",    "",            ""                                   },
    {"fields",   10'000,  &AddField,   "",                  "/Annots [*]", "/AcroForm <</Fields [*]>>"          },
    {"comments", 5'000,   &AddComment, "",                  "/Annots [*]", ""                                   },
    {"names",    10'000,  &AddName,    "",                  "/Annots [*]", "/Names <</Dests <</Names [*]>>>>"   },
    {"layers",   5'000,   &AddLayer,   "/Properties <<*>>", "",            "/OCProperties <</OCGs [*] /D <<>>>>"},
};

// The shell fills in $IN and $OUT from the environment that Measure sets. They are not quoted, so
// the temporary path must contain no spaces.
constexpr const char* commands[] = {
    "text $IN",
    "render --dpi 72 --out $OUT $IN",
    "resave $IN $OUT.pdf",
    "merge $IN $IN $OUT.pdf",
    "flatten $IN $OUT.pdf",
    "optimize $IN $OUT.pdf",
    "formdata $IN $OUT.xfdf",
    "pdfa convert $IN $OUT.pdf",
    "convert $IN $OUT.svg",
    "convert $IN $OUT.xps",
    "convert $IN $OUT.html",
    "layout $IN",
    "redact word $IN $OUT.pdf",
};

// Replaces only the first "*". Without one the pattern comes back unchanged and the added text is
// dropped, so a part needs a template for every string that its function fills.
std::string Fill(std::string pattern, const std::string& added) {
    const size_t place = pattern.find('*');
    return place == pattern.npos ? pattern : pattern.replace(place, 1, added);
}

std::string MakeDocument(const auto& part, int count) {
    Document doc;
    for (int number = 0; number < count; ++number)
        part.add(doc, number);
    auto objects = Test::OnePage(
        doc.content,
        "/Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>>>>" + Fill(part.resources, doc.resources),
        doc.objects, "/MediaBox [0 0 580 790] " + Fill(part.page_entries, doc.page_entries));
    // The first object is the catalog. Objects are kept without their outer brackets, so entries
    // can simply be appended.
    objects.front() += Fill(part.catalog_entries, doc.catalog_entries);
    return Test::MakeFile(objects);
}

void Measure(const auto& part) {
    const Test::TempFolder folder;
    setenv("OUT", (folder / "out").c_str(), 1);
    // The names come from string literals, so data() ends in a null character as printf needs.
    std::printf("%d, %d and %d %s\n", part.count, 2 * part.count, 4 * part.count, part.name.data());
    // Each file is made in a child process, so the parent does not keep the memory of the document
    // text while it measures.
    for (const int factor : {1, 2, 4})
        Bench::InChild([&] {
            std::ofstream(folder / (std::to_string(factor) + ".pdf"), std::ios::binary)
                << MakeDocument(part, factor * part.count);
        });
    for (const char* command : commands) {
        std::printf("  %-31s", command);
        for (const int factor : {1, 2, 4}) {
            setenv("IN", (folder / (std::to_string(factor) + ".pdf")).c_str(), 1);
            std::printf(" |");
            Bench::TimeProgram({"timeout", "60", "sh", "-c", command}, 1);
        }
        std::printf("\n");
    }
}

// What our samples do only once, and other programs again and again.

PDF::PDFDoc MakeForm(int field_count) {
    PDF::PDFDoc doc;
    doc.PagePushBack(doc.PageCreate());
    for (int number = 0; number < field_count; ++number) {
        // The field's own dictionary becomes its widget as well, which is why it gets a Subtype
        // and a Rect and is pushed onto the page.
        SDF::Obj* field =
            doc.FieldCreate(("field" + std::to_string(number)).c_str(), PDF::Field::e_text, "value").GetSDFObj();
        field->PutName("Subtype", "Widget");
        field->PutRect("Rect", 0, 0, 9, 9);
        doc.GetPage(1).AnnotPushBack(field);
    }
    return doc;
}

// Each lookup follows a rename, so anything remembered about field names has to survive changes to
// the form.
void RenameFields(int count) {
    const PDF::PDFDoc doc = MakeForm(count);
    for (int number = 0; number < count; ++number)
        doc.FieldFind(("field" + std::to_string(number)).c_str())->Rename(("new" + std::to_string(number)).c_str());
}

// Every copy after the first brings 100 names that the merged document already has, with a new
// value for "field50" alone. At the smallest count, 250 copies bring 25,000 fields.
void MergeFilledForms(int count) {
    PDF::PDFDoc merged, form = MakeForm(100);
    for (int number = 0; number < count; ++number) {
        form.FieldFind("field50")->SetValue(std::to_string(number).c_str());
        // The document has `number` pages here, so the copy goes behind the last one.
        merged.InsertPages(number + 1, form, 1, 1);
    }
}

void InsertPages(int count) {
    PDF::PDFDoc doc;
    // Aims at the middle of what is there, so this is not plain appending: with 10 pages, the new
    // one goes in at page 5.
    for (int number = 0; number < count; ++number)
        doc.PageInsert(doc.PageFind(number / 2), doc.PageCreate());
}

// An incremental save appends to the file, so every round opens a file with one more update than
// the round before. The first save has to be a full one, to give the updates something to build
// on.
void UpdateFile(int count) {
    const Test::TempFolder folder;
    const UString path = UString::FromUtf8(folder / "updated.pdf");
    PDF::PDFDoc first;
    first.PagePushBack(first.PageCreate());
    first.Save(path);
    for (int number = 0; number < count; ++number) {
        PDF::PDFDoc doc(path);
        doc.GetDocInfo().SetTitle(std::to_string(number).c_str());
        doc.Save(path, SDF::SDFDoc::e_incremental);
    }
}

constexpr struct {
    std::string_view name;
    int count;
    void (*work)(int count);
} jobs[] = {
    {"renames", 10'000, &RenameFields    },
    {"forms",   250,    &MergeFilledForms},
    {"pages",   10'000, &InsertPages     },
    {"updates", 750,    &UpdateFile      },
};

void MeasureJob(const auto& job) {
    std::printf("%-33s", (std::to_string(job.count) + " and more " + job.name.data()).c_str());
    for (const int factor : {1, 2, 4}) {
        double megabytes = 0;
        const auto run = [&] {
            // Runs in the child; this program's parent process does not initialize the library
            // itself.
            Corvix::Initialize();
            job.work(factor * job.count);
        };
        // The time covers starting and ending the child too, not only the job.
        const double seconds = Bench::Seconds([&] { megabytes = Bench::InChild(run); }, 1);
        std::printf(" | %7.0f ms %4.0f MB", seconds * 1000, megabytes);
    }
    std::printf("\n");
}

}  // namespace

int main(int argc, char** argv) {
    // Without this, text still in the buffer would be copied into forked children and could be
    // printed twice.
    std::setbuf(stdout, nullptr);
    const auto is_wanted = [&](std::string_view name) {
        return argc == 1 || std::find(argv + 1, argv + argc, name) != argv + argc;
    };
    for (const auto& job : jobs)
        if (is_wanted(job.name))
            MeasureJob(job);
    // Lets the shell find the samples by their bare names. The jobs above run within this program
    // and do not need it.
    setenv("PATH", (Test::SamplePath("") + ':' + getenv("PATH")).c_str(), 1);
    for (const auto& part : parts)
        if (is_wanted(part.name))
            Measure(part);
}
