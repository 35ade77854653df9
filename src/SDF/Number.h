#pragma once

#include "SDF/Obj.h"

namespace vnx::SDF {

/// Integers and reals alike: which of the two it is shows only when it is written.
class VNX_API Number : public Obj {
public:
    static constexpr Type e_type = e_number;

    explicit Number(double value) : Obj(e_number), m_value(value) {}

    static Obj* CreateIndirect(SDFDoc* doc, double value);

private:
    friend class Obj;

    double m_value;
};

}  // namespace vnx::SDF
