// Writes a smaller copy: fonts lose the glyphs that nothing shows, and images the pixels that nobody sees.

#include "CommandLine.h"
#include "PDF/Corvix.h"
#include "PDF/Optimizer.h"
#include "PDF/PDFDoc.h"

using namespace vnx;

int main(int argc, char** argv) try {
    const CommandLine arguments(argc, argv, 2, "optimize [--dpi N] [--password P] FILE.pdf OUT.pdf");
    PDF::OptimizerSettings settings;
    settings.m_text_settings.SubsetFonts(true);
    if (arguments.Has("--dpi")) {
        const int dpi = arguments.GetNumber("--dpi", 0);
        settings.m_color_image_settings.SetImageDPI(dpi, dpi);
        settings.m_grayscale_image_settings.SetImageDPI(dpi, dpi);
        settings.m_mono_image_settings.SetImageDPI(dpi, dpi);
    }
    Corvix::Initialize();

    PDF::PDFDoc doc(UString::FromUtf8(arguments.GetFile(0)));
    if (!doc.InitStdSecurityHandler(arguments.Get("--password").c_str()))
        throw std::runtime_error("wrong password");

    PDF::Optimizer::Optimize(doc, settings);
    doc.Save(UString::FromUtf8(arguments.GetFile(1)), SDF::SDFDoc::e_remove_unused);
    PrintDamage(doc.GetSDFDoc());
    return 0;
} catch (const std::exception& error) {
    return Fail(error);
}
