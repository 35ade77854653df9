// Saves whatever opens, twice in a row. What was saved must open without repair, with the same catalog entries.

#include <cstdlib>
#include <string>

#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Common/Limits.h"
#include "SDF/DocImpl.h"
#include "SDF/SDFLinarDoc.h"
#include "SDF/Security/StdSecurityHandler.h"
#include "TokenMutator.h"

using namespace vnx;

namespace {

constexpr uint32_t e_most_objects = 100'000;

// The mark is put in before saving, so both catalogs count it. A second call replaces the same key
// and adds no entry. An exception from Save reaches the caller, which lets it pass.
void SaveAndOpenAgain(SDF::SDFDoc& doc, uint32_t flags) {
    doc.GetRoot()->PutString("Fuzzed", "yes");
    const char* bytes = nullptr;
    size_t size = 0;
    doc.Save(bytes, size, flags, nullptr, "%PDF-1.7");
    try {
        const SDF::SDFDoc saved(Common::AsBytes({bytes, size}));
        // An update can't mend a file that has no header.
        if ((saved.IsRepaired() && !(flags & SDF::SDFDoc::e_incremental)) ||
            saved.GetRoot()->Size() != doc.GetRoot()->Size() ||
            saved.GetRoot()->GetValue("Fuzzed")->GetStringView() != "yes")
            std::abort();
    } catch (const Common::Exception&) {
        // What Save wrote has to open, so here an exception is a failure, unlike one from opening
        // the fuzzed input.
        std::abort();
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Common::Limits::max_stream_bytes = 32 << 20;
    constexpr uint32_t modes[] = {0, 1, 2, 3, 16, 32 | 4, 16 | 32};
    try {
        SDF::SDFLinarDoc doc(std::span(data, size));
        if (doc.XRefSize() > e_most_objects || doc.GetImpl().IsLocked() || !doc.GetRoot()->IsDict())
            return 0;
        // The handler is set before the first save, so both saves run with it.
        if (size % 5 == 0)
            doc.SetSecurityHandler(std::make_unique<SDF::StdSecurityHandler>(SDF::StdSecurityHandler::e_AES));
        SaveAndOpenAgain(doc, modes[size % 7]);
        // The second save works on the document as the first one left it. A length of 9 picks
        // modes[2] and then modes[1], as 9 % 7 is 2 and 9 / 7 is 1.
        SaveAndOpenAgain(doc, modes[size / 7 % 7]);
    } catch (const Common::Exception&) {
    }
    return 0;
}
