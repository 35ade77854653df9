#pragma once

#include "SDF/Obj.h"

namespace vnx::PDF {

/// The text of the name under a key, good while that entry stays. Null for anything but a name in a dictionary.
inline const char* GetNameEntryText(const SDF::Obj* dict, const char* key) {
    const SDF::Obj* name = dict && dict->IsDict() ? dict->FindObj(key, SDF::Obj::e_name) : nullptr;
    return name ? name->GetName() : nullptr;
}

}  // namespace vnx::PDF
