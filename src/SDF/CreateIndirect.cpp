// The calls that make a new indirect object of each kind.

#include "Filters/Filter.h"
#include "SDF/Array.h"
#include "SDF/Bool.h"
#include "SDF/Dict.h"
#include "SDF/DocImpl.h"
#include "SDF/FileStream.h"
#include "SDF/Null.h"
#include "SDF/Number.h"
#include "SDF/Str.h"

namespace vnx::SDF {
namespace {

template <class Kind, class... Args>
Obj* Add(SDFDoc* doc, const Args&... args) {
    VNX_CHECK(doc, "Operation on invalid object");
    return doc->GetImpl().AddObj(std::make_unique<Kind>(args...));
}

}  // namespace

Obj* Array::CreateIndirect(SDFDoc* doc, size_t capacity) { return Add<Array>(doc, capacity); }

Obj* Bool::CreateIndirect(SDFDoc* doc, bool value) { return Add<Bool>(doc, value); }

Obj* Dict::CreateIndirect(SDFDoc* doc) { return Add<Dict>(doc); }

Obj* Name::CreateIndirect(SDFDoc* doc, std::string_view text) { return Add<Name>(doc, text); }

Obj* Null::CreateIndirect(SDFDoc* doc) { return Add<Null>(doc); }

Obj* Number::CreateIndirect(SDFDoc* doc, double value) { return Add<Number>(doc, value); }

Obj* Str::CreateIndirect(SDFDoc* doc, const uint8_t* bytes, size_t size) { return Add<Str>(doc, bytes, size); }

Obj* Str::CreateIndirect(SDFDoc* doc, const UString& text) { return Add<Str>(doc, text); }

Obj* SDFDoc::CreateIndirectArray() { return Array::CreateIndirect(this); }

Obj* SDFDoc::CreateIndirectBool(bool value) { return Bool::CreateIndirect(this, value); }

Obj* SDFDoc::CreateIndirectDict() { return Dict::CreateIndirect(this); }

Obj* SDFDoc::CreateIndirectName(std::string_view name) { return Name::CreateIndirect(this, name); }

Obj* SDFDoc::CreateIndirectNull() { return Null::CreateIndirect(this); }

Obj* SDFDoc::CreateIndirectNumber(double value) { return Number::CreateIndirect(this, value); }

Obj* SDFDoc::CreateIndirectString(const uint8_t* bytes, size_t size) { return Str::CreateIndirect(this, bytes, size); }

Obj* SDFDoc::CreateIndirectString(const UString& text) { return Str::CreateIndirect(this, text); }

Obj* SDFDoc::CreateIndirectStream(std::span<const uint8_t> data) { return FileStream::CreateIndirect(this, data); }

Obj* SDFDoc::CreateIndirectStream(std::span<const uint8_t> data, std::unique_ptr<Filters::Filter> encoder) {
    return FileStream::CreateIndirect(this, data, std::move(encoder));
}

}  // namespace vnx::SDF
