// Loads any bytes as the configuration of a viewer, and makes annotations after its models.

#include <fstream>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/PDFViewCtrlConfig.h"
#include "SDF/PrivateFolder.h"
#include "TokenMutator.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace vnx;
    Corvix::Initialize();
    Common::Limits::max_stream_bytes = 32 << 20;
    // The folder is declared outside the try block, so it outlives the configuration that loads
    // from it and saves to it.
    const SDF::PrivateFolder folder;
    const std::string path = folder / "config";
    // The temporary stream closes the file at the end of this statement, before Load opens it.
    std::ofstream(path) << std::string_view(reinterpret_cast<const char*>(data), size);
    try {
        PDF::PDFViewCtrlConfig config;
        config.Load(UString::FromUtf8(path));
        PDF::PDFDoc doc;
        // An exception for one kind ends the loop, and the configuration is then not saved.
        for (const char* kind : {"Square", "Line", "FreeText", "Text", "Ink", "Highlight", "Stamp", "TextField"}) {
            PDF::Annot annot = config.CreateAnnot(kind, doc.GetSDFDoc());
            // The rectangle is set before the appearance is refreshed, so that the appearance is
            // made for this size.
            annot.SetRect(PDF::Rect(10, 10, 50, 50));
            annot.RefreshAppearance();
            config.SetDefaultAnnot(kind, annot);
        }
        // Saving comes last, so that it includes the defaults set in the loop. It writes over the
        // input file.
        config.Save(UString::FromUtf8(path));
    } catch (const Common::Exception&) {
    }
    return 0;
}
