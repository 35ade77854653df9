#pragma once

#include "SDF/Obj.h"

namespace vnx::SDF {

class VNX_API Null : public Obj {
public:
    static constexpr Type e_type = e_null;

    Null() : Obj(e_null) {}

    static Obj* CreateIndirect(SDFDoc* doc);
};

}  // namespace vnx::SDF
