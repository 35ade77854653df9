#pragma once

#include "Common/Export.h"
#include "Common/UString.h"
#include "SDF/DictKey.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::FDF {

/// One field of an FDF document. A light handle; an empty one reads as having no name and no value.
class VNX_API FDFField {
public:
    /// FDF fields don't know their parents, so the full name is found from `fields`, the top of the tree.
    explicit FDFField(SDF::Obj* node = nullptr, SDF::Obj* fields = nullptr) : mp_leaf_node(node), mp_root(fields) {}

    SDF::Obj* GetSDFObj() const { return mp_leaf_node; }
    /// Nothing is inherited.
    SDF::Obj* FindAttribute(SDF::DictKey key) const;
    SDF::Obj* GetValue() const { return FindAttribute("V"); }
    void SetValue(const SDF::Obj* value);
    UString GetPartialName() const;
    /// Searches the tree. When visiting all fields, FDFFieldIterator::GetName is quicker.
    UString GetName() const;

private:
    SDF::Obj* mp_leaf_node;
    SDF::Obj* mp_root;
};

}  // namespace vnx::FDF
