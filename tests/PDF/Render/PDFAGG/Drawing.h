#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "PDF/PDFDoc.h"
#include "PDF/Render/PDFAGG/RenderPage.h"
#include "Support/MakeFile.h"

namespace vnx::Test {

/// Red, green and blue, or four amounts of ink.
using Shade = std::vector<int>;

inline const Shade white{255, 255, 255}, black{0, 0, 0}, red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255};

/// What is expected of the pixel whose lower left corner is at (x, y) of the page.
struct Probe {
    int x, y;
    Shade shade;
};

/// A page of 100 by 100 points drawn by the engine, a pixel to the point, on white paper.
class Drawing {
public:
    static constexpr int e_size = 100;

    explicit Drawing(int components = 4);
    /// Draws at once.
    Drawing(std::string_view content, std::string_view resources = "", const std::vector<std::string>& more = {});

    /// Draws the page of `OnePage` as `job` says, on top of what is there.
    void Draw(std::string_view content, std::string_view resources = "", const std::vector<std::string>& more = {});

    Shade At(int x, int y) const;
    int AlphaAt(int x, int y) const { return Pixel(x, y)[job.target.components - 1]; }
    /// Fails the test where a channel is more than 2 off.
    void Expect(const std::vector<Probe>& probes, std::string_view what = "") const;

    PDF::RenderPage engine;
    PDF::RenderJob job;
    std::string catalog_entries;
    std::vector<uint8_t> pixels;
    std::vector<std::string> errors;

private:
    const uint8_t* Pixel(int x, int y) const { return job.target.At(x, e_size - 1 - y); }
};

/// A page and what it must look like.
struct DrawingCase {
    const char* what;
    std::string content;
    std::vector<Probe> probes;
    std::vector<std::string> more = {};  ///< objects from 5 on
};

/// Draws each case with these resources and expects its probes, and no error.
void ExpectDrawings(std::string_view resources, const std::vector<DrawingCase>& cases);

/// A form over the whole page.
std::string Form(std::string_view entries, std::string_view content);

}  // namespace vnx::Test
