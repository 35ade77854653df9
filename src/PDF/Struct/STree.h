#pragma once

#include <string_view>

#include "Common/Export.h"
#include "PDF/Struct/SElement.h"

namespace vnx::PDF::Struct {

/// The root of a tagged document's logical structure. A light handle.
class VNX_API STree {
public:
    explicit STree(SDF::Obj* struct_dict = nullptr) : mp_dict(struct_dict) {}

    /// The document's tree; an empty one is made when it has none.
    static STree Create(SDF::SDFDoc& doc);

    bool IsValid() const;
    SDF::Obj* GetSDFObj() const { return mp_dict; }
    SDF::Obj* GetRoleMap() const;

    int GetNumKids() const;
    /// Not valid when there is no such kid.
    SElement GetKid(int index) const;
    /// By its identifier; not valid when there is none.
    SElement GetElement(std::string_view id) const;
    /// A position that is negative or past the end appends.
    void Insert(const SElement& kid, int insert_before);

private:
    SDF::Obj* mp_dict;
};

}  // namespace vnx::PDF::Struct
