#include "PDFCtrlWX/Rights.h"

#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/Dialogs/DialogView.h"
#include "PDFCtrlWX/Host/HostedWindow.h"

namespace vnx::PDF {

bool IsAllowed(const PDFDoc& doc, SDF::SecurityHandler::Permission right) {
    SDF::SecurityHandler* const handler = doc.GetSecurityHandler();
    return !handler || handler->Authorize(SDF::SecurityHandler::e_owner) || handler->Authorize(right);
}

bool CheckRight(DialogView& view, std::initializer_list<SDF::SecurityHandler::Permission> rights) {
    const PDFDoc* const doc = view.GetDoc();
    if (!doc)
        return false;
    for (const auto right : rights)
        if (IsAllowed(*doc, right))
            return true;
    Host::ShowMessage(view.GetWindow(), "Message", "The document doesn't allow that.");
    return false;
}

}  // namespace vnx::PDF
