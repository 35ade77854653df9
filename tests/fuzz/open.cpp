// Opens any bytes as a document, loads every object and decodes the beginning of every stream.

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Filters/FilterReader.h"
#include "SDF/SDFDoc.h"
#include "TokenMutator.h"

namespace {

constexpr uint64_t e_decoded_bytes = 1 << 16;

// Each object has its own try block, so one that can't be loaded or decoded doesn't keep the
// caller's loop from reaching the next. If cloning throws, the stream of that object is not
// decoded.
void Load(const vnx::SDF::Obj& record) {
    try {
        record.Resolve()->Clone();
        if (record.IsStream())
            vnx::Filters::FilterReader(*record.GetDecodedStream()).Skip(e_decoded_bytes);
    } catch (const vnx::Common::Exception&) {
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    vnx::Common::Limits::max_stream_bytes = 32 << 20;
    vnx::Common::Limits::max_image_pixels = 16 << 20;
    try {
        // A length of 8 gives mode 3, a length of 9 gives mode 0.
        const uint32_t pdfa_mode = size % 4 == 0 ? 3 : 0;
        const vnx::SDF::SDFDoc doc(std::span(data, size), true, pdfa_mode);
        // Object 0 heads the list of free objects in a PDF file, so the loop begins at 1.
        for (uint32_t obj_num = 1; obj_num < doc.XRefSize(); ++obj_num)
            if (!doc.GetObj(obj_num)->IsFree())
                Load(*doc.GetObj(obj_num));
        doc.GetHintStream();
    } catch (const vnx::Common::Exception&) {
    }
    return 0;
}
