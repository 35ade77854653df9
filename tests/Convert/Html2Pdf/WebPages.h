#pragma once

#include <gmock/gmock.h>

#include <set>
#include <string>

#include "Convert/Html2Pdf/HTML2PDF.h"
#include "PDF/PDFDoc.h"
#include "Support/Bytes.h"
#include "Support/DocChecks.h"
#include "Support/Run.h"
#include "Support/WebServer.h"

namespace vnx::Test {

inline UString Text(const std::string& text) { return UString::FromUtf8(text); }

/// For tests that print web pages with the program "html2pdf", through the class that runs it.
class WebPages : public testing::Test {
protected:
    void SetUp() override {
        PDF::HTML2PDF::SetModulePath(Text(SamplePath("../html2pdf")));
        if (!PDF::HTML2PDF::IsModuleAvailable())
            GTEST_SKIP() << "there is no browser";
    }
    void TearDown() override { PDF::HTML2PDF::SetModulePath({}); }
};

/// Pages that the server answers for others are far away.
inline PDF::HTML2PDF::WebPageSettings UseAsProxy(const WebServer& server) {
    const std::string place = server.GetURL("");
    PDF::HTML2PDF::Proxy proxy;
    proxy.SetHost(u"127.0.0.1");
    proxy.SetPort(std::stoi(place.substr(place.rfind(':') + 1)));
    PDF::HTML2PDF::WebPageSettings settings;
    settings.SetProxy(proxy);
    return settings;
}

/// The colours that a page shows.
inline std::set<std::string> ColorsOf(PDF::PDFDoc& doc) {
    const TempFolder folder;
    RunProgram({"pdftoppm", "-r", "36", "-singlefile", SaveIn(folder, doc), folder / "page"});
    const std::string pixels = PixelsOf(ReadFile(folder / "page.ppm"), "RGB");
    using namespace std::string_literals;
    std::set<std::string> colors;
    for (size_t i = 0; i + 3 <= pixels.size(); i += 3)
        for (const auto& [color, name] : {
                 std::pair("\xFF\0\0"s, "red"), {"\0\xFF\0"s, "green"},
                   {"\0\0\xFF"s, "blue" }
        })
            if (pixels.compare(i, 3, color) == 0)
                colors.insert(name);
    return colors;
}

inline std::string MakePicture(const std::string& color, const std::string& type = "png") {
    return Python("out(written(Image.new('RGB', (90, 90), '" + color + "'), '" + type + "'))");
}

}  // namespace vnx::Test
