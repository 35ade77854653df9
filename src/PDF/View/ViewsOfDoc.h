#pragma once

#include <memory>
#include <vector>

#include "PDF/PDFDocLock.h"

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF {

class PDFViewImpl;

/// What happens to a document, for the views that show it. Each belongs to the thread that has shown it there, and
/// hears of nothing that happens on another one.
namespace ViewsOfDoc {

/// As long as the result lives. The document may end before.
std::shared_ptr<void> Add(SDF::SDFDoc& doc, PDFViewImpl& view);

/// Before the document ends or moves: the views read it, and know it by its place. Null has none.
void Close(const SDF::SDFDoc* doc) noexcept;

/// Before the document ends: nobody will read what users are typing. At the end of the program, drawing it could fail.
void DropTypedText(const SDF::SDFDoc* doc) noexcept;

/// Before a save: writes what users are typing into the document. Keep the locks until the end of the save, or the
/// views draw the change meanwhile. Where this thread only reads the document, or another one holds it, users go on
/// typing, and the next save has it.
std::vector<PDFDocLock> CommitEditors(const SDF::SDFDoc& doc);

}  // namespace ViewsOfDoc

}  // namespace vnx::PDF
