#pragma once

#include "SDF/Obj.h"

namespace vnx::SDF {

class VNX_API Bool : public Obj {
public:
    static constexpr Type e_type = e_bool;

    explicit Bool(bool value) : Obj(e_bool), m_value(value) {}

    static Obj* CreateIndirect(SDFDoc* doc, bool value);

private:
    friend class Obj;

    bool m_value;
};

}  // namespace vnx::SDF
