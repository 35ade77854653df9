#include "PDFCtrlWX/Rights.h"

#include "PDF/PDFDoc.h"

namespace vnx::PDF {

bool IsAllowed(const PDFDoc& doc, SDF::SecurityHandler::Permission right) {
    SDF::SecurityHandler* const handler = doc.GetSecurityHandler();
    return !handler || handler->Authorize(SDF::SecurityHandler::e_owner) || handler->Authorize(right);
}

}  // namespace vnx::PDF
