#include "SDF/BuiltInResourceDoc.h"

#include "Filters/MemoryFilter.h"
#include "SDF/Damage.h"
#include "SDF/FileStream.h"
#include "SDF/SDFDoc.h"

// See resources/ResourceDoc.s.
extern "C" const uint8_t vnx_resource_doc_begin[], vnx_resource_doc_end[];

namespace vnx::SDF {

std::span<const uint8_t> GetBuiltInResourceImage() {
    return {static_cast<const uint8_t*>(vnx_resource_doc_begin), static_cast<const uint8_t*>(vnx_resource_doc_end)};
}

std::span<const uint8_t> GetBuiltInData(const Obj& stream) {
    const uint64_t offset = stream.As<FileStream>()->GetPlace().offset;
    return GetBuiltInResourceImage().subspan(offset, stream.GetRawStreamLength());
}

SDFDoc* GetBuiltInResourceDoc() {
    SDFDoc* shared = nullptr;
    SurviveDamage([&] {
        // Never deleted: a host's threads may still be drawing while the process ends.
        static SDFDoc* const doc = new SDFDoc(std::make_unique<Filters::ExtBufInputFilter>(GetBuiltInResourceImage()));
        shared = doc;
    });
    return shared;
}

}  // namespace vnx::SDF
