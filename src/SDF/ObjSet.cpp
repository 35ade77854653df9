#include "SDF/ObjSet.h"

#include "SDF/Array.h"
#include "SDF/Bool.h"
#include "SDF/Dict.h"
#include "SDF/Null.h"
#include "SDF/Number.h"
#include "SDF/Str.h"

namespace vnx::SDF {

Obj* ObjSet::CreateName(std::string_view name) { return Keep(std::make_unique<Name>(name)); }

Obj* ObjSet::CreateArray() { return Keep(std::make_unique<Array>()); }

Obj* ObjSet::CreateBool(bool value) { return Keep(std::make_unique<Bool>(value)); }

Obj* ObjSet::CreateDict() { return Keep(std::make_unique<Dict>()); }

Obj* ObjSet::CreateNull() { return Keep(std::make_unique<Null>()); }

Obj* ObjSet::CreateNumber(double value) { return Keep(std::make_unique<Number>(value)); }

Obj* ObjSet::CreateString(const UString& text) { return Keep(std::make_unique<Str>(text)); }

Obj* ObjSet::Keep(ObjPtr obj) { return m_objects.emplace_back(std::move(obj)).get(); }

}  // namespace vnx::SDF
