#pragma once

#include <vector>

#include "SDF/Obj.h"
#include "SDF/ObjArena.h"

namespace vnx::SDF {

/// The storage of an array; use it through the operations of `Obj`.
class VNX_API Array : public Obj {
public:
    static constexpr Type e_type = e_array;

    explicit Array(size_t capacity = 0) : Obj(e_array) { m_elements.reserve(capacity); }
    Array(const Array& other);
    ~Array();

    static Obj* CreateIndirect(SDFDoc* doc, size_t capacity = 0);

private:
    friend class Obj;
    friend class Parser;

    Obj* InsertElement(size_t pos, ObjPtr value);
    void ReplaceElement(size_t index, ObjPtr value);
    void EraseElements(size_t pos, size_t count);
    ObjPtr TakeElement(size_t pos);

    std::vector<Obj*, ObjAllocator<Obj*>> m_elements;  ///< Owned as by `ObjPtr`; never null.
};

}  // namespace vnx::SDF
