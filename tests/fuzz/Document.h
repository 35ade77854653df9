#pragma once

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "PDF/Content/RepeatBudget.h"
#include "PDF/Corvix.h"
#include "PDF/PDFDoc.h"
#include "TokenMutator.h"

/// Calls `use` with the document that the bytes are, unless they are none, or one of many pages.
template <class Use>
int UseDocument(const uint8_t* data, size_t size, Use use) {
    using namespace vnx;
    constexpr int e_max_pages = 20;
    Corvix::Initialize();
    Common::Limits::max_stream_bytes = 32 << 20;
    Common::Limits::max_image_pixels = 16 << 20;
    PDF::RepeatBudget::least_steps = 1 << 20;
    try {
        PDF::PDFDoc doc(std::span(data, size));
        if (doc.InitStdSecurityHandler("") && doc.GetPageCount() <= e_max_pages)
            use(doc);
    } catch (const Common::Exception&) {
    }
    return 0;
}
