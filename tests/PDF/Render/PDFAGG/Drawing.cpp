#include "PDF/Render/PDFAGG/Drawing.h"

#include "PDF/ElementReader.h"
#include "PDF/OCG/Context.h"
#include "PDF/Page.h"
#include "PDF/Render/PDFAGG/Compositor/PixelBuffer.h"
#include "Support/Files.h"

namespace vnx::Test {

Drawing::Drawing(int components) : pixels(e_size * e_size * components, components == 5 ? 0 : 255) {
    for (size_t alpha = components - 1; alpha < pixels.size(); alpha += components)
        pixels[alpha] = 255;
    job.target = PDF::PixelBuffer::Over(pixels.data(), e_size, e_size, 0, components);
    job.render_components = components;
    job.device_mtx = {1, 0, 0, -1, 0, e_size};
    job.page_rect = {0, 0, e_size, e_size};
    engine.GetOptions().error_data = &errors;
    engine.GetOptions().error_proc = [](const char* message, void* list) {
        static_cast<std::vector<std::string>*>(list)->push_back(message);
    };
}

Drawing::Drawing(std::string_view content, std::string_view resources, const std::vector<std::string>& more)
    : Drawing() {
    Draw(content, resources, more);
}

void Drawing::Draw(std::string_view content, std::string_view resources, const std::vector<std::string>& more) {
    std::vector<std::string> objects = OnePage(content, resources, more);
    objects[0] += " " + catalog_entries;
    const std::string file = MakeFile(objects);
    PDF::PDFDoc doc(AsBytes(file));
    std::optional<PDF::OCG::Context> layers;
    if (doc.HasOC())
        layers.emplace(doc.GetOCGConfig());
    PDF::ElementReader reader;
    reader.Begin(doc.GetPage(1), layers ? &*layers : nullptr);
    job.reader = &reader;
    engine.Render(job);
}

Shade Drawing::At(int x, int y) const {
    const uint8_t* p = Pixel(x, y);
    return job.target.components == 5 ? Shade{p[0], p[1], p[2], p[3]} : Shade{p[2], p[1], p[0]};
}

void Drawing::Expect(const std::vector<Probe>& probes, std::string_view what) const {
    for (const Probe& probe : probes) {
        const Shade seen = At(probe.x, probe.y);
        EXPECT_TRUE(std::ranges::equal(seen, probe.shade, [](int a, int b) { return std::abs(a - b) <= 2; }))
            << what << ": at " << probe.x << ", " << probe.y << " is " << testing::PrintToString(seen) << ", not "
            << testing::PrintToString(probe.shade);
    }
}

void ExpectDrawings(std::string_view resources, const std::vector<DrawingCase>& cases) {
    for (const DrawingCase& c : cases) {
        const Drawing drawing(c.content, resources, c.more);
        drawing.Expect(c.probes, c.what);
        EXPECT_THAT(drawing.errors, testing::IsEmpty()) << c.what;
    }
}

std::string Form(std::string_view entries, std::string_view content) {
    return Stream("/Subtype /Form /BBox [0 0 100 100] " + std::string(entries), content);
}

}  // namespace vnx::Test
