#pragma once

#include <vector>

#include "SDF/Obj.h"

namespace vnx::SDF {

/// Owns direct objects that belong to no document, such as options and encoder hints. They live as long as the set.
class VNX_API ObjSet {
public:
    Obj* CreateName(std::string_view name);
    Obj* CreateArray();
    Obj* CreateBool(bool value);
    Obj* CreateDict();
    Obj* CreateNull();
    Obj* CreateNumber(double value);
    Obj* CreateString(const UString& text);
    /// Takes over a direct object.
    Obj* Keep(ObjPtr obj);

private:
    std::vector<ObjPtr> m_objects;
};

}  // namespace vnx::SDF
