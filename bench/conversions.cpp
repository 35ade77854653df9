// Converts files with our samples and with the programs that do the same: time and peak memory. A program that fails,
// isn't installed or takes longer than a minute shows "nan" for its memory. Files above a megabyte are converted once,
// others three times.
//
//     cmake --build --preset release --target convert text render layout optimize pdfa bench_conversions
//     build/release/bench/conversions [.ENDING...] FILE...    with endings: only the conversions to these

#include <algorithm>
#include <filesystem>
#include <utility>

#include "Programs.h"
#include "Support/Files.h"
#include "Support/Run.h"

using namespace vnx;

namespace {

// Both commands stand in several rows below. For soffice, $OUT is a folder that receives the
// result, not the beginning of a file name.
constexpr const char *e_office = "soffice --headless --convert-to pdf --outdir $OUT $IN",
                     *e_ours = "convert $IN $OUT.pdf";

/// `OUT` stands for the place of the result, without an ending.
constexpr struct {
    // `from` lists the endings that a command can read, with spaces between them. Rows with the
    // same `from` and `to` belong together, and Compare prints them side by side.
    std::string_view from, to;
    // Run by sh, which puts in $IN and $OUT. The first word is also the name shown in the output,
    // so a space must follow it.
    const char* command;
} conversions[] = {
    {".pdf",                                   ".svg",  "convert $IN $OUT.svg"                                                          },
    {".pdf",                                   ".svg",  "mutool convert -o $OUT.svg $IN"                                                },
    {".pdf",                                   ".svg",  "pdftocairo -svg $IN $OUT.svg"                                                  },
    {".pdf",                                   ".xps",  "convert $IN $OUT.xps"                                                          },
    {".pdf",                                   ".xps",  "gs -q -sDEVICE=xpswrite -o $OUT.xps $IN"                                       },
    {".pdf",                                   ".html", "convert $IN $OUT.html"                                                         },
    {".pdf",                                   ".html", "pdftohtml -q -c $IN $OUT.html"                                                 },
    {".pdf",                                   ".html", "mutool convert -o $OUT.html $IN"                                               },
    {".pdf",                                   ".epub", "convert --reflow $IN $OUT.epub"                                                },
    {".pdf",                                   ".epub", "mutool convert -o $OUT.xhtml $IN"                                              },
    {".pdf",                                   ".tif",  "convert --dpi 96 $IN $OUT.tif"                                                 },
    {".pdf",                                   ".tif",  "pdftoppm -r 96 -tiff $IN $OUT"                                                 },
    {".pdf",                                   ".tif",  "gs -q -sDEVICE=tiff24nc -r96 -o $OUT.tif $IN"                                  },
    {".pdf",                                   ".png",  "render --dpi 96 --out $OUT $IN"                                                },
    {".pdf",                                   ".png",  "pdftoppm -r 96 -png $IN $OUT"                                                  },
    {".pdf",                                   ".png",  "mutool draw -r 96 -o $OUT%d.png $IN"                                           },
    {".pdf",                                   ".txt",  "text $IN"                                                                      },
    {".pdf",                                   ".txt",  "pdftotext $IN -"                                                               },
    {".pdf",                                   ".txt",  "mutool draw -F txt $IN"                                                        },
    {".pdf",                                   ".xml",  "layout $IN"                                                                    },
    {".pdf",                                   ".xml",  "pdftotext -layout $IN -"                                                       },
    {".pdf",                                   ".pdf",  "optimize $IN $OUT.pdf"                                                         },
    {".pdf",                                   ".pdf",  "gs -q -sDEVICE=pdfwrite -o $OUT.pdf $IN"                                       },
    {".pdf",                                   ".pdf",  "mutool clean -gggz $IN $OUT.pdf"                                               },
    {".pdf",                                   ".pdfa", "pdfa convert $IN $OUT.pdf"                                                     },
    {".pdf",                                   ".pdfa", "gs -q -dPDFA=2 -sColorConversionStrategy=RGB -sDEVICE=pdfwrite -o $OUT.pdf $IN"},
    {".xps .oxps",                             ".pdf",  e_ours                                                                          },
    {".xps .oxps",                             ".pdf",  "mutool convert -O compress -o $OUT.pdf $IN"                                    },
    {".xps .oxps",                             ".pdf",  "xpstopdf $IN $OUT.pdf"                                                         },
    {".emf .wmf",                              ".pdf",  e_ours                                                                          },
    {".emf .wmf",                              ".pdf",  "inkscape -o $OUT.pdf $IN"                                                      },
    {".emf .wmf",                              ".pdf",  e_office                                                                        },
    {".jpg .png .tif",                         ".pdf",  e_ours                                                                          },
    {".jpg .png .tif",                         ".pdf",  "mutool convert -O compress -o $OUT.pdf $IN"                                    },
    {".txt .html .docx .odt .rtf .xlsx .pptx", ".pdf",  e_ours                                                                          },
    {".txt .html .docx .odt .rtf .xlsx .pptx", ".pdf",  e_office                                                                        },
};

// Prints one block for a file: its name, then a line for each kind of result with the time and
// memory of each program.
void Compare(const std::string& file, const std::vector<std::string>& endings) {
    const std::string type = std::filesystem::path(file).extension();
    // The shift binds tighter than the comparison, so the limit is 1,048,576 bytes. A larger file
    // is converted once, since three slow runs of each program would take too long.
    const int runs = std::filesystem::file_size(file) > 1 << 20 ? 1 : 3;
    std::printf("%s", file.c_str());
    std::string_view last;
    for (const auto& [from, to, command] : conversions) {
        // The ending is searched for in the list, so ".xps" finds ".xps .oxps" at its start.
        // Without chosen endings all kinds of results are wanted.
        if (from.find(type) == from.npos || (!endings.empty() && std::ranges::find(endings, to) == endings.end()))
            continue;
        // Starts a new line when the kind of result changes. `last` is empty at first, so the
        // first command gets a heading too. This works only while rows of one kind are neighbours
        // in the table: the three that write .svg share one heading.
        if (to != std::exchange(last, to))
            std::printf("\n  %-5s", to.data());
        // Made anew for each command, so that no program finds the results of another. Repeated
        // runs of one command do share it.
        const Test::TempFolder output;
        // The commands are constant texts, so the paths reach them through the environment, which
        // the child process inherits. The 1 replaces the values of the command before.
        setenv("IN", file.c_str(), 1);
        setenv("OUT", (output / "out").c_str(), 1);
        // The precision cuts the text at its first space, so "mutool convert -o ..." is shown as
        // "mutool".
        std::printf(" |%10.*s", static_cast<int>(std::string_view(command).find(' ')), command);
        // When the minute is over, timeout ends with an exit code other than 0, as sh does when it
        // can't find a program. InChild then returns NAN, which is printed as "nan" in place of
        // the memory. The time includes starting timeout and sh, equally for all programs.
        Bench::TimeProgram({"timeout", "60", "sh", "-c", command}, runs);
    }
    std::printf("\n");
}

}  // namespace

int main(int argc, char** argv) {
    // A line grows by one program at a time and may take minutes. Without a buffer each result
    // appears at once.
    std::setbuf(stdout, nullptr);
    // Puts the folder of our samples first, so that a short name such as "convert" means ours even
    // if a program of that name is installed.
    setenv("PATH", (Test::SamplePath("") + ':' + getenv("PATH")).c_str(), 1);
    std::vector<std::string> endings;
    // Arguments are handled in order, so an ending holds for the files behind it and adds to those
    // before. With ".svg a.pdf .png b.pdf", the first file is converted to SVG only, and the
    // second to SVG and PNG.
    for (int i = 1; i < argc; ++i) {
        // Anything else is a file. Its path is made absolute and so starts with a slash, which
        // keeps the programs from taking it for an option.
        if (argv[i][0] == '.')
            endings.push_back(argv[i]);
        else
            Compare(std::filesystem::absolute(argv[i]), endings);
    }
}
