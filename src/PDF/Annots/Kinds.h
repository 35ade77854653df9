#pragma once

#include "PDF/Annot.h"

namespace vnx::PDF::Annots {

/// What differs from one subtype of annotation to the next. A new class of annotation is named in its row.
struct Kind {
    std::string_view name;
    bool is_markup;
    std::unique_ptr<Annot> (*wrap)(SDF::Obj* dict);
    bool has_generator = false;                           ///< Its class overrides `RefreshAppearanceImpl`.
    Annot (*create_default)(SDF::SDFDoc& doc) = nullptr;  ///< Null when `Annot::Create` gives all that it needs.
};

/// Unknown numbers and names give the unknown kind.
VNX_API const Kind& GetKind(Annot::Type type);
VNX_API Annot::Type FindType(std::string_view subtype);

}  // namespace vnx::PDF::Annots
