#include "Filters/ASCII85Encode.h"
#include "Filters/FilterReader.h"
#include "Filters/FlateEncode.h"
#include "SDF/Describe.h"
#include "SDF/FileStream.h"
#include "Support/Expect.h"
#include "Support/MakeSDFDoc.h"
#include "Support/Repeated.h"

namespace vnx::SDF {
namespace {

using namespace Test;

TEST(FileStream, FindsItsDataWhateverTheLengthSays) {
    const struct {
        const char *what, *object, *data;
    } cases[] = {
        {"right",                    "<</Length 3>>stream\r\nabc\r\nendstream",       "abc"          },
        {"indirect",                 "<</Length 3 0 R>>stream\nab\nendstream",        "ab"           },
        {"too short",                "<</Length 1>>stream\nabc\nendstream",           "abc"          },
        {"too long",                 "<</Length 99999999999>>stream\nabc\nendstream", "abc"          },
        {"negative",                 "<</Length -1>>stream\nabc\nendstream",          "abc"          },
        {"its own object",           "<</Length 2 0 R>>stream\nabc\nendstream",       "abc"          },
        {"missing, no data",         "<<>>stream\nendstream",                         ""             },
        {"missing, no line end",     "<<>>stream\nabcendstream",                      "abc"          },
        {"the keyword in the data",  "<<>>stream\na endstream b\nendstream",          "a endstream b"},
        {"blanks after the keyword", "<</Length 3>>stream  \r\nabc\nendstream",       "abc"          },
        {"too short, with endobj",   "<</Length 1>>stream\nab endobj\nendstream",     "ab endobj"    },
        {"no endstream",             "<</Length 3>>stream\nabc",                      "abc"          },
        {"missing, no endstream",    "<<>>stream\nabc",                               "abc"          },
        {"too long, no endstream",   "<</Length 9999>>stream\nabc",                   "abc"          },
    };
    for (const auto& c : cases) {
        const auto doc = MakeSDFDoc({"", c.object, "2"});
        EXPECT_EQ(AsText(ReadDecodedStream(*doc->GetObj(2))), c.data) << c.what;
        EXPECT_FALSE(doc->IsModified()) << c.what;
    }
}

TEST(FileStream, DoesNotRunIntoTheNextStream) {
    const auto doc = MakeSDFDoc({"", "<</Length 3>>stream\nabc\nend?tream", Stream("", "next")});
    EXPECT_EQ(AsText(ReadDecodedStream(*doc->GetObj(2))), "abc");
}

TEST(FileStream, KeepsWhatATruncatedFileHasOfIt) {
    const auto doc = OpenSDFDoc(
        "%PDF-1.4\n1 0 obj<</Type/Catalog>>endobj\ntrailer<</Root 1 0 R>>\n2 0 obj<</Length 3 0 R>>stream\nabc");
    EXPECT_EQ(AsText(ReadDecodedStream(*doc->GetObj(2))), "abc");
}

TEST(FileStream, DecodesThroughItsChain) {
    const auto doc = MakeSDFDoc({
        "",
        Stream("/Filter [/AHx /ASCIIHexDecode]", "34 31 3E>"),
        Stream("/Filter [/AHx /LZW] /DecodeParms [null <</Predictor 2 /Columns 10>>]", "800B6050220C0C8501>"),
    });
    EXPECT_EQ(Describe(*doc->GetObj(2)), "{A}");
    EXPECT_EQ(AsText(Filters::ReadAll(*doc->GetObj(2)->GetDecodedStream(true))), "41>");
    EXPECT_TRUE(Describe(*doc->GetObj(3)).starts_with("{\x2D\x5A\x87"));
}

TEST(FileStream, ReadsAFaxBeyondADamagedRow) {
    // Each row behind an end-of-line code: 4 white and 4 black, 2 white and no more, 2 white and 6 black.
    const auto doc =
        MakeSDFDoc({"", Stream("/Filter [/AHx /CCF] /DecodeParms [null <</Columns 8>>]", "001B6002E002E4>")});
    EXPECT_EQ(AsText(ReadDecodedStream(*doc->GetObj(2))), "\xF0\xFF\xC0");
}

TEST(FileStream, RefusesChainsThatCannotWork) {
    const std::string many = Repeated("/AHx", 65);
    const std::pair<std::string, const char*> cases[] = {
        {"/Filter /FLATEDECODE",                                      "Unknown filter"             },
        {"/Filter /Fl /DecodeParms <</Predictor 5>>",                 "Unknown predictor function."},
        {"/Filter [" + many + "]",                                    "Too many filters"           },
        {"/Filter /JBIG2Decode /DecodeParms <</JBIG2Globals 2 0 R>>", "Unknown filter"             },
    };
    for (const auto& c : cases)
        EXPECT_FAILS(MakeSDFDoc({"", Stream(c.first, "x")})->GetObj(2)->GetDecodedStream(), c.second);
}

TEST(FileStream, KeepsNewDataOfAnySizeInMemoryOrOnDisk) {
    for (const bool disk_caching : {false, true}) {
        SDFDoc doc;
        doc.EnableDiskCaching(disk_caching);
        std::vector<std::pair<std::string, Obj*>> streams;
        for (const size_t size : {0, 100, 200'000, 70'000}) {
            const std::string data(size, static_cast<char>('a' + streams.size()));
            streams.emplace_back(data, doc.CreateIndirectStream(AsBytes(data)));
        }
        for (const auto& [data, stream] : streams) {
            EXPECT_TRUE(AsText(ReadDecodedStream(*stream)) == data);
            EXPECT_EQ(stream->FindNumber("Length"), data.size());
        }
    }
}

TEST(FileStream, NewDataReplacesFilterAndParameters) {
    const auto doc = MakeSDFDoc({"", Stream("/Filter /Fl /DecodeParms <</Predictor 12>>", "")});
    Obj* stream = doc->GetObj(2);
    stream->SetStreamData(AsBytes("first").data(), 5,
                          std::make_unique<Filters::FlateEncode>(std::make_unique<Filters::ASCII85Encode>(nullptr)));
    EXPECT_EQ(Describe(*stream->FindObj("Filter")), "[/ASCII85Decode /FlateDecode]");
    EXPECT_TRUE(stream->IsModified());

    const auto old_data = stream->GetDecodedStream();
    stream->SetStreamData(AsBytes("second").data(), 6);
    EXPECT_EQ(Describe(stream->As<FileStream>()->GetDict()), "<</Length 6>>");
    EXPECT_EQ(AsText(Filters::ReadAll(*old_data)), "first");
}

TEST(FileStream, NewDataLeavesASharedLengthAlone) {
    const char* stream = "<</Length 4 0 R>>stream\nabc\nendstream";
    const auto doc = MakeSDFDoc({"", stream, stream, "3"});
    doc->GetObj(2)->SetStreamData(AsBytes("longer").data(), 6);
    EXPECT_EQ(doc->GetObj(2)->FindInt("Length"), 6);
    EXPECT_EQ(doc->GetObj(3)->FindInt("Length"), 3);
}

}  // namespace
}  // namespace vnx::SDF
