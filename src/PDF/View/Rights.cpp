#include "PDF/View/Rights.h"

#include "PDF/PDFDoc.h"
#include "SDF/Security/StdSecurityHandler.h"

namespace vnx::PDF {

bool IsAllowed(const PDFDoc& doc, SDF::SecurityHandler::Permission right) {
    SDF::SecurityHandler* const handler = doc.GetSecurityHandler();
    if (!handler || handler->Authorize(SDF::SecurityHandler::e_owner))
        return true;
    // Files protected in the oldest way have no such rights, and their bits are always set.
    const auto* const standard = dynamic_cast<const SDF::StdSecurityHandler*>(handler);
    if (standard && standard->GetRevisionNumber() < 3 &&
        (right == SDF::SecurityHandler::e_fill_forms || right == SDF::SecurityHandler::e_assemble_doc))
        return false;
    return handler->Authorize(right);
}

bool IsFillingAllowed(const PDFDoc& doc) {
    return IsAllowed(doc, SDF::SecurityHandler::e_mod_annot) || IsAllowed(doc, SDF::SecurityHandler::e_fill_forms);
}

}  // namespace vnx::PDF
