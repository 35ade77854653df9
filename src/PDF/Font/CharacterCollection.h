#pragma once

#include <string>

#include "PDF/Font/Font.h"

namespace vnx::PDF::Fnt {

/// The /CIDSystemInfo of a CID font; what is missing from it is empty.
struct CharacterCollection {
    explicit CharacterCollection(const SDF::Obj& font_dict);

    Font::CharacterOrdering GetOrdering() const;

    std::string registry, ordering;
};

}  // namespace vnx::PDF::Fnt
