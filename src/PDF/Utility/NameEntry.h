#pragma once

#include "SDF/Obj.h"

namespace vnx::PDF {

/// The text of the name under a key, good while that entry stays. `fallback` for anything else.
inline const char* GetNameEntryText(const SDF::Obj* dict, const char* key, const char* fallback = nullptr) {
    const SDF::Obj* name = dict && dict->IsDict() ? dict->FindObj(key, SDF::Obj::e_name) : nullptr;
    return name ? name->GetName() : fallback;
}

}  // namespace vnx::PDF
