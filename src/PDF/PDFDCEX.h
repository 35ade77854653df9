#pragma once

#include <memory>

#include "Common/Export.h"
#include "Common/Point.h"
#include "Common/UString.h"

namespace vnx::PDF {

class PDFDoc;

/// Appends pages to a document that a program draws with any library that writes PostScript. It takes Ghostscript.
class VNX_API PDFDCEX {
public:
    PDFDCEX();
    ~PDFDCEX();

    /// The paper is measured in inches, of which each has so many units of the drawings. The document must live until
    /// `End`.
    void Begin(PDFDoc& doc, Point paper_size = {8.5, 11}, double units = 72);
    /// Returns the path of the file to draw the next page into. Nobody else can read it, and it goes away at `End`.
    UString StartPage();
    /// The file is complete.
    void EndPage();
    /// Ends the last page too. When this throws, the document is as it was, and drawing can begin again.
    void End();

private:
    struct Job;

    std::unique_ptr<Job> mp_job;
};

}  // namespace vnx::PDF
